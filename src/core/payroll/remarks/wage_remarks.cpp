#include "core/payroll/remarks/payslip_remark.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/contract_kinds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/agreement.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

const F_TAB* contratDe(const BulletinCalcule& bulletin)
{
    return bulletin.contexte.donnees->entreeDeTable(TypeTable::NatureContrat,
                                                    bulletin.fiche().FP_Contrat_.Nature);
}

bool isProfessionnalisation(const BulletinCalcule& bulletin)
{
    const F_TAB* nature = contratDe(bulletin);
    return nature && estProfessionnalisation(*nature);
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
    return exoneration && LigneBulletin(*bulletin.contexte.bulletin, *exoneration).estDuMois();
}

} // namespace

bool estOccasionnel(const BulletinCalcule& bulletin)
{
    return estOccasionnel(*bulletin.contexte.donnees, bulletin.fiche());
}

bool aUnApprentissage(const BulletinCalcule& bulletin)
{
    const F_TAB* nature = contratDe(bulletin);
    return nature && estApprentissage(*nature);
}

bool estMandataire(const BulletinCalcule& bulletin)
{
    const F_TAB* nature = contratDe(bulletin);
    return nature && estMandat(*nature);
}

// His model must go with his contract: without one he has neither leave nor unemployment insurance,
// which his record may also say of somebody who has one.
void remarkOfficer(const BulletinCalcule& bulletin)
{
    const F_RUB* chomage = bulletin.contexte.donnees->rubrique(Rubrique::AssuranceChomage);
    if (!chomage || bulletin.fiche().FP_Contrat_.Nature.isBlank())
        return;
    const bool isInsured = LigneBulletin(*bulletin.contexte.bulletin, *chomage).estDuMois();
    if (isInsured != estMandataire(bulletin))
        return isInsured ? remarkFormerOfficer(bulletin, *chomage)
                         : remarkFormerEmployee(bulletin, *chomage);
    if (isInsured)
        bulletin.say(u"CALMAN", chomage->RU_Intitule.text());
    else if (bulletin.fiche().FP_AssujettissementAssedic == 0)
        bulletin.say(u"CALCHO", chomage->RU_Intitule.text());
}

void remarkApprenticeship(const BulletinCalcule& bulletin)
{
    const F_TAB* nature = contratDe(bulletin);
    const F_RUB* exoneration = exonerationDesApprentis(bulletin);
    if (!exoneration || !nature || nature->TA_CodeDADSU.isBlank())
        return;
    const LigneBulletin ligne(*bulletin.contexte.bulletin, *exoneration);
    if (ligne.estDuMois() != estApprentissage(*nature))
        return bulletin.say(ligne.estDuMois() ? u"CAL102" : u"CAL103",
                            exoneration->RU_Intitule.text());
    if (estApprentissage(*nature))
        return remarkMissedExemption(bulletin, *exoneration);
    // Whoever was one this year has a new contract, with a general reduction of its own.
    const DayNumber debut = debutDuContrat(bulletin.fiche());
    const TotauxElement exempte = ligne ? *ligne.totaux(Element::MontantSalarial) : TotauxElement();
    if (exempte.mois + exempte.annee != 0 &&
        (DateDepuisJour(debut).annee < DateDepuisJour(bulletin.periode.debut).annee ||
         wasClosedWith(bulletin, *exoneration, debut)))
        bulletin.say(u"CALFAP", FormateDate(debut));
}

// These have no monthly wage (L3242-1), or no month: of many, one may be forgotten, and the hours
// of the contract are paid, also to a replacement who never came.
void remarkUntypedHours(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const double hours = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    const bool isPaidForHisHours = estPayeDeSesSeulesHeures(*contexte.donnees, bulletin.fiche()) ||
                                   estEngagePourQuelquesJours(contexte);
    if (hours <= 0 || !isPaidForHisHours || heuresTapees(contexte))
        return;
    const double away = valueOrZero(contexte, "ABS_H_ICI");
    const F_TAB* nature = contratDe(bulletin);
    if (away == 0 || away < valueOrZero(contexte, "ABS_H_MOIS"))
        bulletin.say(u"CALHNT",
                     estIntermittent(bulletin.fiche()) ? programText(u"CALHNI")
                                                       : nature->TA_Intitule.text(),
                     formatAmount(hours));
}

