#pragma once

#include <QGroupBox>

class QCheckBox;
class QComboBox;
class QLabel;
struct s_CID_converter_new_stream;

/// The line that the Contact ID relay sends, piece by piece. A template goes into `assembly` as soon as it is chosen.
class CidLineBox : public QGroupBox {
public:
    explicit CidLineBox(s_CID_converter_new_stream& assembly);

    void FillFromSettings();
    void StoreToSettings() const;

private:
    QWidget* MakeLineBox();
    QWidget* MakeOptionsBox();
    void ShowLine();
    void ChooseTemplate();

    s_CID_converter_new_stream& m_assembly;
    QLabel* const m_prefix;
    QLabel* const m_separator;
    QComboBox* const m_par1;
    QComboBox* const m_par2;
    QComboBox* const m_qualifier;
    QComboBox* const m_postfix;
    QCheckBox* const m_resendRegistration;
};
