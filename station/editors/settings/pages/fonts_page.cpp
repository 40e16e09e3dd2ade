#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"

#include <QFontDialog>

namespace {

constexpr int kLargestTypedHeight = 999;

/// The chooser knows only installed families and sizes in points; for any other it opens on its first font.
QFont AsDrawn(QFont font)
{
    const QFontInfo drawn(font);
    font.setFamily(drawn.family());
    font.setStyleName(drawn.styleName());
    font.setPointSize(drawn.pointSize());
    return font;
}

/// Every choice takes effect at once.
class CPropFontsSetsDialog final : public SettingsPage {
public:
    explicit CPropFontsSetsDialog(const SettingsContext& context) : SettingsPage(context, "fonts")
    {
        QLayout* main = InColumn(
            {MakeFontButton("descriptionFont", "Выбор шрифта для окон Описания объекта, Краткого описания, Адреса",
                            StationFont::ObjectDescription),
             MakeFontButton("journalFont", "Выбор шрифта Таблицы журнала событий", StationFont::JournalTable),
             MakeHeightRow("journalHeight", "Назначить высоту клеток Таблицы журнала событий (в пикселах)",
                           StationTable::Journal)});
        QLayout* configurator =
            InColumn({MakeFontButton("configuratorFont", "Выбор шрифта для Окна описания объекта",
                                     StationFont::ConfiguratorDescription),
                      MakeFontButton("objectsFont", "Выбор шрифта для Таблицы объектов", StationFont::ObjectsTable),
                      MakeHeightRow("objectsHeight", "Назначить высоту клеток Таблицы объектов (в пикселах)",
                                    StationTable::Objects)});
        setLayout(InRow({InColumn({MakeGroup("Настройка вида Rizezov", main),
                                   MakeGroup("Настройка вида Конфигуратора и Окна поиска", configurator), Stretch{}}),
                         Stretch{}}));
    }

private:
    QPushButton* MakeFontButton(const QString& name, const QString& caption, StationFont which)
    {
        return MakeButton(name, caption, [this, which] {
            const LampPanelAway away(*this);
            QFontDialog chooser(AsDrawn(m_windows.Font(which)), &m_sheet);
            chooser.setOption(QFontDialog::DontUseNativeDialog);
            if (chooser.exec() == QDialog::Accepted)
                m_windows.SetFont(which, chooser.selectedFont());
        });
    }

    QLayout* MakeHeightRow(const QString& name, const QString& caption, StationTable table)
    {
        auto* height = new NumberField(name, 0, kLargestTypedHeight);
        height->SetValue(m_windows.RowHeight(table));
        const auto apply = [this, height, table] {
            m_windows.SetRowHeight(table, int(height->Clamped()));
            height->SetValue(m_windows.RowHeight(table));
        };
        return InRow({MakeButton(name + "Apply", caption, apply), height});
    }
};

} // namespace

QWidget* MakeFontsPage(const SettingsContext& context)
{
    return new CPropFontsSetsDialog(context);
}
