#include "station/core/xml/xml_scanner.h"

#include "station/core/xml/xml_events.h"

namespace {

using Kind = s_XmlNode::Kind;

constexpr int kNotFound = -1;

bool IsOneOf(QChar character, const char* set)
{
    return QLatin1String(set).contains(character);
}

bool IsSpace(QChar character)
{
    return IsOneOf(character, " \t\r\n");
}

bool IsQuote(QChar character)
{
    return character == '"' || character == '\'';
}

bool StartsName(QChar character)
{
    return character == ':' || character == '_' || (character >= 'A' && character <= 'Z') || character >= 'a';
}

/// The position of the first character of the set, or the end of the text.
int FindAny(const QString& text, int from, const char* set)
{
    while (from < text.size() && !IsOneOf(text[from], set))
        ++from;
    return from;
}

int SkipSpace(const QString& text, int from)
{
    while (from < text.size() && IsSpace(text[from]))
        ++from;
    return from;
}

/// The position after the next `terminator`.
int Past(const QString& text, int from, const QString& terminator)
{
    const int found = text.indexOf(terminator, from);
    return found == kNotFound ? kNotFound : found + terminator.size();
}

class NodeScanner {
public:
    NodeScanner(const QString& text, int start, XmlEvents& events) : m_text(text), m_start(start), m_events(events) {}

    s_XmlNode Read() const
    {
        if (m_start >= m_text.size())
            return {Kind::EndOfText, m_start, m_start};
        if (m_text[m_start] != '<')
            return ReadText();
        if (m_start + 1 == m_text.size())
            return Unterminated("tag");
        const QChar first = m_text[m_start + 1];
        if (first == '!')
            return ReadDeclaration();
        if (first == '/')
            return Ended(Kind::EndTag, Past(m_text, m_start, ">"), "end_tag", NameAt(m_start + 2));
        if (first == '?')
            return Ended(Kind::Instruction, Past(m_text, m_start + 2, "?>"), "processing_instruction",
                         NameAt(m_start + 2));
        return StartsName(first) ? ReadStartTag() : Malformed("first_tag_syntax", m_start + 1);
    }

private:
    bool Has(int at, const char* markup) const { return QStringView(m_text).mid(at).startsWith(QLatin1String(markup)); }

    QString NameAt(int at) const { return m_text.mid(at, FindAny(m_text, at, " \t\r\n/>") - at); }

    /// Text and bad markup run through the next '>', or up to the next '<'.
    int EndOfLooseText(int from) const
    {
        const int stop = FindAny(m_text, from, "<>");
        return Has(stop, ">") ? stop + 1 : stop;
    }

    s_XmlNode Unterminated(const char* type) const
    {
        m_events.Add("unterminated_tag_syntax", {{"type", type}, {"offset", m_start}});
        return {Kind::Error, m_start, int(m_text.size())};
    }

    s_XmlNode Malformed(const char* event, int from) const
    {
        m_events.Add(event, {{"offset", m_start}});
        return {Kind::Error, m_start, EndOfLooseText(from)};
    }

    s_XmlNode Ended(Kind kind, int end, const char* type, const QString& name = {}) const
    {
        return end == kNotFound ? Unterminated(type) : s_XmlNode{kind, m_start, end, name};
    }

    s_XmlNode ReadText() const
    {
        const int end = EndOfLooseText(m_start);
        return {SkipSpace(m_text, m_start) == end ? Kind::Whitespace : Kind::Text, m_start, end};
    }

    s_XmlNode ReadStartTag() const
    {
        const QString name = NameAt(m_start + 1);
        const int nameEnd = m_start + 1 + name.size();
        // A quote opens a value only right after an equals sign; elsewhere it is an ordinary character.
        bool valueExpected = false;
        for (int at = nameEnd; at < m_text.size(); ++at) {
            const QChar character = m_text[at];
            if (character == '>') {
                const QChar beforeSlash = m_text[at - 2];
                const bool slashStandsAlone = at - 1 == nameEnd || IsSpace(beforeSlash) || IsQuote(beforeSlash);
                return {Kind::StartTag, m_start, at + 1, name, m_text[at - 1] == '/' && slashStandsAlone};
            }
            if (valueExpected && IsQuote(character))
                at = m_text.indexOf(character, at + 1);
            if (at == kNotFound)
                break;
            if (!IsSpace(character))
                valueExpected = character == '=' && !valueExpected;
        }
        return Unterminated("start_tag");
    }

    s_XmlNode ReadDeclaration() const
    {
        const int body = m_start + 2;
        if (body == m_text.size())
            return Unterminated("tag");
        if (Has(body, "--"))
            return Ended(Kind::Comment, Past(m_text, body + 2, "-->"), "comment");
        if (Has(body, "[C"))
            return Ended(Kind::CData, Past(m_text, body, "]]>"), "cdata_section");
        if (Has(body, "D"))
            return ReadDocumentType();
        if (Has(body, "-"))
            return Malformed("comment_tag_syntax", body);
        return Malformed(Has(body, "[") ? "cdata_section_syntax" : "exclamation_tag_syntax", body);
    }

    s_XmlNode ReadDocumentType() const
    {
        for (int at = m_start + 2; at != kNotFound && at < m_text.size();) {
            if (m_text[at] == '>')
                return {Kind::DocumentType, m_start, at + 1};
            if (Has(at, "<!--"))
                at = Past(m_text, at + 4, "-->");
            else if (Has(at, "<?"))
                at = Past(m_text, at + 2, "?>");
            else if (Has(at, "<!A") || Has(at, "<!E") || Has(at, "<!N"))
                at = PastInnerDeclaration(at);
            else if (Has(at, "<!"))
                return Malformed("doctype_tag_syntax", at + 2);
            else
                ++at;
        }
        return Unterminated("document_type");
    }

    int PastInnerDeclaration(int at) const
    {
        while (at != kNotFound && (at = FindAny(m_text, at, ">\"'")) < m_text.size()) {
            if (m_text[at] == '>')
                return at + 1;
            at = Past(m_text, at + 1, m_text[at]);
        }
        return kNotFound;
    }

    const QString& m_text;
    const int m_start;
    XmlEvents& m_events;
};

/// Reads a quoted token, or a bare one up to a character of `stops`, and moves past it and the space after it.
QString TakeToken(const QString& text, int& at, const char* stops)
{
    if (at >= text.size())
        return {};
    const bool quoted = IsQuote(text[at]);
    const int begin = quoted ? at + 1 : at;
    const int end = FindAny(text, begin, !quoted ? stops : text[at] == '"' ? "\"" : "'");
    at = SkipSpace(text, quoted ? end + 1 : end);
    return text.mid(begin, end - begin);
}

} // namespace

s_XmlNode XmlReadNode(const QString& text, int start, XmlEvents& events)
{
    return NodeScanner(text, start, events).Read();
}

std::optional<QString> XmlFindAttribute(const QString& text, int tagStart, const QString& name,
                                        Qt::CaseSensitivity sensitivity)
{
    constexpr auto kNameStops = " \t\r\n/=>?";
    int at = tagStart + (QStringView(text).mid(tagStart).startsWith(u"<?") ? 2 : 1);
    TakeToken(text, at, kNameStops);
    while (at < text.size() && !IsOneOf(text[at], "/>?")) {
        const QString attribute = TakeToken(text, at, kNameStops);
        QString value = attribute;
        if (at < text.size() && text[at] == '=') {
            at = SkipSpace(text, at + 1);
            value = TakeToken(text, at, " \t\r\n>");
        }
        if (attribute.compare(name, sensitivity) == 0)
            return value;
    }
    return std::nullopt;
}