namespace {

// Officers have no unemployment insurance, and representatives no hours. Apprentices are paid less.
bool hasMinimumWage(const BulletinCalcule& bulletin)
{
    return !estRepresentant(bulletin.fiche()) && !isExempted(bulletin) &&
           !aUnApprentissage(bulletin) && valueOrZero(bulletin.contexte, "CSG_SOUS4P") != 0;
}

int yearsBetween(DayNumber from, DayNumber day)
{
    int years = 0;
    while (!isBefore(day, AjouteMois(from, 12 * (years + 1))))
        ++years;
    return years;
}

// By his age and the year of his contract (article D6222-26). Who has no date of birth is taken for
// an adult: less may be too little.
double partDeLApprenti(const F_RENSSAL& fiche, DayNumber jour)
{
    constexpr int adult = Loi::majoriteDeLApprenti, fullPay = Loi::salaireEntierDeLApprenti;
    const DayNumber naissance = fiche.FP_Naissance_.Date;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber debut = debutDuContrat(fiche);
    const auto ageOn = [&](DayNumber day) {
        return naissance == 0 ? adult : yearsBetween(naissance, day);
    };
    const auto partAt = [&](DayNumber since, DayNumber day, int age) {
        return Loi::partsDeLApprenti[std::min(yearsBetween(since, day), 2)]
                                    [(age >= 18) + (age >= adult)];
    };
    if (debut == 0)
        return 0;
    // No other year begins once his contract has ended.
    const DayNumber terme = fiche.FP_Contrat_.DateFint;
    if (terme >= debut)
        jour = std::min(jour, terme);
    // A birthday counts from the next month on, a year of the contract from its first day.
    const int age = ageOn(addDays(DonneDebutDeMois(jour), -1));
    if (ageOn(debut) >= fullPay || age >= fullPay)
        return 1;
    const double part = partAt(debut, jour, age);
    // A second contract with the same employer gives no less than the first one did.
    const DayNumber veille = addDays(debut, -1);
    return embauche != 0 && embauche < debut
               ? std::max(part, partAt(embauche, veille, ageOn(veille)))
               : part;
}

} // namespace

double partDuSmic(const BulletinCalcule& bulletin, DayNumber jour)
{
    const DayNumber naissance = bulletin.fiche().FP_Naissance_.Date;
    if (aUnApprentissage(bulletin))
        return partDeLApprenti(bulletin.fiche(), jour);
    if (naissance == 0)
        return 1;
    const int age = yearsBetween(naissance, jour);
    // Article D6325-15. That birthday counts from the next month on too.
    if (isProfessionnalisation(bulletin) && age < 26)
        return yearsBetween(naissance, addDays(DonneDebutDeMois(jour), -1)) >= 21 ? 0.7 : 0.55;
    // Article D3231-3
    return age >= 18 ? 1 : age >= 17 ? 0.9 : 0.8;
}

namespace {

// That of the days of his payslip, where a birthday or a new year of his contract may raise it.
struct PartDuMois {
    double part = 0, avant = 0, apres = 0;
    DayNumber depuis = 0; // when it rises; 0 for a month without that
};

PartDuMois partDuMois(const BulletinCalcule& bulletin)
{
    const auto& presence = bulletin.fiche().FP_Societe_;
    const DayNumber depart = presence.DateDepart;
    const DayNumber debut = std::max(bulletin.periode.debut, presence.DateDEmbauche.get());
    const DayNumber fin =
        depart >= debut ? std::min(bulletin.periode.fin, depart) : bulletin.periode.fin;
    PartDuMois mois{.avant = partDuSmic(bulletin, debut), .apres = partDuSmic(bulletin, fin)};
    mois.part = mois.apres;
    if (mois.avant == mois.apres || fin < debut)
        return mois;
    for (mois.depuis = fin; partDuSmic(bulletin, addDays(mois.depuis, -1)) == mois.apres;)
        mois.depuis = addDays(mois.depuis, -1);
    const double days = daysBetween(debut, fin) + 1;
    mois.part -= (mois.apres - mois.avant) * daysBetween(debut, mois.depuis) / days;
    return mois;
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
        CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) == 0 || estMandataire(bulletin) ||
        estSonDernierBulletin(bulletin.fiche(), addDays(bulletin.periode.debut, -1)))
        return;
    if (const auto salaire = rubriquesDeSalaire(contexte); !salaire.empty())
        bulletin.say(u"CALZER", salaire.front()->RU_Intitule.text());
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
         ArrondiDecimales(2, salaire / heures) <
             valueOrZero(contexte, "SMIC") * partDuSmic(bulletin, bulletin.periode.debut)) &&
        hasMinimumWage(bulletin))
        bulletin.say(u"CALJOU", formatAmount(salaire));
}

