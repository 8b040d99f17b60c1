#include "core/report-objects/report_period.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/constants/history_sums.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int tableMois = 4;
constexpr int tableTrimestres = 97;
constexpr int tableSemestres = 98;

QString nomDuMois(int mois)
{
    return LibelleCodeTable(tableMois, mois + 1);
}

} // namespace

std::optional<Periode> EDIPER_BornesPeriodeEdition(ModePeriode mode, bool entiere)
{
    if (mode > ModePeriode::Dates)
        return std::nullopt;
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const TypePeriode type = mode == ModePeriode::Mois        ? TypePeriode::Mois
                             : mode == ModePeriode::Trimestre ? TypePeriode::Trimestre
                                                              : TypePeriode::Annee;
    Periode periode = TObjetDates::DonneBornesPeriode(type, mois.debut, false);
    if (!entiere)
        periode.fin = std::min(periode.fin, mois.fin);
    return periode;
}

Periode anneeDePaie(int anneesAvant)
{
    return bornesDePeriode({.type = DescripteurPeriode::Annee, .anneesAvant = anneesAvant},
                           parametresPaie().PP_DebutAnnee);
}

ColonnePeriode EDIPER_ColonnePeriode(Periode edition, TypePeriode type, int rang)
{
    Periode whole = TObjetDates::DonneBornesPeriode(type, edition.debut, false);
    for (; rang > 1; --rang)
        whole = TObjetDates::DonneBornesPeriode(type, addDays(whole.fin, 1), false);
    const Periode cut{std::max(whole.debut, edition.debut), std::min(whole.fin, edition.fin)};
    return {cut, EDIPER_LibellePeriode(type, cut.debut,
                                       cut.debut != whole.debut || cut.fin != whole.fin)};
}

std::vector<ColonnePeriode> colonnesDePeriode(Periode edition, TypePeriode type)
{
    std::vector<ColonnePeriode> colonnes;
    while (edition.debut != 0 && edition.debut <= edition.fin) {
        colonnes.push_back(EDIPER_ColonnePeriode(edition, type, 1));
        const DayNumber last = colonnes.back().periode.fin;
        if (last < edition.debut) // beyond the calendar
            break;
        edition.debut = addDays(last, 1);
    }
    return colonnes;
}

QString EDIPER_LibellePeriode(TypePeriode type, DayNumber jour, bool tronquee)
{
    const CalendarDate date = DateDepuisJour(jour);
    QString name;
    switch (type) {
    case TypePeriode::Mois:
        name = nomDuMois(date.mois);
        break;
    case TypePeriode::Trimestre:
        name = LibelleCodeTable(tableTrimestres,
                                TObjetDates::DonneNumeroTrimestre(date.mois, false) + 1);
        break;
    case TypePeriode::Semestre:
        name = LibelleCodeTable(tableSemestres,
                                TObjetDates::DonneNumeroSemestre(date.mois, false) + 1);
        break;
    default:
        return {};
    }
    return QString("%1%2 %3")
        .arg(tronquee ? "*" : "", name)
        .arg(date.annee % 100, 2, 10, QChar('0'));
}

QString libelleDePeriode(Periode periode)
{
    if (periode.debut == 0 || periode.fin == 0)
        return {};
    const CalendarDate first = DateDepuisJour(periode.debut);
    if (first.jour == 1 && periode.fin == DonneFinDeMois(periode.debut))
        return QString("%1 %2").arg(nomDuMois(first.mois)).arg(first.annee);
    return programText(u"EDIDU").arg(FormateDate(periode.debut), FormateDate(periode.fin));
}

} // namespace ravo
