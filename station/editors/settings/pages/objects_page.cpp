#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/event_codes.h"

namespace {

class CPropLampSetsDialog final : public RecordPage {
public:
    explicit CPropLampSetsDialog(const SettingsContext& context) : RecordPage(context, "objects")
    {
        QPushButton* force =
            MakeButton("forceAcknowledge", "Принудительное квитирование (!!!)", [this] { AcknowledgeByForce(); });
        QLabel* note = MakeNote("Произвести принудительное квитирование всех неквитированных сообщений. Такие "
                                "сообщения будут содержать дату квитирования, выделенную красным цветом");
        setLayout(InColumn({MakeGroup("Квитирование", InColumn({note, InRow({force, Stretch{}})})), Stretch{},
                            MakePageButtons([this] { ShowDefaults(); })}));
        ShowCurrent();
    }

private:
    void Save() override
    {
        if (m_runtime.SaveSettings())
            ShowCurrent();
    }

    void AcknowledgeByForce()
    {
        const LampPanelAway away(*this);
        if (!AskOkCancel(&m_sheet, "Подтвердите операцию принудительного квитирования") || !RequireEditPermission())
            return;
        if (!m_state.IsServer() && !m_state.m_settings.m_OwnWsRecord.rights.canQuit)
            return TellError("у станции нет прав на эту операцию");
        if (!OperatorHas(J_quiting))
            return TellError(kOperatorLacksRight);

        const s_OperatorRecord by = m_state.m_configuratorOperator;
        if (!WriteRows("Не удалось квитировать из-за ошибки при работе с базой",
                       [&](Database&) { return m_runtime.EventJournal().AcknowledgeAllByForce(by.number); }))
            return;
        m_runtime.Processor().ProMes_MakeOperatorEvent(kOperForcedAcknowledgement, {}, {.by = by});
        m_windows.RedrawMainWindow();
        Tell("Квитирование завершено");
    }
};

} // namespace

QWidget* MakeObjectsPage(const SettingsContext& context)
{
    return new CPropLampSetsDialog(context);
}
