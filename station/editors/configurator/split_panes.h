#pragma once

#include <QWidget>

class CSplitterVyx;

/// Two panes side by side, with a bar between them that the operator drags.
class SplitPanes : public QWidget {
public:
    SplitPanes(QWidget* left, QWidget* right, int leftWidth);

    void SaveBar(const QString& key) const;
    void RestoreBar(const QString& key);

private:
    void resizeEvent(QResizeEvent* event) override;

    void PlacePanes();

    QWidget* m_left;
    QWidget* m_right;
    CSplitterVyx* m_bar;
};
