#include "station/console/dialogs/about_dialog.h"

#include "station/database/station_state.h"
#include "station/resources/help.h"
#include "station/resources/icons.h"
#include "station/runtime/build_date.h"
#include "station/widgets/dialogs/info_dialog.h"
#include "station/widgets/look.h"

namespace {

constexpr int kPictureSide = 48;
constexpr int kNameFontPixels = 16;
constexpr int kRightsFontPixels = 12;
constexpr int kTextMargin = 8;

QLabel* MakeText(const QString& name, QString text, Qt::Alignment alignment, const QFont& font)
{
    QLabel* label = MakeLabel(name, text.remove('\r').trimmed());
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setAlignment(alignment);
    label->setFont(font);
    label->setMargin(kTextMargin);
    return label;
}

QLabel* MakeRights(const QString& name, const QString& listing)
{
    QLabel* label = MakeText(name, listing, Qt::AlignTop, MonoFont(kRightsFontPixels));
    label->setFrameShape(QFrame::StyledPanel);
    return label;
}

QLabel* MakePicture(Icon icon)
{
    auto* picture = new QLabel;
    picture->setPixmap(DrawIcon(icon).pixmap(kPictureSide));
    return picture;
}

} // namespace

CAboutDlg::CAboutDlg(QWidget* parent, const StationState& state) : FormDialog(parent, "aboutBox", "О программе")
{
    QPushButton* shield = MakeButton("redShield", {}, [this] { OnedRedShield(); });
    shield->setFlat(true);
    shield->setFocusPolicy(Qt::TabFocus);
    shield->setIcon(DrawIcon(Icon::RedShield));
    shield->setIconSize({kPictureSide, kPictureSide});
    Add(InRow(
        {Stretch{}, MakePicture(Icon::Station), Stretch{}, MakePicture(Icon::Traffic), Stretch{}, shield, Stretch{}}));
    Add(MakeText("program", EditionName(state.m_edition) + "\n\n" + BuildDateText(true), Qt::AlignCenter,
                 SansFont(kNameFontPixels, QFont::Bold)));

    const QString workstation = WorkstationRightsListing(state.Workstation(), state.m_settings.m_OwnWsRecord.rights);
    m_rights->setLayout(InRow({MakeRights("workstationRights", workstation),
                               MakeRights("operatorRights", OperatorRightsListing(state.m_curOperator))}));
    m_rights->layout()->setContentsMargins({});
    Add(m_rights);
    m_rights->hide();

    QPushButton* ok = MakeButton("ok", "OK", [this] { accept(); });
    Add(InRow(
        {MakeButton("help", "Помощь", [this] { CInfoCopyableDialog(this, ConsoleHelpText()).Run(); }), Stretch{}, ok}));
    ok->setDefault(true);
    ok->setFocus();
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void CAboutDlg::OnedRedShield()
{
    const QPoint centre = geometry().center();
    m_rights->setVisible(m_rights->isHidden());
    layout()->activate();
    setGeometry(rect().translated(centre - rect().center()));
}
