#pragma once

#include "station/core/outbox.h"

#include <exception>

/// Why a mail did not leave.
class ECSmtp : public std::exception {
public:
    enum Code {
        SendFailed = 102,
        ReceiveFailed = 103,
        ConnectFailed = 104,
        UnknownHost = 105,
        NoSender = 201,
        EmptyRecipientList = 203,
        NoLogin = 204,
        NoPassword = 205,
        BadDigestChallenge = 207,
        NoPeerAddress = 208,
        NoRecipient = 209,
        MailFromRefused = 300,
        EhloRefused = 301,
        AuthPlainRefused = 302,
        AuthLoginRefused = 303,
        AuthCramMd5Refused = 304,
        AuthDigestMd5Refused = 305,
        DigestRefused = 306,
        DataRefused = 307,
        QuitRefused = 308,
        RecipientRefused = 309,
        BodyRefused = 310,
        ConnectionClosed = 400,
        NotResponding = 402,
        ConnectTimeout = 403,
        BadPassword = 406,
        LoginRefused = 407,
        ReplyTooLong = 408,
        StartTlsRefused = 413,
        TlsProblem = 414,
        StartTlsNotOffered = 416,
        NoKnownAuthMethod = 417,
    };

    explicit ECSmtp(Code code) : ECSmtp(code, IsConnectionTrouble(code) ? SendOutcome::Refused : SendOutcome::Doubtful)
    {
    }
    ECSmtp(Code code, SendOutcome outcome) : m_code(code), m_outcome(outcome) {}

    static const char* ErrorText(Code code);
    Code GetCode() const { return m_code; }
    SendOutcome Outcome() const { return m_outcome; }
    const char* what() const noexcept override { return ErrorText(m_code); }

private:
    static bool IsConnectionTrouble(Code code);

    Code m_code;
    SendOutcome m_outcome;
};