namespace {

// What the minimum wage counts of meals in kind: nothing by the agreement of hotels, cafés and
// restaurants, where they come on top of it, and half of them in fast food and canteens (article
// D3231-13), which their agreements tell or their activity.
double partDesRepas(const BulletinCalcule& bulletin)
{
    constexpr auto restauration = "56"; // division of activity
    DonneesDePaie& donnees = *bulletin.contexte.donnees;
    const F_RENSSAL& fiche = bulletin.fiche();
    const F_ETA* site = donnees.etablissement(fiche.FP_Etab_.Code);
    const QString convention = conventionNationale(donnees, fiche);
    if (convention == Convention::Hotels)
        return 0;
    const bool half = convention == Convention::RestaurationRapide ||
                      convention == Convention::RestaurationCollective ||
                      (site && site->ET_CodeNAF2008.text().startsWith(restauration));
    return half ? 0.5 : 1;
}

// What an employer can't take off an apprentice's wage of the benefits in kind that he gives him
// (article D6222-33).
double partNonDeduite(const BulletinCalcule& bulletin)
{
    return aUnApprentissage(bulletin) ? 0.25 : 0;
}

constexpr auto hisResults = "HS_PRIMES"; // the cumul of what his work earns him beside his wage

// What this payslip pays, or with it those that the month has already.
enum class Bulletins { Celui, DuMois };

double cumulDe(const BulletinCalcule& bulletin, int cumul, Bulletins bulletins)
{
    const auto valeur = [&](ValeurCumul periode) {
        return CALCCST_LitValeurCumul(bulletin.contexte, cumul, periode);
    };
    return valeur(ValeurCumul::Intermediaire) +
           (bulletins == Bulletins::DuMois ? valeur(ValeurCumul::Mois) : 0);
}

double montantDe(const LigneBulletin& ligne, Bulletins bulletins)
{
    return ligne.valeur(Element::MontantSalarial) +
           (bulletins == Bulletins::DuMois ? ligne.totaux(Element::MontantSalarial)->mois : 0);
}

// His benefits in kind, with the part of his meals that the minimum wage counts.
double avantagesComptes(const BulletinCalcule& bulletin, Bulletins bulletins)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const double avantages = cumulDe(bulletin, Cumul::AvantagesEnNature, bulletins);
    if (avantages == 0)
        return 0;
    double repas = 0;
    for (const F_CST_RUBRIQUE& somme : contexte.donnees->rubriquesSommees("SMIC_REPAS")) {
        const F_RUB* rubrique = contexte.donnees->rubrique(somme.CRB_CodeRubrique);
        if (rubrique && LigneBulletin(*contexte.bulletin, *rubrique))
            repas += montantDe(LigneBulletin(*contexte.bulletin, *rubrique), bulletins);
    }
    return repas != 0 ? avantages - repas * (1 - partDesRepas(bulletin)) : avantages;
}

