#include "station/core/xml/xml_document.h"

#include "platform/storage/files.h"
#include "station/core/xml/xml_encoding.h"
#include "station/core/xml/xml_scanner.h"

#include <QHash>

#include <cerrno>

namespace {

using Kind = s_XmlNode::Kind;

constexpr qint64 kMaxFileSize = 64 << 20;

} // namespace

/// Turns the nodes of a document's text into its elements.
class CXmlDocument::Builder {
public:
    explicit Builder(CXmlDocument& document) : m_document(document), m_elements(document.m_elements) {}

    void Run()
    {
        const QString& text = m_document.m_text;
        for (int at = 0; at < text.size();) {
            const s_XmlNode node = XmlReadNode(text, at, m_document.m_events);
            if (node.kind == Kind::StartTag)
                Open(node);
            else if (node.kind == Kind::EndTag)
                Close(node);
            else if (node.kind == Kind::Error)
                m_document.m_illFormed = true;
            at = node.end;
        }
        while (!m_open.empty())
            AbandonInnermost(text.size());
        m_elements.front().next = m_elements.size();
    }

private:
    void Open(const s_XmlNode& tag)
    {
        if (!tag.isEmptyElement) {
            m_open.push_back(m_elements.size());
            ++m_openNames[tag.name];
        }
        m_elements.push_back({tag.name, tag.start, tag.end, tag.end, m_elements.size() + 1});
    }

    void Close(const s_XmlNode& tag)
    {
        if (m_openNames.value(tag.name) == 0) {
            m_document.m_events.Add("lone_end_tag", {{"tagname", tag.name}, {"offset", tag.start}});
            m_document.m_illFormed = true;
            return;
        }
        while (m_elements[m_open.back()].name != tag.name)
            AbandonInnermost(tag.start + 1);
        s_XmlElement& element = PopInnermost();
        element.contentEnd = tag.start;
        element.next = m_elements.size();
    }

    /// An element without an end tag stays empty, which makes what it held its following siblings.
    void AbandonInnermost(int noticedAt)
    {
        const s_XmlElement& element = PopInnermost();
        m_document.m_events.Add("unended_start_tag",
                                {{"tagname", element.name}, {"offset", element.start}, {"offset2", noticedAt}});
        m_document.m_illFormed = true;
    }

    s_XmlElement& PopInnermost()
    {
        s_XmlElement& element = m_elements[m_open.back()];
        m_open.pop_back();
        --m_openNames[element.name];
        return element;
    }

    CXmlDocument& m_document;
    std::vector<s_XmlElement>& m_elements;
    std::vector<size_t> m_open;
    QHash<QString, int> m_openNames;
};

bool CXmlDocument::SetDocumentText(const QString& text)
{
    CXmlDocument fresh;
    fresh.Parse(text);
    *this = std::move(fresh);
    return IsWellFormed();
}

bool CXmlDocument::LoadFromFile(const QString& path)
{
    *this = {};
    errno = 0;
    const auto bytes = platform::ReadFile(path, kMaxFileSize);
    if (!bytes) {
        const int errorNumber = errno;
        m_events.Add("file_error", {{"msg", bytes.Reason()}, {"n", errorNumber}});
        return false;
    }
    Parse(XmlDecodeFile(*bytes, m_events));
    return IsWellFormed();
}

void CXmlDocument::Parse(const QString& text)
{
    m_text = text;
    if (text.isEmpty())
        return;
    Builder(*this).Run();
    if (m_elements.size() == 1)
        m_events.Add("no_root_element");
    else if (m_elements[1].next != m_elements.size())
        m_events.Add("root_has_sibling");
}

bool CXmlDocument::IsWellFormed() const
{
    return !m_illFormed && m_elements.size() > 1 && m_elements[1].next == m_elements.size();
}

bool CXmlDocument::FindNextElement(const QString& name)
{
    const size_t parent = m_parents.empty() ? kNone : m_parents.back();
    size_t candidate = m_current == kNone ? parent + 1 : m_elements[m_current].next;
    for (; candidate < m_elements[parent].next; candidate = m_elements[candidate].next) {
        if (name.isEmpty() || m_elements[candidate].name == name) {
            m_current = candidate;
            m_child = kNone;
            return true;
        }
    }
    return false;
}

bool CXmlDocument::EnterChildLevel()
{
    if (m_current == kNone)
        return false;
    m_parents.push_back(m_current);
    m_current = std::exchange(m_child, kNone);
    return true;
}

bool CXmlDocument::LeaveChildLevel()
{
    if (m_parents.empty())
        return false;
    m_child = std::exchange(m_current, m_parents.back());
    m_parents.pop_back();
    return true;
}

QString CXmlDocument::GetAttrib(const QString& name) const
{
    if (m_current == kNone)
        return {};
    return XmlUnescapeText(XmlFindAttribute(m_text, m_elements[m_current].start, name).value_or(QString()));
}

QString CXmlDocument::GetData() const
{
    const s_XmlElement& element = m_elements[m_current];
    if (m_current == kNone || element.next != m_current + 1)
        return {};
    const QString content = m_text.mid(element.contentStart, element.contentEnd - element.contentStart);
    if (!content.contains('<'))
        return XmlUnescapeText(content);

    constexpr int kCDataOpening = sizeof "<![CDATA[" - 1;
    constexpr int kCDataClosing = sizeof "]]>" - 1;
    QString data;
    XmlEvents alreadyReported;
    for (int at = 0; at < content.size();) {
        const s_XmlNode node = XmlReadNode(content, at, alreadyReported);
        const QString piece = content.mid(node.start, node.end - node.start);
        if (node.kind == Kind::Text)
            data += XmlUnescapeText(piece);
        else if (node.kind == Kind::CData)
            data += piece.chopped(kCDataClosing).mid(kCDataOpening);
        at = node.end;
    }
    return data;
}
