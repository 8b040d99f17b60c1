#include "features/ducs/rules/ducs_names.h"

#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/funds.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <map>

namespace ravo {

QString libellePeriodeDUCS(int annee, int trimestre, int mois)
{
    constexpr int tableMois = 4;
    constexpr int tableTrimestres = 215;
    constexpr int libelleAnnee = 220;
    QString periode = LibelleCodeC(libelleAnnee);
    if (mois != 0)
        periode = LibelleCodeTable(tableMois, mois + 1);
    else if (trimestre != 0)
        periode = LibelleCodeTable(tableTrimestres, trimestre + 1);
    return periode + ' ' + QString::number(annee);
}

QString libellePeriodeDUCS(const F_DUCS1& entete)
{
    const CalendarDate debut = DateDepuisJour(PeriodeDUCS(entete).debut);
    return libellePeriodeDUCS(widenYear(entete.D1_Annee), entete.D1_Trimestre,
                              entete.D1_Mois != 0 ? debut.mois : 0);
}

QString nomDeLaDeclaration(const F_DUCS1& entete)
{
    return nomDeLaCaisse(entete.EC_Caisse) + ", " + libellePeriodeDUCS(entete).toLower();
}

QStringList parPeriode(const std::vector<F_DUCS1>& declarations)
{
    std::map<std::pair<DayNumber, DayNumber>, std::pair<QString, QStringList>> periods;
    for (const F_DUCS1& entete : declarations) {
        const Periode periode = PeriodeDUCS(entete);
        auto& [label, funds] = periods[{periode.fin, periode.debut}];
        label = libellePeriodeDUCS(entete);
        const QString fund = nomDeLaCaisse(entete.EC_Caisse);
        if (!funds.contains(fund))
            funds << fund;
    }
    QStringList lines;
    for (const auto& [key, period] : periods)
        lines << programText(u"DUCRES").arg(period.first, period.second.join(", "));
    return lines;
}

} // namespace ravo
