#include "station/widgets/window_operator.h"

#include "station/widgets/dialogs/progress_window.h"
#include "station/widgets/prompts.h"

#include <QApplication>

#include <map>

namespace {

const std::map<Severity, QMessageBox::Icon> kIcons = {
    {Severity::Information, QMessageBox::Information},
    {Severity::Warning, QMessageBox::Warning},
    {Severity::Error, QMessageBox::Critical},
};

const std::map<Answer, QMessageBox::StandardButton> kButtons = {
    {Answer::Ok, QMessageBox::Ok}, {Answer::Cancel, QMessageBox::Cancel}, {Answer::Yes, QMessageBox::Yes},
    {Answer::No, QMessageBox::No}, {Answer::Retry, QMessageBox::Retry},
};

/// The last answer of each set is the one that backs out.
const std::map<Choices, std::vector<Answer>> kAnswers = {
    {Choices::Ok, {Answer::Ok}},
    {Choices::OkCancel, {Answer::Ok, Answer::Cancel}},
    {Choices::YesNo, {Answer::Yes, Answer::No}},
    {Choices::YesNoCancel, {Answer::Yes, Answer::No, Answer::Cancel}},
    {Choices::RetryCancel, {Answer::Retry, Answer::Cancel}},
};

QMessageBox::Icon IconOf(const Question& question)
{
    if (question.severity)
        return kIcons.at(*question.severity);
    return question.choices == Choices::Ok ? QMessageBox::Information : QMessageBox::Question;
}

} // namespace

WindowOperator::WindowOperator(QWidget* owner) : m_owner(owner) {}

WindowOperator::~WindowOperator()
{
    for (const auto& box : std::exchange(m_openNotices, {}))
        delete box;
}

void WindowOperator::SetOwner(QWidget* owner)
{
    m_owner = owner;
}

QWidget* WindowOperator::FrontWindow() const
{
    QWidget* modal = QApplication::activeModalWidget();
    return modal ? modal : m_owner.data();
}

void WindowOperator::Notify(const Notice& notice)
{
    QMetaObject::invokeMethod(
        this, [this, notice] { ShowNotice(notice); }, Qt::QueuedConnection);
}

void WindowOperator::ShowNotice(const Notice& notice)
{
    const std::pair key(notice.caption, notice.text);
    if (QMessageBox* open = m_openNotices.value(key)) {
        // A tool window may cover it by now.
        if (open->parentWidget() == FrontWindow())
            return open->raise();
        m_openNotices.remove(key);
        delete open;
    }
    // Only a child of the modal dialog can be answered while that dialog is up.
    auto* box = MakeMessageBox(FrontWindow(), kIcons.at(notice.severity), notice.text, notice.caption);
    box->setObjectName("notice");
    box->setModal(false);
    m_openNotices.insert(key, box);
    connect(box, &QDialog::finished, this, [this, key, box] {
        m_openNotices.remove(key);
        box->disconnect(this);
        box->deleteLater();
    });
    // A box that went down with its parent has not been read: it comes back.
    connect(box, &QObject::destroyed, this, [this, key, notice] {
        if (m_openNotices.remove(key) > 0)
            Notify(notice);
    });
    box->show();
}

Answer WindowOperator::Ask(const Question& question)
{
    const auto& answers = kAnswers.at(question.choices);
    QMessageBox::StandardButtons buttons;
    for (const Answer answer : answers)
        buttons |= kButtons.at(answer);
    const bool offered = buttons.testFlag(kButtons.at(question.preselected));
    const auto pressed = ShowMessageBox(FrontWindow(), IconOf(question), question.text, question.caption, buttons,
                                        kButtons.at(offered ? question.preselected : answers.front()));
    const auto found = std::ranges::find(answers, pressed, [](Answer answer) { return kButtons.at(answer); });
    return found != answers.end() ? *found : answers.back();
}

std::unique_ptr<Progress> WindowOperator::StartProgress(const s_ProgressDialogParams& params)
{
    return std::make_unique<CProgressDialogWidget>(FrontWindow(), params, [this] { return m_leaving; });
}

std::unique_ptr<Banner> WindowOperator::ShowBanner(const QString& text)
{
    return std::make_unique<CBannerDialog>(FrontWindow(), text);
}
