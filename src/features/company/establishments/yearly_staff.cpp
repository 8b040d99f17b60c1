#include "features/company/establishments/yearly_staff.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/payroll/constants/period_totals.h"
#include "core/report-objects/report_period.h"
#include "core/runtime/calendar.h"

namespace ravo {

EffectifsDeLAnnee::EffectifsDeLAnnee(F_ETA& fiche)
    : fiche_(fiche), current_(rangDansAnneeDePaie(parametresPaie().PP_MoisEnCours))
{
    year_ = AjouteMois(SocieteCourante->DonnePAI().DonneMoisDePaie().debut, 1 - current_);
    firstCounted_ = before;
    while (firstCounted_ < current_ && isBefore(daysOf(firstCounted_).debut, premierMoisPaye()))
        ++firstCounted_;
    for (int month = before; month <= current_; ++month)
        titles_[month] = libelleDePeriode(daysOf(month));
}

Periode EffectifsDeLAnnee::daysOf(int month) const
{
    const DayNumber first = AjouteMois(year_, month - 1);
    return {first, DonneFinDeMois(first)};
}

void EffectifsDeLAnnee::load()
{
    if (std::exchange(loaded_, true))
        return;
    std::vector<ComptesParEtablissement> months = MouvementsDuPersonnel().effectifsDesMois(
        daysOf(firstCounted_).debut, current_ - firstCounted_ + 1);
    for (int month = firstCounted_; month <= current_; ++month)
        counted_[month] = months[month - firstCounted_][fiche_.ET_Code];
}

bool EffectifsDeLAnnee::isShown(int number) const
{
    const int month = monthOf(number);
    // Nobody types who came and left before the year.
    const bool known = month != before || !isTyped(number) || number % perMonth <= Femmes;
    return month <= current_ && known;
}

ValueRef EffectifsDeLAnnee::value(int number)
{
    const int month = monthOf(number);
    const int column = number % perMonth;
    if (column == Mois)
        return titles_.at(month);
    if (!isTyped(number) || !isShown(number)) {
        ComptesDePersonnel& counts = counted_.at(month);
        return *std::array{&counts.hommes, &counts.femmes, &counts.entrees, &counts.sorties}.at(
            column - Hommes);
    }
    if (month == before)
        return column == Hommes ? fiche_.ET_EffectifHommeFinAnnee : fiche_.ET_EffectifFemmeFinAnnee;
    auto& months = fiche_.ET_;
    return std::array{&months.EffectifHomme, &months.EffectifFemme, &months.EntreeMois,
                      &months.SortieMois}
        .at(column - Hommes)
        ->at(month - 1);
}

} // namespace ravo
