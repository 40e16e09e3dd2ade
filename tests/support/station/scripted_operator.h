#pragma once

#include "station/core/operator_interface.h"

#include <QCoreApplication>
#include <QStringList>

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

/// An operator who answers from a script and remembers everything shown. A question without a scripted answer
/// fails the test, unless its only button is OK.
class ScriptedOperator : public OperatorInterface {
public:
    /// What one progress window went through.
    struct ProgressRecord {
        s_ProgressDialogParams params;
        QStringList captions = {};
        std::vector<int> percents = {};
        bool open = true;
    };

    std::vector<Question> questions;
    std::deque<ProgressRecord> progresses;
    QStringList banners;
    int openBanners = 0;
    /// Runs while a question is on screen, as timers would.
    std::function<void()> whileAsking;
    /// The stop button is pressed once a progress window has reached this percentage.
    std::optional<int> stopAtPercent;

    void WillAnswer(Answer answer) { m_answers.push_back(answer); }

    std::vector<Notice> Notices() const
    {
        const std::scoped_lock lock(m_mutex);
        return m_notices;
    }

    QStringList NoticeTexts() const
    {
        QStringList texts;
        for (const Notice& notice : Notices())
            texts << notice.text;
        return texts;
    }

    /// True when the text or caption of some notice contains the fragment.
    bool WasTold(const QString& fragment) const
    {
        return std::ranges::any_of(Notices(), [&fragment](const Notice& notice) {
            return notice.text.contains(fragment) || notice.caption.contains(fragment);
        });
    }

    void Notify(const Notice& notice) override
    {
        const std::scoped_lock lock(m_mutex);
        m_notices.push_back(notice);
    }

    Answer Ask(const Question& question) override
    {
        questions.push_back(question);
        if (whileAsking)
            whileAsking();
        if (question.choices == Choices::Ok)
            return Answer::Ok;
        if (m_answers.empty()) {
            ADD_FAILURE() << "Unexpected question: " << question.text.toStdString();
            return question.choices == Choices::YesNo ? Answer::No : Answer::Cancel;
        }
        const Answer answer = m_answers.front();
        m_answers.pop_front();
        return answer;
    }

    std::unique_ptr<Progress> StartProgress(const s_ProgressDialogParams& params) override
    {
        return std::make_unique<RecordedProgress>(progresses.emplace_back(ProgressRecord{params}), stopAtPercent);
    }

    std::unique_ptr<Banner> ShowBanner(const QString& text) override
    {
        banners << text;
        return std::make_unique<CountedBanner>(openBanners);
    }

private:
    class RecordedProgress : public Progress {
    public:
        RecordedProgress(ProgressRecord& record, std::optional<int>& stopAt)
            : m_record(record), m_stopAt(stopAt), m_stopEnabled(record.params.stopEnabled)
        {
        }
        ~RecordedProgress() override { m_record.open = false; }

        void SetText(const QString& caption) override { m_record.captions << caption; }
        void SetPercent(int percent) override
        {
            m_record.percents.push_back(std::min(percent, 100));
            PumpAndIsStopped();
        }
        int GetPos() const override
        {
            return m_record.percents.empty() ? m_record.params.percent : m_record.percents.back();
        }
        void EnableStop(bool enabled) override { m_stopEnabled = enabled; }
        void ResetStop() override { m_stopped = false; }
        bool PumpAndIsStopped() override
        {
            QCoreApplication::processEvents();
            if (m_stopEnabled && m_stopAt && GetPos() >= *m_stopAt) {
                m_stopped = true;
                m_stopAt.reset();
            }
            return m_stopped;
        }
        void Show(bool /*visible*/) override {}

    private:
        ProgressRecord& m_record;
        std::optional<int>& m_stopAt;
        bool m_stopEnabled;
        bool m_stopped = false;
    };

    class CountedBanner : public Banner {
    public:
        explicit CountedBanner(int& open) : m_open(++open) {}
        ~CountedBanner() override { --m_open; }

    private:
        int& m_open;
    };

    mutable std::mutex m_mutex;
    std::vector<Notice> m_notices;
    std::deque<Answer> m_answers;
};
