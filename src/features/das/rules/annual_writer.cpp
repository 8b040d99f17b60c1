#include "features/das/rules/annual_writer.h"

#include "core/runtime/texts.h"

namespace ravo {

using namespace das_texts;

void RedactionAnnuelle::remark(int degree, const QString& text)
{
    result_.remarques.push_back({who_, text, degree});
}

void RedactionAnnuelle::missing(int degree, int zone, const QString& value)
{
    if (value.trimmed().isEmpty())
        remark(degree, LibelleCodeC(Anomalie::NonRenseignee) + LibelleCodeC(zone));
}

void RedactionAnnuelle::abandon(const QString& reason)
{
    if (abandoned_.isEmpty())
        abandoned_ = reason;
}

FichierDAS RedactionAnnuelle::refuse(const QString& reason)
{
    FichierDAS none;
    none.refus = reason;
    return none;
}

QString RedactionAnnuelle::amount(int width, double value, int decimals)
{
    const QString text = DECL_UT_Montant(decimals, width, value);
    if (text.size() > width)
        abandon(LibelleCodeC(Texte::MontantTropLong).arg(who_, text));
    return text;
}

} // namespace ravo
