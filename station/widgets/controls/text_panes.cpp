#include "station/widgets/controls/text_panes.h"

#include "station/widgets/colors.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"

#include <QMouseEvent>
#include <QRegularExpression>

namespace {

constexpr int kReadOnlyFontPixels = 18;
constexpr ColorValue kDigitColors[] = {0x000000, 0x0000FF, 0x00AA00, 0xFF0000, 0x0080FF,
                                       0x9D9D00, 0xFF00FF, 0x000080, 0xAC5392, 0x808080};
constexpr auto kEmptyLineMarker = "&&&&&&&&&&формат&&&&&&&&&&&";

struct MarkedLine {
    QString text;
    QTextCharFormat format;
    bool joins = false;
};

MarkedLine ReadMarkup(const QString& line, bool first)
{
    static const QRegularExpression prefix("^([*#_+-]*)([0-9]?!)?");
    const auto match = prefix.match(line);
    const QString effects = match.captured(1);
    const bool plus = effects.contains('+');

    MarkedLine marked{line, {}};
    marked.format.setForeground(Qt::black);
    if (match.capturedLength(2) == 0 || (plus && first))
        return marked;

    marked.joins = plus;
    marked.text = line.size() > match.capturedLength() ? line.mid(match.capturedLength()) : kEmptyLineMarker;
    marked.format.setForeground(ColorFromValue(kDigitColors[match.captured(2).chopped(1).toInt()]));
    if (effects.contains('*'))
        marked.format.setFontWeight(QFont::Bold);
    if (effects.contains('#'))
        marked.format.setFontItalic(true);
    if (effects.contains('_'))
        marked.format.setFontUnderline(true);
    if (effects.contains('-'))
        marked.format.setFontStrikeOut(true);
    return marked;
}

} // namespace

CEditRO::CEditRO(QWidget* parent) : QPlainTextEdit(parent)
{
    setFont(SerifFont(kReadOnlyFontPixels));
    setTabChangesFocus(true);
    setReadOnly(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
}

CRichEditVyx::CRichEditVyx(QWidget* parent) : QTextEdit(parent)
{
    setReadOnly(true);
    setUndoRedoEnabled(false);
}

void CRichEditVyx::SetFormattedText(const QString& text)
{
    // Whoever is reading it must not lose his place each time a colleague saves some object.
    if (std::exchange(m_shownText, text) == text)
        return;
    clear();
    QTextCursor cursor(document());
    bool first = true;
    for (const QString& line : QString(text).replace("\r\n", "\n").split('\n')) {
        const MarkedLine marked = ReadMarkup(line, first);
        if (!first && !marked.joins)
            cursor.insertBlock();
        cursor.insertText(marked.text, marked.format);
        first = false;
    }
    moveCursor(QTextCursor::Start);
}

void CRichEditVyx::mouseReleaseEvent(QMouseEvent* event)
{
    QTextEdit::mouseReleaseEvent(event);
    if (event->button() == Qt::LeftButton)
        emit Clicked();
}

void CRichEditVyx::contextMenuEvent(QContextMenuEvent* event)
{
    const QString selected = textCursor().selectedText().replace(QChar::ParagraphSeparator, ' ').trimmed();
    if (selected.isEmpty())
        return;
    if (ChooseFromPopup(this, {{QString("callto: \"%1\"").arg(selected), 1}, {}, {"отмена"}}, event->globalPos()))
        emit CallRequested(selected);
}
