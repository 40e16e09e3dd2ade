#include "station/notify/mail/smtp_error.h"

#include <utility>

namespace {

// Support staff know these texts by sight, misspellings included.
constexpr std::pair<ECSmtp::Code, const char*> kTexts[] = {
    {ECSmtp::SendFailed, "Function send() failed"},
    {ECSmtp::ReceiveFailed, "Function recv() failed"},
    {ECSmtp::ConnectFailed, "Function connect failed"},
    {ECSmtp::UnknownHost, "Unable to determine remote server"},
    {ECSmtp::NoSender, "Undefined mail sender"},
    {ECSmtp::EmptyRecipientList, "Undefined at least one reciepent"},
    {ECSmtp::NoLogin, "Undefined user login"},
    {ECSmtp::NoPassword, "Undefined user password"},
    {ECSmtp::BadDigestChallenge, "Server returned a bad digest MD5 response"},
    {ECSmtp::NoPeerAddress, "Unable to determine server name for digest MD5 response"},
    {ECSmtp::NoRecipient, "Undefined recipent mail"},
    {ECSmtp::MailFromRefused, "Server returned error after sending MAIL FROM"},
    {ECSmtp::EhloRefused, "Server returned error after sending EHLO"},
    {ECSmtp::AuthPlainRefused, "Server returned error after sending AUTH PLAIN"},
    {ECSmtp::AuthLoginRefused, "Server returned error after sending AUTH LOGIN"},
    {ECSmtp::AuthCramMd5Refused, "Server returned error after sending AUTH CRAM-MD5"},
    {ECSmtp::AuthDigestMd5Refused, "Server returned error after sending AUTH DIGEST-MD5"},
    {ECSmtp::DigestRefused, "Server returned error after sending MD5 DIGEST"},
    {ECSmtp::DataRefused, "Server returned error after sending DATA"},
    {ECSmtp::QuitRefused, "Server returned error after sending QUIT"},
    {ECSmtp::RecipientRefused, "Server returned error after sending RCPT TO"},
    {ECSmtp::BodyRefused, "Error in message body"},
    {ECSmtp::ConnectionClosed, "Server has closed the connection"},
    {ECSmtp::NotResponding, "Server not responding"},
    {ECSmtp::BadPassword, "Bad login or password"},
    {ECSmtp::LoginRefused, "Undefined xyz SMTP response"},
    {ECSmtp::ReplyTooLong, "Lack of memory"},
    {ECSmtp::StartTlsRefused, "Server returned error after sending STARTTLS"},
    {ECSmtp::TlsProblem, "SSL problem"},
    {ECSmtp::StartTlsNotOffered, "The STARTTLS command is not supported by the server"},
    {ECSmtp::NoKnownAuthMethod, "AUTH LOGIN is not supported by the server"},
};

} // namespace

bool ECSmtp::IsConnectionTrouble(Code code)
{
    return code <= UnknownHost || (code >= ConnectionClosed && code <= ConnectTimeout) || code == TlsProblem;
}

const char* ECSmtp::ErrorText(Code code)
{
    for (const auto& [known, text] : kTexts) {
        if (known == code)
            return text;
    }
    return "Undefined error id";
}
