#pragma once

#include "station/devices/programming/programming_link.h"

#include <functional>

struct s_fx2_device_model;

enum class ProgrammingStep { Speed, Status, Password, Read, Write, Reset };

/// What an operator does with a control panel: connect, read its parameter map, write it back, disconnect.
/// Nothing is written but a map that was read intact from a panel of the same type.
class ProgrammingSession {
public:
    using StepListener = std::function<void(ProgrammingStep step, const QString& state)>;

    ProgrammingSession(CPKPUsbPort& usb, OperatorInterface& console, StepListener listener);

    void Connect(const QString& password);
    void Read(const QString& password);
    /// The panel checks both passwords and keeps the second. Gives the outcome to tell the operator, or nothing when
    /// there was no map to write.
    std::optional<QString> Write(const QString& password, const QString& programmingPassword);
    void Disconnect();

    /// Null while there is nothing to edit: not connected, or to a device of an unknown type.
    const s_fx2_device_model* Model() const { return m_model; }
    QByteArray& Map() { return m_map; }
    bool IsMapRead() const { return m_mapRead; }

private:
    bool RunStep(ProgrammingStep step, const std::function<bool()>& work);
    bool Greet(const QString& password);
    void Forget();

    s_fx2_link m_link;
    StepListener m_listener;
    const s_fx2_device_model* m_model = nullptr;
    QByteArray m_map;
    bool m_mapRead = false;
};
