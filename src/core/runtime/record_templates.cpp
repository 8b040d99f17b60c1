#include "core/runtime/record_templates.h"

#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo {

QString recordTemplate(QStringView code, int size)
{
    constexpr int longestPiece = 50;
    constexpr QChar end = u'§';
    QString record(size, u' ');
    if (!hasProgramText(code)) {
        bip_erreur();
        return record;
    }
    int position = 0;
    for (const auto& [key, text] : programTextsWithPrefix(code.chopped(1))) {
        if (key < code)
            continue;
        const QString piece =
            text.contains(end) ? text.section(end, 0, 0) : fixedWidth(text, longestPiece);
        if (position + piece.size() > size) {
            bip_erreur();
            continue;
        }
        record.replace(position, piece.size(), piece);
        position += int(piece.size());
    }
    return record;
}

void placeText(QString& record, int offset, int width, const QString& text)
{
    record.replace(offset, width, fixedWidth(text, width));
}

} // namespace ravo
