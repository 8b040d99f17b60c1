#include "core/payroll/calculation/payslip_remark.h"

#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/entry/departure_items.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

// His contract as the annual declaration names it, by the code of that norm; empty for none.
QString natureDeclaree(const BulletinCalcule& bulletin)
{
    const F_TAB* nature = bulletin.contexte.donnees->entreeDeTable(
        TypeTable::NatureContrat, bulletin.fiche().FP_Contrat_.Nature);
    return nature ? nature->TA_CodeDADSU.text().trimmed() : QString();
}

constexpr QStringView apprentissage = u"04";

// A fixed-term contract for the annual declaration, but not for that of training.
bool isProfessionnalisation(const BulletinCalcule& bulletin)
{
    constexpr QStringView professionnalisation = u"5";
    const F_TAB* nature = bulletin.contexte.donnees->entreeDeTable(
        TypeTable::NatureContrat, bulletin.fiche().FP_Contrat_.Nature);
    return nature && nature->TA_CodeCerfa2483.text().trimmed() == professionnalisation;
}

// The item that exempts apprentices, which the plan names in the constant that reads its base.
const F_RUB* exonerationDesApprentis(const BulletinCalcule& bulletin)
{
    DonneesDePaie& donnees = *bulletin.contexte.donnees;
    for (const F_CST_RUBRIQUE& somme : donnees.rubriquesSommees("APP_LIGNE")) {
        const F_RUB* rubrique = donnees.rubrique(somme.CRB_CodeRubrique);
        if (rubrique && rubrique->RU_activite)
            return rubrique;
    }
    return nullptr;
}

bool isExempted(const BulletinCalcule& bulletin)
{
    const F_RUB* exoneration = exonerationDesApprentis(bulletin);
    return exoneration && LigneBulletin(*bulletin.contexte.bulletin, *exoneration).estActive();
}

} // namespace

bool estOccasionnel(const BulletinCalcule& bulletin)
{
    constexpr QStringView endsWithAnIndemnity = u"1";
    const F_TAB* nature = bulletin.contexte.donnees->entreeDeTable(
        TypeTable::NatureContrat, bulletin.fiche().FP_Contrat_.Nature);
    return nature && isFixedTerm(bulletin.fiche()) && natureDeclaree(bulletin) != apprentissage &&
           !isProfessionnalisation(bulletin) &&
           nature->TA_CodeBilanSocial.text().trimmed() != endsWithAnIndemnity;
}

bool isOfficer(const BulletinCalcule& bulletin)
{
    constexpr QStringView sansContrat = u"90";
    return natureDeclaree(bulletin) == sansContrat;
}

void remarkApprenticeship(const BulletinCalcule& bulletin)
{
    const QString nature = natureDeclaree(bulletin);
    const F_RUB* exoneration = exonerationDesApprentis(bulletin);
    if (exoneration && !nature.isEmpty() && isExempted(bulletin) != (nature == apprentissage))
        bulletin.say(isExempted(bulletin) ? u"CAL102" : u"CAL103", exoneration->RU_Intitule.text());
}

// These have no monthly wage (L3242-1): of many, one may be forgotten, and the hours of the
// contract are paid.
void remarkUntypedHours(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const double hours = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    if (bulletin.fiche().FP_Salaire_.Type != TypeSalaire::Horaire || hours <= 0 ||
        heuresTapees(contexte) || !estOccasionnel(bulletin))
        return;
    const double away = valueOf(contexte, "ABS_H_ICI").value_or(0);
    const F_TAB* nature = contexte.donnees->entreeDeTable(TypeTable::NatureContrat,
                                                          bulletin.fiche().FP_Contrat_.Nature);
    if (away == 0 || away < valueOf(contexte, "ABS_H_MOIS").value_or(0))
        bulletin.say(u"CALHNT", nature->TA_Intitule.text(), formatAmount(hours));
}

