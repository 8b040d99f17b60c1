#include "core/maintenance/checks/error_list.h"

#include "core/runtime/texts.h"

namespace ravo {

// A parameter may itself hold a marker, so the text is cut before anything is put in it.
void ListeDErreurs::COHERENT_EcritLigneErreur(int code, int genre, const QString& premier,
                                              const QString& second)
{
    constexpr int firstCode = 600;
    constexpr int longestText = 255;
    const QString text =
        (programText(textKey(u"CS", genre, 3)) + programText(textKey(u"CS", firstCode + code, 3)))
            .left(longestText);
    std::array<std::pair<qsizetype, QString>, 2> markers{
        {{text.indexOf(u'&'), premier}, {text.indexOf(u'%'), second}}};
    std::ranges::sort(markers);
    QString line;
    qsizetype copied = 0;
    for (const auto& [place, value] : markers) {
        if (place < 0)
            continue;
        line += text.mid(copied, place - copied) + value;
        copied = place + 1;
    }
    file_.write((line + text.mid(copied) + "\r\n").toUtf8());
    found_ = true;
}

} // namespace ravo
