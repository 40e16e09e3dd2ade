#include "receiver/links/tool/tool_frames.h"

#include "common/text/json_fields.h"

s_tool_frame ExtractToolFrame(const QByteArray& input, int searched)
{
    const int start = input.indexOf(QByteArrayLiteral("\0{"));
    // A NUL at the very end may open a frame of which nothing else has come yet.
    if (start < 0)
        return {input.size() - (input.endsWith('\0') ? 1 : 0)};

    const int brace = input.indexOf(QByteArrayLiteral("}\0"), std::max(start, searched - 1));
    if (brace < 0)
        return {start};
    return {brace + 2, ParseJsonVariant(input.mid(start + 1, brace - start)).toMap()};
}

QByteArray MakeToolFrame(const QVariantMap& message)
{
    return '\0' + ToCompactJson(message) + '\0';
}
