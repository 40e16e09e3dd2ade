#pragma once

#include "station/widgets/form_dialog.h"

/// Tells the operator of a client workstation that it cannot start, and offers to make it the server.
class Cask1_DIALOG : public FormDialog {
    Q_OBJECT

public:
    /// The result of `exec` after "S". Any other result means only "exit".
    static constexpr int kBecomeServer = 6;

    explicit Cask1_DIALOG(QWidget* parent);
};