// The gross pay without what absences, leave, a departure and other months take from it or add, nor
// premiums that the minimum wage leaves out: what his hours are paid. Those beyond his planning are
// paid beside them, as overtime is. A premium below 0 takes back what another month paid too much,
// unless it is of what he sells.
double salaireDesHeures(const BulletinCalcule& bulletin, Bulletins bulletins)
{
    constexpr auto leftOut = "SMIC_HORS";
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto& horsSmic = contexte.donnees->rubriquesSommees(leftOut);
    const int results = numeroDuCumul(contexte, hisResults);
    double salaire = cumulDe(bulletin, Cumul::Brut, bulletins);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const int sens = sensDuCumul(*rubrique, Cumul::Brut);
        if (sens == 0)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const double montant = ligne && ligne.estActive() ? montantDe(ligne, bulletins) : 0;
        if (montant == 0)
            continue;
        const QString memo = rubrique->RU_CodeMemo.text();
        const bool isLeftOut =
            std::ranges::find(horsSmic, rubrique->RU_Rubrique, &F_CST_RUBRIQUE::CRB_CodeRubrique) !=
            horsSmic.end();
        const bool isTakenBack =
            montant < 0 && sens > 0 && memo != memoSalaire && sensDuCumul(*rubrique, results) == 0;
        if (isLeftOut || isTakenBack || memo == memoAbsence || memo == memoConges ||
            rubrique->RU_Rubrique == Rubrique::RappelDeSalaire ||
            rubrique->RU_Rubrique == Rubrique::AuDelaDuPlanning ||
            rubrique->RU_ExclueGarantieNetAPayer || estPayeeAuDepart(*rubrique))
            salaire -= sens * montant;
    }
    const double enNature = avantagesComptes(bulletin, bulletins);
    return salaire - (cumulDe(bulletin, Cumul::AvantagesEnNature, bulletins) - enNature) -
           enNature * partNonDeduite(bulletin);
}

struct Paye {
    double salaire = 0, heures = 0;
};

// What the contract gives him for a whole month, with what its payslips pay beside his salary. A
// part of the month has no hours to be compared with its pay, and some contracts have no more.
Paye payeDuContrat(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    double salaire = salaireDesHeures(bulletin, Bulletins::DuMois);
    for (const F_RUB* rubrique : rubriquesDeSalaire(contexte))
        salaire -= montantDe(LigneBulletin(*contexte.bulletin, *rubrique), Bulletins::DuMois);
    const int results = numeroDuCumul(contexte, hisResults);
    const double repris = std::min(0.0, cumulDe(bulletin, results, Bulletins::DuMois));
    return {CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel) + repris +
                std::max(0.0, salaire - repris),
            CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat)};
}

// What he sold, and the like, is the pay of the hours that he worked: an absence, leave or a part
// of the month takes nothing from it, as they do from his salary.
Paye payeDuTravail(const BulletinCalcule& bulletin, const Paye& paye, double results)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const double salaire = valueOrZero(contexte, "SAL_CONTRA");
    const double worked = valueOf(contexte, "CP_NOU_SAL").value_or(salaire);
    if (salaire <= 0 || worked >= salaire || heuresTapees(contexte))
        return paye;
    const double part = std::max(0.0, worked) / salaire;
    return {(paye.salaire - results) * part + results, paye.heures * part};
}

// At the minimum wage, which is published by the month.
double dueOfHours(const BulletinCalcule& bulletin, double heures)
{
    return ArrondiDecimales(2, bulletin.value("SMIC_MENS") * heures / bulletin.value("H_LEGALES"));
}

// Though an hour comes to as much once it is rounded. A part-timer's hours are rounded themselves.
bool isBelowByCents(const BulletinCalcule& bulletin, double salaire, double heures)
{
    const double ofRounding = bulletin.value("SMIC") / 100 + 0.01;
    return salaire < dueOfHours(bulletin, heures) - ofRounding;
}

// Few sales: the difference is due. It goes where they are, so that his overtime has it too.
void remarkMissingPay(const BulletinCalcule& bulletin, const Paye& paye, double hour)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const double due = dueOfHours(bulletin, paye.heures);
    const int results = numeroDuCumul(contexte, hisResults);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (sensDuCumul(*rubrique, results) > 0 && ligne.estActive())
            return bulletin.say(u"CALVEN", formatAmount(paye.salaire), formatAmount(paye.heures),
                                formatAmount(hour), formatAmount(bulletin.value("SMIC")),
                                formatAmount(due - paye.salaire), rubrique->RU_Intitule.text());
    }
}

