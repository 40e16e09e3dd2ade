#pragma once

#include <QGroupBox>

class QTableWidget;
struct s_cid_user_converter;

/// The part of the rule editor that lists which Contact ID codes are replaced by which.
class CodeTableBox : public QGroupBox {
public:
    CodeTableBox();

    void Show(const s_cid_user_converter& converter);
    /// Of two rows with the same code, the lower one counts.
    s_cid_user_converter Converter() const;

private:
    quint32 CodeAt(int row, int column) const;
    void AddPair();
    void DeleteCurrentPair();

    QTableWidget* const m_table;
};