namespace {

// Officers have no unemployment insurance, and representatives no hours. Those who are under 18, or
// under 26 with a contract of professionalisation (D6325-15), and apprentices may be paid less.
bool hasMinimumWage(const BulletinCalcule& bulletin)
{
    constexpr int representant = 5; // of the activities that his record offers
    const int fullPay = isProfessionnalisation(bulletin) ? 26 : 18;
    const auto& naissance = bulletin.fiche().FP_Naissance_.Date;
    const bool isYoung =
        naissance != 0 && isBefore(bulletin.periode.fin, AjouteMois(naissance, 12 * fullPay));
    return !isYoung && bulletin.fiche().FP_ModaliteDeLActivite != representant &&
           !isExempted(bulletin) && natureDeclaree(bulletin) != apprentissage &&
           valueOf(bulletin.contexte, "CSG_SOUS4P").value_or(0) != 0;
}

// The part of the minimum wage that an apprentice has, by his age and the year of his contract
// (article D6222-26). 0 when they aren't known. A birthday counts from the next month on.
double partDeLApprenti(const BulletinCalcule& bulletin)
{
    // Before 18, before 21, and from then on
    constexpr double parts[3][3] = {{0.27, 0.43, 0.53}, {0.39, 0.51, 0.61}, {0.55, 0.67, 0.78}};
    constexpr int fullPay = 26;
    const DayNumber naissance = bulletin.fiche().FP_Naissance_.Date;
    const DayNumber debut = debutDuContrat(bulletin.fiche());
    if (naissance == 0 || debut == 0)
        return 0;
    const DayNumber mois = DonneDebutDeMois(bulletin.periode.fin);
    const auto yearsUntil = [](DayNumber from, DayNumber day) {
        int years = 0;
        while (!isBefore(day, AjouteMois(from, 12 * (years + 1))))
            ++years;
        return years;
    };
    if (yearsUntil(naissance, debut) >= fullPay)
        return 1;
    const int age = yearsUntil(naissance, addDays(mois, -1));
    return parts[std::min(yearsUntil(debut, mois), 2)][(age >= 18) + (age >= 21)];
}

} // namespace

// Nobody gave him one, nor typed this month's.
void remarkNoSalary(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Aucun ||
        CALCCST_LitValeurCumul(contexte, Cumul::Brut) != 0 ||
        CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel) != 0 ||
        CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire) != 0 ||
        CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) == 0 || isOfficer(bulletin) ||
        estSonDernierBulletin(bulletin.fiche(), addDays(bulletin.periode.debut, -1)))
        return;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_CodeMemo.text() == memoSalaire && ligne.estActive())
            return bulletin.say(u"CALZER", rubrique->RU_Intitule.text());
    }
}

// A day's wage that was typed as the salary, which is that of a month: it is far too low for the
// hours of his contract, unless these are those of a day as well.
void remarkDailyWage(const BulletinCalcule& bulletin)
{
    constexpr double longestDay = 12;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double salaire = CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel);
    const double heures = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    if (bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Journalier && salaire > 0 && heures > 0 &&
        (heures <= longestDay ||
         ArrondiDecimales(2, salaire / heures) < valueOf(contexte, "SMIC").value_or(0)) &&
        hasMinimumWage(bulletin))
        bulletin.say(u"CALJOU", formatAmount(salaire));
}

namespace {

// The agreement of hotels, cafés and restaurants, by its number: meals come on top of the minimum
// wage there.
bool estDansUnHotel(const BulletinCalcule& bulletin)
{
    constexpr QStringView hotels = u"1979";
    DonneesDePaie& donnees = *bulletin.contexte.donnees;
    const F_RENSSAL& fiche = bulletin.fiche();
    const auto conventions = donnees.file<F_COL>();
    return UTILGA_ChercheCode(
               conventions, codeDeConvention(fiche, donnees.etablissement(fiche.FP_Etab_.Code))) &&
           conventions->CO_CodeDADSU.text().trimmed() == hotels;
}

// The gross pay without what absences, leave, a departure and other months take from it or add, nor
// premiums that the minimum wage leaves out: what his hours are paid.
double salaireDesHeures(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    double salaire = CALCCST_LitValeurCumul(bulletin.contexte, Cumul::Brut);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const QString memo = rubrique->RU_CodeMemo.text();
        const bool isApart = memo == memoAbsence || memo == memoConges ||
                             rubrique->RU_Rubrique == rappelDeSalaire ||
                             rubrique->RU_ExclueGarantieNetAPayer || estPayeeAuDepart(*rubrique);
        if (isApart && ligne && ligne.estActive())
            salaire -= sensDuCumul(*rubrique, Cumul::Brut) * ligne.valeur(Element::MontantSalarial);
    }
    salaire -= valueOf(contexte, "SMIC_HORS").value_or(0);
    const double repas = valueOf(contexte, "SMIC_REPAS").value_or(0);
    return repas != 0 && estDansUnHotel(bulletin) ? salaire - repas : salaire;
}