// A birthday or a new year of his contract raises it within the month.
void remarkRisingPart(const BulletinCalcule& bulletin, const PartDuMois& mois, double salaire,
                      double due)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const auto rubriques = rubriquesDeSalaire(contexte);
    if (rubriques.empty())
        return;
    const LigneBulletin ligne(*contexte.bulletin, *rubriques.front());
    bulletin.say(u"CALAGE", formatAmount(salaire), formatAmount(mois.avant * 100),
                 formatAmount(mois.apres * 100), FormateDate(mois.depuis), formatAmount(due),
                 formatAmount(ligne.valeur(Element::MontantSalarial) + due - salaire),
                 rubriques.front()->RU_Intitule.text());
}

// `heures` counts those of his contract that have a premium with it.
void remarkPartOfTheMinimum(const BulletinCalcule& bulletin, const PartDuMois& mois,
                            const Paye& paye, double heures)
{
    const double due = ArrondiDecimales(2, bulletin.value("SMIC_MENS") * mois.part * heures /
                                               bulletin.value("H_LEGALES"));
    const QString salaire = formatAmount(paye.salaire), part = formatAmount(mois.part * 100);
    if (mois.depuis != 0)
        remarkRisingPart(bulletin, mois, paye.salaire, due);
    else if (!aUnApprentissage(bulletin))
        bulletin.say(u"CALJEU", salaire, formatAmount(paye.heures),
                     formatAmount(paye.salaire / heures),
                     formatAmount(bulletin.value("SMIC") * mois.part), part);
    else if (bulletin.fiche().FP_Naissance_.Date == 0)
        bulletin.say(u"CALNAI", salaire);
    else if (avantagesComptes(bulletin, Bulletins::Celui) != 0)
        bulletin.say(u"CALAPN", salaire, formatAmount(due), part, formatAmount(due - paye.salaire));
    else
        bulletin.say(u"CALAPP", salaire, formatAmount(due), part);
}

} // namespace

// Less than the hours of his pay are worth at the minimum wage. Those of a payslip after he left
// are of another month, whose minimum wage may have been lower.
void remarkMinimumWage(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const DayNumber depart = bulletin.fiche().FP_Societe_.DateDepart;
    if (depart != 0 && isBefore(depart, bulletin.periode.debut))
        return;
    // Hardly anybody: what may explain it is only worked out for them. A gross pay below 0 has its
    // own remark.
    const double smic = bulletin.value("SMIC");
    const double heures = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    const double brut = CALCCST_LitValeurCumul(contexte, Cumul::Brut);
    if (smic <= 0 || brut < 0 ||
        (CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire) >= smic && brut >= smic * heures))
        return;
    const Byte type = bulletin.fiche().FP_Salaire_.Type;
    const bool isInPart = type != TypeSalaire::Horaire && bulletin.value("PART_OUVRE") < 1;
    if (isInPart &&
        (CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel) <= 0 || !isSalaryPaid(contexte)))
        return;
    Paye paye = isInPart ? payeDuContrat(bulletin)
                         : Paye{salaireDesHeures(bulletin, Bulletins::Celui), heures};
    const double results = cumulDe(bulletin, numeroDuCumul(contexte, hisResults),
                                   isInPart ? Bulletins::DuMois : Bulletins::Celui);
    const double contractHours = paye.heures;
    if (results > 0)
        paye = payeDuTravail(bulletin, paye, results);
    // The overtime that his contract has counts with its premium (L3121-36). A part-timer has none.
    const double premium =
        contractHours > 0 && !estSousLesHeuresLegales(bulletin.value("H_CONTRAT"))
            ? std::max(0.0, bulletin.value("HSC_TOTAL") - bulletin.value("H_CONTRAT")) *
                  paye.heures / contractHours
            : 0;
    // A year of fewer days than a full one has that part of them.
    const double counted = (paye.heures + premium) * valueOf(contexte, "PART_FORF").value_or(1);
    const double hour = paye.heures > 0 ? ArrondiDecimales(2, paye.salaire / counted) : smic;
    const bool isApprentice = aUnApprentissage(bulletin);
    const bool isBelow = hour < smic || isBelowByCents(bulletin, paye.salaire, counted);
    if (!isBelow ||
        (!isApprentice && (type == TypeSalaire::Journalier || !hasMinimumWage(bulletin))))
        return;
    PartDuMois mois = partDuMois(bulletin);
    if (isInPart && mois.depuis != 0)
        mois = {.part = mois.avant}; // his contract is compared, not what these days are paid
    // Of a month with two parts, somebody may have counted the working days.
    constexpr double rounding = 0.01, workingDays = 20;
    const double tolerance =
        (isApprentice ? rounding : 0) + smic * (mois.apres - mois.avant) / workingDays;
    const double least = ArrondiDecimales(2, smic * mois.part) - tolerance;
    if (hour >= least && (isApprentice || mois.part < 1 || hour < smic))
        return;
    if (hour >= least)
        return bulletin.say(u"CALSMM", formatAmount(paye.salaire), formatAmount(counted),
                            formatAmount(dueOfHours(bulletin, counted)));
    if (isApprentice || mois.part < 1)
        return remarkPartOfTheMinimum(bulletin, mois, paye, counted);
    if (results > 0 && counted == paye.heures)
        return remarkMissingPay(bulletin, paye, hour);
    bulletin.say(premium > 0 ? u"CAL110" : u"CAL104", formatAmount(paye.salaire),
                 formatAmount(counted - premium), formatAmount(hour), formatAmount(smic));
}

