#pragma once

#include "station/widgets/form_dialog.h"

/// A help window whose text can be selected and copied.
class CInfoCopyableDialog : public FormDialog {
    Q_OBJECT

public:
    /// Passing messages on to a mobile telephone.
    static constexpr int kSmsHelp = 1;

    /// Any other `mode` shows an empty text.
    CInfoCopyableDialog(QWidget* owner, int mode);
    CInfoCopyableDialog(QWidget* owner, const QString& help);
};