struct Paye {
    double salaire = 0, heures = 0;
};

// What the contract gives him for a whole month, with what this payslip pays beside his salary. A
// part of the month has no hours to be compared with its pay, and some contracts have no more.
Paye payeDuContrat(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    double salaire = salaireDesHeures(bulletin);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_CodeMemo.text() == memoSalaire && ligne.estActive())
            salaire -= ligne.valeur(Element::MontantSalarial);
    }
    return {CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel) + std::max(0.0, salaire),
            CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat)};
}

} // namespace

// Less than the hours of his pay are worth at the minimum wage.
void remarkMinimumWage(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto value = [&](const char* code) { return valueOf(contexte, code).value_or(0); };
    // Hardly anybody: what may explain it is only worked out for them. A gross pay below 0 has its
    // own remark.
    const double smic = value("SMIC");
    const double heures = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    const double brut = CALCCST_LitValeurCumul(contexte, Cumul::Brut);
    if (smic <= 0 || brut < 0 ||
        (CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire) >= smic && brut >= smic * heures))
        return;
    const Byte type = bulletin.fiche().FP_Salaire_.Type;
    const bool isInPart = type != TypeSalaire::Horaire && value("PART_OUVRE") < 1;
    if (isInPart &&
        (CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel) <= 0 || !isSalaryPaid(contexte)))
        return;
    const auto [salaire, hours] =
        isInPart ? payeDuContrat(bulletin) : Paye{salaireDesHeures(bulletin), heures};
    // The overtime that his contract has counts with its premium (L3121-36).
    const double premium = value("H_CONTRAT") > value("H_LEGALES")
                               ? std::max(0.0, value("HSC_TOTAL") - value("H_CONTRAT"))
                               : 0;
    const double hour = hours > 0 ? ArrondiDecimales(2, salaire / (hours + premium)) : smic;
    if (natureDeclaree(bulletin) == apprentissage) {
        constexpr double rounding = 0.01;
        const double part = partDeLApprenti(bulletin);
        if (hour < smic * part - rounding)
            bulletin.say(
                u"CALAPP", formatAmount(salaire),
                formatAmount(value("SMIC_MENS") * part * (hours + premium) / value("H_LEGALES")),
                formatAmount(part * 100));
        return;
    }
    if (hour >= smic || type == TypeSalaire::Journalier || !hasMinimumWage(bulletin))
        return;
    bulletin.say(premium > 0 ? u"CAL110" : u"CAL104", formatAmount(salaire), formatAmount(hours),
                 formatAmount(hour), formatAmount(smic));
}

// A raise with a digit too many. Hardly anybody is paid as much: only for them is it worth reading
// what earlier payslips paid.
void remarkHugeSalary(const BulletinCalcule& bulletin)
{
    constexpr double timesTheMinimum = 10, ofAMonth = 50;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double hour = CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    const double smic = valueOf(contexte, "SMIC").value_or(0);
    if (smic <= 0 || hour < timesTheMinimum * smic)
        return;
    if (bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire && hour > ofAMonth * smic)
        return bulletin.say(u"CALHOR", formatAmount(hour));
    HistoriqueDePaie paie;
    paie.read(*contexte.salarie,
              {AjouteMois(bulletin.periode.debut, -12), addDays(bulletin.periode.debut, -1)});
    const bool isUsual = std::ranges::any_of(paie.bulletins(), [&](const BulletinPaye& earlier) {
        const auto paid = earlier.cumuls.find(Cumul::SalaireHoraire);
        return paid != earlier.cumuls.end() && paid->second > hour / 2;
    });
    if (!paie.bulletins().empty() && !isUsual)
        bulletin.say(u"CALHAU", formatAmount(hour), formatAmount(smic));
}

} // namespace ravo