// A raise with a digit too many. Hardly anybody is paid as much: only for them is it worth reading
// what earlier payslips paid.
void remarkHugeSalary(const BulletinCalcule& bulletin)
{
    constexpr double timesTheMinimum = 10, ofAMonth = 50;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double hour = CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    const double smic = valueOrZero(contexte, "SMIC");
    if (smic <= 0 || hour < timesTheMinimum * smic)
        return;
    if (bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire && hour > ofAMonth * smic)
        return bulletin.say(u"CALHOR", formatAmount(hour));
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {AjouteMois(bulletin.periode.debut, -12),
                                         addDays(bulletin.periode.debut, -1)});
    const bool isUsual = std::ranges::any_of(paie.bulletins(), [&](const BulletinPaye& earlier) {
        const auto paid = earlier.cumuls.find(Cumul::SalaireHoraire);
        return paid != earlier.cumuls.end() && paid->second > hour / 2;
    });
    if (!paie.bulletins().empty() && !isUsual)
        bulletin.say(u"CALHAU", formatAmount(hour), formatAmount(smic));
}

// A tenth of the pay of a whole year for a few days: his record lacks those that it had earned.
// Only for who seems to have it is it worth reading whether he has ever been paid as much.
void remarkHugePriceOfLeave(const BulletinCalcule& bulletin)
{
    constexpr double times = 3, daysOfAMonth = 21.67;
    constexpr int years = 24;
    ContexteEvaluation& contexte = bulletin.contexte;
    double price = 0, paid = 0;
    for (const int item : {Rubrique::CongesPris, Rubrique::CongesAuDepart}) {
        const F_RUB* rubrique = contexte.donnees->rubrique(item);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne.estActive() || ligne.valeur(Element::Nombre) <= 0)
            continue;
        const double amount = ligne.valeur(Element::MontantSalarial);
        price = std::max(price, amount / ligne.valeur(Element::Nombre));
        paid += amount;
    }
    double most = CALCCST_LitValeurCumul(contexte, Cumul::Brut) - paid;
    if (price <= 0 || price <= times * most / daysOfAMonth)
        return;
    const double day = valueOrZero(contexte, "CP_TX_JOUR");
    if (day <= 0 || price <= times * day)
        return;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {AjouteMois(bulletin.periode.debut, -years),
                                         addDays(bulletin.periode.debut, -1)});
    for (const BulletinPaye& earlier : paie.bulletins()) {
        const auto brut = earlier.cumuls.find(Cumul::Brut);
        most = std::max(most, brut == earlier.cumuls.end() ? 0 : brut->second);
    }
    if (price > times * most / daysOfAMonth)
        bulletin.say(u"CALCPJ", formatAmount(price), formatAmount(day));
}

} // namespace ravo
