#include "station/devices/programming/programming_session.h"

#include "station/devices/programming/device_models.h"

namespace {

QString OutcomeText(ProgrammingStep step, bool succeeded)
{
    struct Texts {
        const char* success;
        const char* failure;
    };
    static constexpr std::array<Texts, 6> kTexts = {{
        {"Скорость определена", "НЕ определена скорость"},
        {"Статус получен", "НЕ получен статус"},
        {"Пароль проверен", "Неправильный пароль"},
        {"Чтение завершено", "НЕ удалось чтение"},
        {"Записано успешно", "НЕ удалась запись в прибор"},
        {"Сброс прибора ОК", "НЕ удался сброс прибора"},
    }};
    const Texts& texts = kTexts.at(std::size_t(step));
    return succeeded ? texts.success : texts.failure;
}

} // namespace

ProgrammingSession::ProgrammingSession(CPKPUsbPort& usb, OperatorInterface& console, StepListener listener)
    : m_link(usb, console), m_listener(std::move(listener))
{
}

void ProgrammingSession::Connect(const QString& password)
{
    Forget();
    if (!Greet(password) || m_link.Status().GetDataLength() > s_fx2_link::kMaxMapSize)
        return;
    const int mapSize = int(m_link.Status().GetDataLength());
    m_link.HoldToDevice();
    m_model = FindDeviceModel(m_link.Status().GetId());
    m_map = (m_model ? m_model->defaultMap : QByteArray()).leftJustified(mapSize, '\0', true);
}

void ProgrammingSession::Read(const QString& password)
{
    if (!m_model || !Greet(password))
        return;
    m_mapRead = RunStep(ProgrammingStep::Read, [this] {
        const auto map = m_link.ReadMap();
        m_map = map.value_or(m_map);
        return map.has_value();
    });
}

std::optional<QString> ProgrammingSession::Write(const QString& password, const QString& programmingPassword)
{
    if (!m_mapRead)
        Forget();
    if (!m_model)
        return std::nullopt;
    const bool written =
        RunStep(ProgrammingStep::Write, [&] { return Greet(password) && m_link.WriteMap(m_map, programmingPassword); });
    return OutcomeText(ProgrammingStep::Write, written);
}

void ProgrammingSession::Disconnect()
{
    RunStep(ProgrammingStep::Reset, [this] { return m_link.ResetDevice(); });
    Forget();
}

bool ProgrammingSession::RunStep(ProgrammingStep step, const std::function<bool()>& work)
{
    m_listener(step, "обработка");
    const bool succeeded = work();
    m_listener(step, OutcomeText(step, succeeded));
    return succeeded;
}

bool ProgrammingSession::Greet(const QString& password)
{
    if (!RunStep(ProgrammingStep::Speed, [this] { return m_link.DetectSpeed(); }) ||
        !RunStep(ProgrammingStep::Status, [this] { return m_link.GetStatus(); }))
        return false;
    if (RunStep(ProgrammingStep::Password, [&] { return m_link.CheckPassword(password); }))
        return true;
    Forget();
    return false;
}

void ProgrammingSession::Forget()
{
    m_link.ReleaseDevice();
    m_model = nullptr;
    m_mapRead = false;
}
