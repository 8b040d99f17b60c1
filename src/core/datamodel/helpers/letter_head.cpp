#include "core/datamodel/helpers/letter_head.h"

#include "core/datamodel/helpers/date_texts.h"
#include "core/runtime/texts.h"

namespace ravo {

QString lieuEtDate(const QString& lieu, DayNumber date)
{
    const QString letters = TFSSDates::FormateDateEnLettres(date);
    return lieu.trimmed().isEmpty() ? programText(u"EVTLES").arg(letters)
                                    : programText(u"EVTLIE").arg(lieu.trimmed(), letters);
}

QString faitA(const QString& lieu)
{
    return lieu.trimmed().isEmpty() ? programText(u"DOCFLE")
                                    : programText(u"DOCFAI").arg(lieu.trimmed());
}

} // namespace ravo
