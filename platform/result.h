#pragma once

#include <QString>

#include <optional>
#include <utility>

/// Why something could not be done, in words that can be shown to an operator.
struct Failure {
    QString reason;
};

/// Success, or the reason for a failure: `return {};` or `return Failure{reason};`.
class [[nodiscard]] Status {
public:
    Status() = default;
    Status(Failure failure) : m_ok(false), m_reason(std::move(failure.reason)) {}

    explicit operator bool() const { return m_ok; }
    const QString& Reason() const { return m_reason; }

private:
    bool m_ok = true;
    QString m_reason;
};

/// A value, or the reason why there is none.
template <typename T>
class [[nodiscard]] Result {
public:
    Result(T value) : m_value(std::move(value)) {}
    Result(Failure failure) : m_reason(std::move(failure.reason)) {}

    explicit operator bool() const { return m_value.has_value(); }
    const QString& Reason() const { return m_reason; }

    T& operator*() { return m_value.value(); }
    const T& operator*() const { return m_value.value(); }
    T* operator->() { return &m_value.value(); }
    const T* operator->() const { return &m_value.value(); }

private:
    std::optional<T> m_value;
    QString m_reason;
};
