#include "station/console/view/object_pane.h"

#include "platform/storage/settings_store.h"
#include "station/core/settings/settings_documents.h"
#include "station/objects/record/object_config.h"
#include "station/widgets/controls/text_panes.h"
#include "station/widgets/form_kit.h"
#include "station/widgets/look.h"

#include <QContextMenuEvent>
#include <QRegularExpression>

namespace {

constexpr auto kHeadingFontValue = "m_lfForCutObjectDescribe";
constexpr auto kDescriptionFontValue = "m_cfForObjectDescribe";
constexpr int kHeadingHeight = 21;
constexpr int kHeadingIndent = 4;
constexpr int kHeadingFontPixels = 13;
constexpr int kDescriptionFontPixels = 14;

platform::s_RegistryKey FontsKey()
{
    return platform::s_RegistryKey(QString(kSettingsStoreKey) + R"(Watcher\ObjDescr)");
}

QFont StoredFont(const QString& name, const QFont& usual)
{
    QFont font;
    const auto text = FontsKey().ReadBinary(name);
    return text && font.fromString(QString::fromUtf8(*text)) ? font : usual;
}

QLabel* MakeHeading(const QString& name, const QString& tooltip)
{
    QLabel* label = MakeLabel(name);
    label->setToolTip(tooltip);
    label->setFrameShape(QFrame::StyledPanel);
    label->setIndent(kHeadingIndent);
    label->setWordWrap(true);
    label->setMinimumHeight(kHeadingHeight);
    // A long address needs more lines, or a flat number could end in the middle. It must not widen the pane.
    label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Minimum);
    return label;
}

} // namespace

ObjectPane::ObjectPane(QWidget* parent)
    : QWidget(parent), m_name(MakeHeading("objectName", "Краткое наименование объекта")),
      m_address(MakeHeading("objectAddress", "Адрес объекта")), m_text(new CRichEditVyx)
{
    m_text->setObjectName("objectDescription");
    QPalette colors = m_text->palette();
    colors.setColor(QPalette::Base, kPaneBackground);
    m_text->setPalette(colors);
    m_text->viewport()->installEventFilter(this);
    connect(m_text, &CRichEditVyx::Clicked, this, &ObjectPane::Clicked);
    connect(m_text, &CRichEditVyx::CallRequested, this, &ObjectPane::CallRequested);

    QVBoxLayout* column = InColumn({m_name, m_address, m_text});
    column->setContentsMargins({});
    column->setSpacing(0);
    setLayout(column);
    RestoreFonts();
    m_text->SetFormattedText("<<ОПИСАНИЕ ОБЪЕКТА>>");
}

void ObjectPane::ShowObject(const ObjectConfig& object)
{
    m_name->setText(object.NAME.simplified());
    // Lines are broken at blanks, and many an address is typed without any. "км 12,5" stays as it is.
    static const QRegularExpression comma(R"(,(?=\D))");
    m_address->setText(QString(object.ADDRESS).replace(comma, ", ").simplified());
    m_text->SetFormattedText(object.DESCRIBE_);
    MarkLinks();
}

void ObjectPane::ShowUnregistered()
{
    m_name->clear();
    m_address->clear();
    m_text->SetFormattedText("Объект не зарегистрирован в базе");
}

void ObjectPane::MarkLinks()
{
    static const QRegularExpression link(R"(\b(https?://|ftp://|mailto:|www\.)\S*[^\s.,;:!?"')])",
                                         QRegularExpression::CaseInsensitiveOption);
    for (auto matches = link.globalMatch(m_text->toPlainText()); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        const bool lacksScheme = match.captured(1).endsWith('.');
        QTextCharFormat format;
        format.setAnchor(true);
        format.setAnchorHref((lacksScheme ? "http://" : "") + match.captured());
        format.setFontUnderline(true);
        format.setForeground(Qt::blue);

        QTextCursor cursor(m_text->document());
        cursor.setPosition(match.capturedStart());
        cursor.setPosition(match.capturedEnd(), QTextCursor::KeepAnchor);
        cursor.mergeCharFormat(format);
    }
}

bool ObjectPane::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::ContextMenu)
        return false;
    const QString link = m_text->anchorAt(static_cast<QContextMenuEvent*>(event)->pos());
    if (link.isEmpty())
        return false;
    emit LinkRequested(link);
    return true;
}

QFont ObjectPane::HeadingFont() const
{
    return m_name->font();
}

void ObjectPane::SetHeadingFont(const QFont& font)
{
    m_name->setFont(font);
    m_address->setFont(font);
}

QFont ObjectPane::DescriptionFont() const
{
    return m_text->font();
}

void ObjectPane::SetDescriptionFont(const QFont& font)
{
    m_text->setFont(font);
}

void ObjectPane::RestoreFonts()
{
    SetHeadingFont(StoredFont(kHeadingFontValue, SansFont(kHeadingFontPixels, QFont::Bold)));
    SetDescriptionFont(StoredFont(kDescriptionFontValue, SansFont(kDescriptionFontPixels)));
}

void ObjectPane::SaveFonts() const
{
    FontsKey().WriteBinary(kHeadingFontValue, HeadingFont().toString().toUtf8());
    FontsKey().WriteBinary(kDescriptionFontValue, DescriptionFont().toString().toUtf8());
}
