#pragma once

#include <QString>

#include <chrono>
#include <functional>
#include <memory>
#include <optional>

enum class Severity { Information, Warning, Error };

/// Something the operator should know. It needs no answer.
struct Notice {
    QString text;
    QString caption = {}; ///< Empty: the program's name.
    Severity severity = Severity::Warning;
};

enum class Choices { Ok, OkCancel, YesNo, YesNoCancel, RetryCancel };
enum class Answer { Ok, Cancel, Yes, No, Retry };

/// Something the work cannot go on without. `Choices::Ok` is a message that must be read first.
struct Question {
    QString text;
    QString caption = {}; ///< Empty: the program's name.
    Choices choices = Choices::YesNo;
    Answer preselected = Answer::No; ///< The default button; the first one when it is not among the choices.
    /// Chooses the icon; without it a message is plain information and a question has the question mark.
    std::optional<Severity> severity = {};
};

struct s_ProgressDialogParams {
    QString caption = {};
    std::chrono::milliseconds delay{0}; ///< Work that ends sooner never shows a window.
    int percent = 0;
    bool stopEnabled = true;
    bool disableParent = true;
};

/// The progress window of one long operation on the GUI thread. It closes with this object.
class Progress {
public:
    virtual ~Progress() = default;

    virtual void SetText(const QString& caption) = 0;
    /// Values above 100 count as 100. Runs the event loop, so timers and other windows stay alive.
    virtual void SetPercent(int percent) = 0;
    virtual int GetPos() const = 0;
    virtual void EnableStop(bool enabled) = 0;
    virtual void ResetStop() = 0;
    /// Runs the event loop. True from the press of the stop button until `ResetStop`.
    virtual bool PumpAndIsStopped() = 0;
    /// Shows the window without waiting for the delay, or hides it.
    virtual void Show(bool visible) = 0;

    /// Shows the window and lets the time pass. False when the operator stopped the wait or `abort` answered true.
    bool WaitFor(std::chrono::milliseconds time, const std::function<bool()>& abort = {});
    /// Shows the window and lets the time pass, or less once `flag` answers true. False when the operator stopped the
    /// wait.
    bool WaitForFlag(std::chrono::milliseconds time, const std::function<bool()>& flag);
};

/// A "please wait" text without buttons. It closes with this object.
class Banner {
public:
    virtual ~Banner() = default;
};

/// The only way from the widget-free libraries to the person at the console.
class OperatorInterface {
public:
    virtual ~OperatorInterface() = default;

    /// Returns at once, so it is safe from a timer that carries alarms. May be called from any thread.
    virtual void Notify(const Notice& notice) = 0;
    /// Shows a file, a folder or an address in the desktop's program for it, or says where it lies.
    void Open(const QString& target);

    /// Waits for the answer while the event loop runs. GUI thread only; never with a transaction open, and never
    /// from a timer that carries alarms, because a timer does not fire again inside its own handler.
    virtual Answer Ask(const Question& question) = 0;

    [[nodiscard]] virtual std::unique_ptr<Progress> StartProgress(const s_ProgressDialogParams& params) = 0;
    [[nodiscard]] virtual std::unique_ptr<Banner> ShowBanner(const QString& text) = 0;
};
