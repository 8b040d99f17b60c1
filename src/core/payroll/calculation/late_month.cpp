#include "core/payroll/calculation/late_month.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/pay_state.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

void setMoisDePaie(DayNumber jour)
{
    const CalendarDate date = DateDepuisJour(jour);
    SocieteCourante->DonnePAI().FixeMoisEnCours(date.mois);
    SocieteCourante->DonnePAI().FixeAnneeEnCours(date.annee);
}

// The closing modes whose year, or month, has started again since that day.
std::set<int> modesRecommences(DayNumber jour, int moisClotureConges)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    std::set<int> modes;
    for (int mode = ModeTotaux::AnneeDePaie; mode <= ModeTotaux::DepuisJanvier; ++mode) {
        const int premierMois = pai.DonneMoisDeReference(mode, moisClotureConges);
        if (premierMois != 0 &&
            pai.DonnePositionPeriode(jour, premierMois) == PositionPeriode::HorsAnnee)
            modes.insert(mode);
    }
    return modes;
}

template <typename Lines, typename Record>
void keep(const Lines& lines, std::map<int, Record>& kept)
{
    for (const auto* line : lines)
        kept[lineCode(line)] = *line;
}

void putTotalsBack(TValeursPeriodes& values, const TValeursPeriodes& before)
{
    const double current = values.Intermediaire;
    values = before;
    values.Intermediaire = current;
}

void putTotalsBack(F_BNSSAL& line, const F_BNSSAL& before)
{
    auto& rub = line.RB_Rub_;
    rub.Val_Monsal_Mois = before.RB_Rub_.Val_Monsal_Mois;
    rub.Val_Monsal_Trim = before.RB_Rub_.Val_Monsal_Trim;
    rub.Val_Monsal_annee = before.RB_Rub_.Val_Monsal_annee;
}

void putTotalsBack(F_COTSAL& line, const F_COTSAL& before)
{
    auto& rub = line.CB_Rub_;
    const auto& old = before.CB_Rub_;
    rub.Basecal_ = old.Basecal_;
    rub.Montantsal_ = old.Montantsal_;
    rub.Montantpar_ = old.Montantpar_;
    rub.Assiette = old.Assiette;
    rub.AssietteMens = old.AssietteMens;
    putTotalsBack(rub.Plafond_, old.Plafond_);
    putTotalsBack(rub.Plancher_, old.Plancher_);
    putTotalsBack(rub.RapportTB_, old.RapportTB_);
    putTotalsBack(rub.RapportTC_, old.RapportTC_);
}

} // namespace

MoisDuBulletin::MoisDuBulletin(SalarieEnPaie& salarie, DayNumber fin)
{
    if (situeFinDePaie(fin) != FinDePaie::AnneePrecedente)
        return;
    salarie_ = &salarie;
    mois_ = SocieteCourante->DonnePAI().DonneMoisDePaie();
    keep(salarie.bulletin.lignes<F_BNSSAL>(), rubriques_);
    keep(salarie.bulletin.lignes<F_COTSAL>(), cotisations_);
    keep(salarie.cumuls.lignes<F_CUMSAL>(), cumuls_);

    const std::set<int> modes =
        modesRecommences(fin, salarie.donnees.moisClotureConges(salarie.fiche));
    setMoisDePaie(fin);
    salarie.donnees.cache.clear();
    recompteTotaux(salarie, [&](int mode) { return modes.contains(mode); });
    // That month is closed: his balances have what its payslips gave, and the year does.
    salarie.pourChaqueTotal([&](const Totaux& totaux, int mode) {
        if (!modes.contains(mode))
            return;
        const double mois = std::exchange(totaux.mois, 0.0);
        totaux.trimestre += mois;
        totaux.annee += mois;
    });
}

MoisDuBulletin::~MoisDuBulletin()
{
    if (!salarie_)
        return;
    setMoisDePaie(mois_.debut);
    salarie_->donnees.cache.clear();
    for (F_CUMSAL* line : salarie_->cumuls.lignes<F_CUMSAL>())
        putTotalsBack(line->VB_.ValeurCum_, cumuls_[line->VB_Numero].VB_.ValeurCum_);
    for (const F_RUB* rubrique : salarie_->rubriques()) {
        const int code = rubrique->RU_Rubrique;
        if (rubrique->RU_type == RubriqueCotisation)
            putTotalsBack(*salarie_->bulletin.LireLigne<F_COTSAL>(code), cotisations_[code]);
        else
            putTotalsBack(*salarie_->bulletin.LireLigne<F_BNSSAL>(code), rubriques_[code]);
        // A line that only carried the totals of that year goes.
        LigneBulletin(salarie_->bulletin, *rubrique).store();
    }
}

} // namespace ravo
