#include "common/obj_addr.h"

QString ObjAddrFormat(s_ObjAddr address, bool numberOnly, const ObjAddrStyle& style)
{
    if (address.IsNull())
        return style.noNullText ? "" : "null";
    if (style.panelText && address == kControlPanelAddr)
        return "ПКП";

    const QChar fill = style.zeroPadding ? '0' : ' ';
    QString text = address.IsValid() ? "" : "ошибка ";
    text += QString::number(address.NOMER).rightJustified(style.numberWidth, fill);
    if (numberOnly && address.RAZDEL <= 1)
        return text;
    text += style.blanksAroundSeparator ? QString(' ' + style.separator + ' ') : style.separator;
    return text + QString::number(address.RAZDEL).rightJustified(style.partitionWidth, fill);
}
