#pragma once

#include <QByteArray>

#include <atomic>
#include <functional>
#include <memory>

/// Belongs to a command for as long as it waits on some route. When the last route drops it and none has sent it, the
/// one who gave the command is told; that can happen on any thread.
class CommandReceipt {
public:
    explicit CommandReceipt(std::function<void()> tellUnsent) : m_tellUnsent(std::move(tellUnsent)) {}
    ~CommandReceipt()
    {
        if (!m_sent && m_tellUnsent)
            m_tellUnsent();
    }
    Q_DISABLE_COPY_MOVE(CommandReceipt)

    void NoteSent() { m_sent = true; }

private:
    const std::function<void()> m_tellUnsent;
    std::atomic<bool> m_sent = false;
};

/// A command to an object's panel on one of its routes, as that route sends it.
struct WaitingCommand {
    QByteArray bytes;
    std::shared_ptr<CommandReceipt> receipt = {};

    void NoteSent() const
    {
        if (receipt)
            receipt->NoteSent();
    }
};
