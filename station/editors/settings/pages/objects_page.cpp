#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/events/journal/journal.h"
#include "station/runtime/operations.h"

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
        if (!AskOkCancel(&m_sheet, "Подтвердите операцию принудительного квитирования") ||
            !Succeeded(AcknowledgeAllByForce(m_runtime.Context())))
            return;
        m_windows.RedrawMainWindow();
        const bool othersWait = m_runtime.EventJournal().Rows().UnquitedCount() > 0;
        Tell(othersWait ? "Квитирование завершено.\n\nСообщения, которые пришли после открытия конфигуратора, ждут "
                          "квитирования в журнале."
                        : "Квитирование завершено");
    }
};

} // namespace

QWidget* MakeObjectsPage(const SettingsContext& context)
{
    return new CPropLampSetsDialog(context);
}
