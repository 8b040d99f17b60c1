#include "core/payroll/remarks/past_elsewhere.h"
#include "core/payroll/remarks/payslip_remark.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/calculation/split_leave.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/bad_weather.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/typed_total.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

// The salary of the month is all that its absences can take. Hours that are typed beyond it, with
// no dates and but for a few of its own, are those of a month that was paid.
void remarkAbsenceNotWithheld(const BulletinCalcule& bulletin)
{
    constexpr double itsOwn = 0.15;
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto hasDates = [&](const char* code) {
        const F_CUMSAL* hours = cumulNomme(contexte, code);
        return hours && hours->VB_.ValeurEvt != 0;
    };
    const double withheld = bulletin.value("ABS_RETENU");
    if (withheld == 0 || hasDates("H_ABSENCE") || hasDates("H_MALADIE"))
        return;
    // Plans of before 2027 round the price of an hour, and ABS_ARRON is what that makes.
    const double left =
        std::min(bulletin.value("ABS_EXCES") - bulletin.value("ABS_ARRON"), withheld);
    const double month = bulletin.value("ABS_H_MOIS") * bulletin.value("ABS_TAUX");
    if (left > itsOwn * month)
        bulletin.say(u"CAL88", formatAmount(left, contexte.decimales.montant));
}

// Whoever types his hours may have settled an absence of a closed month there. He would lose it
// twice.
void remarkHoursTakenBack(const BulletinCalcule& bulletin)
{
    const double heures = valueOrZero(bulletin.contexte, "ABS_H_PAYE");
    if (peuventEtreOtees(bulletin.contexte, heures))
        bulletin.say(heures > 0 ? u"CALHDO" : u"CALHDA", formatAmount(std::abs(heures)));
}

namespace {

// The amounts to type, or the rule alone when the company's plan can't tell them. False when
// nothing is due. What is said first of a salary that was kept whole stands before them, unless the
// law has him paid more.
bool sayWhatTheLawKeeps(const BulletinCalcule& bulletin, const F_RUB& rubrique, bool isAccident,
                        const QString& ifWhole)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const QString intitule = rubrique.RU_Intitule.text();
    const MaintienLegal du = maintienLegal(contexte, bulletin.periode);
    const F_RUB* brutes = contexte.donnees->rubrique(Rubrique::IndemnitesBrutesEnPartie);
    const F_RUB* nettes = contexte.donnees->rubrique(Rubrique::IndemnitesNettesEnPartie);
    if (!du.estDu || (du.indemnites && du.dues() <= du.indemnitesEnPartie))
        return false;
    if (!du.indemnites || !brutes || !nettes) {
        if (!ifWhole.isEmpty())
            return false;
        bulletin.say(u"CALMAI", FormateDate(du.arret), intitule);
        return true;
    }
    const auto amount = [=](double value) { return formatAmount(value, decimals); };
    const bool mayBeWhole = !ifWhole.isEmpty() && du.salaire < bulletin.value("MAINT_PERD");
    QString remark =
        mayBeWhole ? ifWhole + programText(u"CALMAU").arg(amount(du.complement()),
                                                          QString::number(du.jours))
                   : programText(u"CALMAL").arg(FormateDate(du.arret), intitule,
                                                amount(du.complement()), QString::number(du.jours));
    if (*du.indemnites > 0)
        remark += programText(u"CALMAS").arg(amount(du.salaire), brutes->RU_Intitule.text(),
                                             amount(*du.indemnites), nettes->RU_Intitule.text());
    if (du.oublie.salaire > 0)
        remark += programText(u"CALMAO").arg(amount(du.oublie.salaire));
    if (du.enPartie)
        remark += programText(u"CALMTP").arg(brutes->RU_Intitule.text());
    constexpr const char* onTheWay = "0125";
    if (du.desLePremierJour) {
        remark += programText(u"CALMAT").arg(onTheWay);
        if (!contexte.donnees->nature(ShortString<4>(onTheWay)))
            remark += programText(u"CALMAV");
    } else if (!isAccident && 3 * CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) <
                                  Loi::heuresDesIndemnites) {
        remark += programText(u"CALMAH");
    }
    bulletin.remarques << remark;
    return true;
}

// The line of allowances that go with a part of the salary has the law's part kept, and no other.
bool isKeptByTheLaw(const ContexteEvaluation& contexte)
{
    const F_RUB* brutes = contexte.donnees->rubrique(Rubrique::IndemnitesBrutesEnPartie);
    return brutes && LigneBulletin(*contexte.bulletin, *brutes).estActive();
}

// Last month's payslip kept no more than the law had asked for, as who types its part does.
bool wasKeptByTheLaw(const ContexteEvaluation& contexte)
{
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie,
                     {AjouteMois(contexte.debutPeriode, -1), addDays(contexte.debutPeriode, -1)});
    const auto bulletins = paie.bulletins();
    return !bulletins.empty() && dernierJourMaintenu(contexte.fichiers, bulletins.back()) != 0;
}

} // namespace

// He worked on days of a stoppage for which closed payslips had kept his salary, or was away for
// another reason than they say. The line takes it back by itself, unless it was taken off his
// payslip or an older plan doesn't know of it.
void remarkSalaryKeptForDaysWorked(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* rubrique = rubriqueDuMaintien(*contexte.donnees);
    if (!rubrique || !aDesArrets(contexte) || bulletin.value("ABS_MAINTI") != 0)
        return;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    if (ligne.estActive() && ligne.operande(Element::MontantSalarial).isEntered())
        return;
    const MaintienRendu rendu = maintienRendu(contexte);
    if (rendu.salaire <= 0)
        return;
    const auto amount = [&](double value) {
        return formatAmount(value, contexte.decimales.montant);
    };
    double salaire = -rendu.salaire, indemnites = -rendu.indemnites;
    const bool isReclassified = aUnArretReclasse(contexte);
    if (isReclassified) {
        const MaintienLegal du = maintienLegal(contexte, bulletin.periode);
        salaire += du.estDu ? du.salaire : 0;
        indemnites += du.estDu ? du.indemnites.value_or(0) : 0;
    }
    if (salaire == 0)
        return;
    const QString intitule = rubrique->RU_Intitule.text();
    QString remark = isReclassified
                         ? programText(u"CALMRN").arg(intitule, amount(salaire))
                         : programText(u"CALMRK").arg(intitule, amount(-salaire), amount(salaire));
    const F_RUB* brutes = contexte.donnees->rubrique(Rubrique::IndemnitesBrutesEnPartie);
    const F_RUB* nettes = contexte.donnees->rubrique(Rubrique::IndemnitesNettesEnPartie);
    if (indemnites != 0 && brutes && nettes)
        remark += programText(u"CALMRI").arg(amount(indemnites), brutes->RU_Intitule.text(),
                                             nettes->RU_Intitule.text());
    bulletin.remarques << remark;
}

// His salary is kept by itself, but for a half-time the allowances depend on what he earns.
void remarkAllowancesOfAHalfTime(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    if (!aDesArrets(contexte) || bulletin.value("ABS_MAINTI") == 0 ||
        !maintienLegal(contexte, bulletin.periode).enPartie)
        return;
    for (const int item : {Rubrique::IndemnitesBrutesEnPartie, Rubrique::IndemnitesBrutes}) {
        const F_RUB* rubrique = contexte.donnees->rubrique(item);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (ligne.estActive() && !ligne.operande(Element::MontantSalarial).isEntered())
            return bulletin.say(u"CALMTS", rubrique->RU_Intitule.text());
    }
}

namespace {

// A stoppage for which closed payslips kept nothing may be one that it is due for.
bool isReclassifiedUnkept(ContexteEvaluation& contexte)
{
    if (!aUnArretReclasse(contexte))
        return false;
    const MaintienRendu rendu = maintienRendu(contexte);
    return rendu.salaire <= 0 && !rendu.enEntier;
}

} // namespace

void remarkSalaryKeptElsewhere(const BulletinCalcule& bulletin)
{
    if (!aDesArrets(bulletin.contexte) || estMandataire(bulletin))
        return;
    if (const DayNumber jour = maintienSansArret(bulletin.contexte); jour != 0)
        bulletin.say(u"CALMEL", FormateDate(jour));
}

// The law keeps a part of it in an illness or after an accident. Seasonal workers have no right to
// it (article L1226-1).
void remarkSalaryNotKept(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    if (!aDesArrets(contexte) || bulletin.value("ABS_MAINTI") != 0 || estMandataire(bulletin))
        return;
    if (bulletin.value("H_MALADIE") <= 0 && !isReclassifiedUnkept(contexte))
        return;
    const F_RUB* rubrique = rubriqueDuMaintien(*contexte.donnees);
    if (!rubrique)
        return;
    const bool isAccident = bulletin.value("H_ACCIDENT") > 0;
    const bool byLaw = (isAccident || bulletin.value("H_MAL_ORD") > 0) && !estOccasionnel(bulletin);
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    const bool isAsked = ligne.estActive() && !ligne.operande(Element::MontantSalarial).isEntered();
    const auto [avant, autreArret, premierArret] =
        isAsked ? salaireDejaMaintenu(contexte) : SalaireDejaMaintenu();
    const QString intitule = rubrique->RU_Intitule.text();
    const QString perdu = formatAmount(salaireEntier(contexte), contexte.decimales.montant);
    const QString whole = autreArret != 0
                              ? programText(u"CALMAQ").arg(intitule, FormateDate(autreArret), perdu)
                              : programText(u"CALMAP").arg(intitule, perdu);
    if (byLaw && sayWhatTheLawKeeps(bulletin, *rubrique, isAccident,
                                    avant == Maintenu::EnEntier ? whole : QString()))
        return;
    if (avant != Maintenu::Non && bulletin.value("MAINT_PERD") > 0 &&
        !(byLaw &&
          (isKeptByTheLaw(contexte) || (avant == Maintenu::EnPartie && wasKeptByTheLaw(contexte)))))
        bulletin.remarques << whole + programText(u"CALMAZ");
}

// It is kept whole now, but nothing was for the first days. What the law asks for them comes by
// itself with the line of allowances that go with a part of it.
void remarkSalaryKeptTooLate(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 0.02;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double kept = bulletin.value("ABS_MAINTI");
    if (!aDesArrets(contexte) || kept <= 0 || isKeptByTheLaw(contexte) || estMandataire(bulletin))
        return;
    const double beyond = kept - bulletin.value("MAINT_PERD") - bulletin.value("MAINT_MAJ");
    const F_RUB* rubrique = rubriqueDuMaintien(*contexte.donnees);
    const F_RUB* brutes = contexte.donnees->rubrique(Rubrique::IndemnitesBrutes);
    if (!rubrique || !brutes || !LigneBulletin(*contexte.bulletin, *brutes).estActive())
        return;
    const auto [salaire, indemnites] = maintienOublie(contexte);
    if (std::max(0.0, beyond) >= salaire * (1 - negligible))
        return;
    const auto amount = [&](double value) {
        return formatAmount(value, contexte.decimales.montant);
    };
    bulletin.say(u"CALMAF", amount(salaire), amount(kept + salaire), rubrique->RU_Intitule.text(),
                 amount(bulletin.value("IJ_BRUTES") + indemnites), brutes->RU_Intitule.text());
}

namespace {

// Their hours are entered as an absence, and earn leave as work does (article R5122-11).
constexpr std::array indemnitesDeChomage{Rubrique::ActivitePartielle, Rubrique::ChomageIntemperies};

bool isPaid(const ContexteEvaluation& contexte, int item)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(item);
    if (!rubrique)
        return false;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    return ligne.estActive() && ligne.valeur(Element::MontantSalarial) != 0;
}

bool isOnShortTime(const ContexteEvaluation& contexte)
{
    return std::ranges::any_of(indemnitesDeChomage,
                               [&](int item) { return isPaid(contexte, item); });
}

// Of an absence that only its reason tells, and whose number is typed on one of the two lines.
double heuresChomeesSansNature(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const EvenementsPris pris(donnees, *contexte.fiche, contexte.finPeriode);
    double heures = 0;
    for (const F_GHRSAL& e :
         evenementsValides(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           pris.directs().debut, contexte.finPeriode)) {
        const bool hasItsCumul =
            std::ranges::any_of(donnees.accumulations(e.NE_CodeNature), [](const auto& cible) {
                return cible.ACG_Type == VersCumul &&
                       (cible.ACG_Constante == CumulDIntemperies ||
                        cible.ACG_Constante == CumulDActivitePartielle);
            });
        if (!hasItsCumul && estChomee(donnees, e) && pris.prise(e) == Prise::Ici)
            heures += e.EV_Valeur;
    }
    return heures;
}

} // namespace

// Hours that a site or a company stands still are withheld, and another line pays them.
void remarkUnpaidStandstill(const BulletinCalcule& bulletin)
{
    constexpr double carence = 1; // of a week of bad weather
    constexpr std::array cumuls{CumulDActivitePartielle, CumulDIntemperies};
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* absences = cumulNomme(contexte, "H_ABSENCE");
    constexpr std::array needed{Rubrique::ActivitePartielle, Rubrique::ChomageIntemperies,
                                Rubrique::CsgDeductibleActivitePartielle,
                                Rubrique::CsgActivitePartielle};
    if (!absences || absences->VB_.ValeurEvt == 0 ||
        !std::ranges::all_of(needed, [&](int item) { return contexte.donnees->rubrique(item); }))
        return;
    const auto intitule = [&](int item) {
        return "« " + contexte.donnees->rubrique(item)->RU_Intitule.text() + " »";
    };
    const auto ligne = [&](int item) {
        return LigneBulletin(*contexte.bulletin, *contexte.donnees->rubrique(item));
    };
    // What is typed on the line is kept in its cumul.
    const auto isTyped = [&](int numero) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
        return cumul && cumul->VB_.ElementCum.isTyped();
    };
    const auto hours = [](double heures) { return CALCCST_FormateReel(0, 2, heures).trimmed(); };
    const QString csg = intitule(Rubrique::CsgDeductibleActivitePartielle) + " et " +
                        intitule(Rubrique::CsgActivitePartielle);
    for (std::size_t i = 0; i < cumuls.size(); ++i) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, cumuls[i]);
        if (cumul && cumul->VB_.ValeurEvt != 0 && !ligne(indemnitesDeChomage[i]).estActive())
            bulletin.say(u"CALCHI", hours(cumul->VB_.ValeurEvt), intitule(indemnitesDeChomage[i]),
                         csg);
    }
    if (std::ranges::any_of(cumuls, isTyped))
        return;
    if (const double heures = heuresChomeesSansNature(contexte); std::abs(heures) > carence)
        bulletin.say(u"CALCHP", hours(heures), intitule(indemnitesDeChomage[0]),
                     intitule(indemnitesDeChomage[1]), csg);
}

// A month without work earns no leave as others do (articles L3141-3 and L3141-5-1), unless an
// accident or a birth is the cause. A plan may count that itself, for absences that have dates, and
// a leave fund counts its own days.
void remarkLeaveOfAbsence(const BulletinCalcule& bulletin)
{
    constexpr int ofAnIllness = 2;
    ContexteEvaluation& contexte = bulletin.contexte;
    // Some that nobody pays count as work.
    const double unpaid = bulletin.value("H_ABSENCE") - bulletin.value("H_COMPTEES");
    const double ill = bulletin.value("H_MAL_ORD");
    if (unpaid + ill <= 0 || (unpaid > 0 && ill > 0) || bulletin.value("MOIS_SS_CP") != 0 ||
        estMandataire(bulletin) || bulletin.fiche().FP_CodeCaisseDeCongesPayes != 0 ||
        isOnShortTime(contexte))
        return;
    const double away = bulletin.value("ABS_H_ICI");
    const F_CUMSAL* acquis = cumulNomme(contexte, "CP_ACQUIS");
    if (!acquis || away < bulletin.value("ABS_H_MOIS") || away > unpaid + ill)
        return;
    const Operand& typed = acquis->VB_.ElementCum;
    const double earned = acquis->VB_.ValeurCum_.Intermediaire;
    const int due = ill > 0 ? ofAnIllness : 0;
    const F_CST* variable = contexte.donnees->constanteDuCumul(acquis->VB_Numero);
    if (earned > due && variable && !typed.isTyped())
        bulletin.say(u"CALCPA", formatAmount(earned), QString::number(due),
                     variable->CT_Intitule.text());
}

// An absence of May that June learns: that year's days were made whole without it, and his record
// holds them. Months that another program paid have earned whole ones.
void remarkLeaveOfLastYear(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 0.005;
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto& conges = bulletin.fiche().FP_Conges_;
    const double parMois = bulletin.value("CONGE1");
    const auto hasDates = [&](const char* code) {
        const F_CUMSAL* hours = cumulNomme(contexte, code);
        return hours && hours->VB_.ValeurEvt != 0;
    };
    if (!(hasDates("H_ABSENCE") || hasDates("H_MAL_ORD")) || conges.AcquisPrecedent <= 0 ||
        parMois <= 0 || bulletin.fiche().FP_CodeCaisseDeCongesPayes != 0)
        return;
    const double perdus = congesPerdusLAnPasse(contexte);
    if (std::abs(perdus) < negligible)
        return;
    const double rest = conges.AcquisPrecedent - bulletin.value("CP_ACQ_BN1");
    const double part = rest - std::floor(rest / parMois + negligible) * parMois;
    if (part > 1 - negligible)
        return; // somebody has typed them
    ContexteEvaluation closing(contexte.fichiers);
    const DayNumber annee = debutAnneeConges(contexte, bulletin.periode.debut);
    situeLeBulletin(closing, {AjouteMois(annee, -1), addDays(annee, -1)});
    const double due = joursEntiersDeLAnnee(conges.AcquisPrecedent - std::max(0.0, part) - perdus,
                                            valueOrZero(closing, "CP_PAR_SEM"), parMois);
    if (due != conges.AcquisPrecedent)
        bulletin.say(u"CALCPP", FormateDate(annee), formatAmount(due),
                     formatAmount(conges.ResteAPrendre - conges.AcquisPrecedent + due));
}

namespace {

// A plan may count by itself those of the first two months of a stoppage alone.
void remarkTaxedBenefits(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 1;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double taxed = valueOrZero(contexte, "PAS_IJ_BAS");
    const F_RUB* impot = contexte.donnees->rubrique(Rubrique::ImpotPreleve);
    if (taxed <= 0 || !impot)
        return;
    const LigneBulletin ligne(*contexte.bulletin, *impot);
    if (!ligne.estActive() || ligne.valeur(Element::MontantSalarial) == 0)
        return;
    const double counted = valueOf(contexte, "PAS_IJ_2M").value_or(1);
    const double notTaxed =
        taxed * (1 - partDesDeuxPremiersMois(contexte.fichiers, bulletin.periode) / counted);
    const double due = std::max(0.0, valueOrZero(contexte, "PAS_BASE") - notTaxed);
    if (notTaxed > 0 && ligne.valeur(Element::Base) > due + negligible)
        bulletin.say(u"CALIJP", formatAmount(due, contexte.decimales.montant),
                     impot->RU_Intitule.text());
}

// What comes off the gross pay is added to the net: else he, or the employer, pays for them.
void remarkNetBenefits(const BulletinCalcule& bulletin)
{
    constexpr std::array<std::pair<int, int>, 2> grossAndNet{
        {{Rubrique::IndemnitesBrutes, Rubrique::IndemnitesNettes},
         {Rubrique::IndemnitesBrutesEnPartie, Rubrique::IndemnitesNettesEnPartie}}};
    DonneesDePaie& donnees = *bulletin.contexte.donnees;
    const auto isActive = [&](const F_RUB* rubrique) {
        return LigneBulletin(*bulletin.contexte.bulletin, *rubrique).estActive();
    };
    const F_RUB* toHim = donnees.rubrique(Rubrique::IndemnitesVerseesAuSalarie);
    for (const auto& [gross, net] : grossAndNet) {
        const F_RUB *brutes = donnees.rubrique(gross), *nettes = donnees.rubrique(net);
        if (brutes && nettes && toHim && isActive(brutes) && !isActive(nettes) &&
            LigneBulletin(*bulletin.contexte.bulletin, *brutes).valeur(Element::MontantSalarial) >
                0)
            bulletin.say(u"CALIJN", brutes->RU_Intitule.text(), nettes->RU_Intitule.text(),
                         toHim->RU_Intitule.text());
    }
}

// Those that the month before really had are settled with the estimate of this one, which an amount
// that is typed replaces.
void remarkRealBenefits(const BulletinCalcule& bulletin)
{
    constexpr std::array<std::pair<int, const char*>, 2> settledOn{
        {{430, "IJ_REGUL_E"}, {435, "IJ_REGUL_P"}}};
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CST* reelles = contexte.donnees->BSEL_D_LitConstante("IJ_REELLES");
    if (!reelles || valueOf(contexte, "IJ_REELLES") == 0)
        return;
    for (const auto& [item, settled] : settledOn) {
        const F_RUB* brutes = contexte.donnees->rubrique(item);
        if (!brutes || valueOf(contexte, settled).value_or(0) == 0)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *brutes);
        if (ligne.estActive() && ligne.operande(Element::MontantSalarial).isEntered())
            bulletin.say(u"CALIJT", brutes->RU_Intitule.text(), reelles->CT_Intitule.text());
    }
}

} // namespace

namespace {

// Nobody typed either line of the part that the law has kept: the first days may be of rest, which
// have allowances alone.
bool isWorkedOutByTheLaw(const ContexteEvaluation& contexte)
{
    const F_RUB* maintien = rubriqueDuMaintien(*contexte.donnees);
    const F_RUB* brutes = contexte.donnees->rubrique(Rubrique::IndemnitesBrutesEnPartie);
    return std::ranges::all_of(std::array{maintien, brutes}, [&](const F_RUB* rubrique) {
        if (!rubrique)
            return false;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        return ligne.estActive() && !ligne.operande(Element::MontantSalarial).isTyped();
    });
}

} // namespace

// The benefits of a stoppage come off a salary that is kept, and of no more than that. They may be
// known months later: then earlier payslips kept it.
void remarkBenefitsOfTheStoppages(const BulletinCalcule& bulletin)
{
    const QStringList benefits{"IJ_BRUTES", "MAINT_IJ"}, kept{"ABS_MAINTI"};
    ContexteEvaluation& contexte = bulletin.contexte;
    DonneesDePaie& donnees = *contexte.donnees;
    const auto onThisOne = [&](const QStringList& sommes) {
        double total = 0;
        for (const QString& somme : sommes)
            total += valueOrZero(contexte, somme);
        return total;
    };
    remarkRealBenefits(bulletin);
    const double received = onThisOne(benefits);
    if (received > 0) {
        remarkTaxedBenefits(bulletin);
        remarkNetBenefits(bulletin);
    }
    const double beyond = received - onThisOne(kept);
    if (beyond <= 0 || valueOrZero(contexte, "H_MALADIE") <= 0 || isWorkedOutByTheLaw(contexte))
        return;

    const F_RUB* rubrique = rubriqueDuMaintien(donnees);
    const auto say = [&](double trop) {
        if (trop > 0 && rubrique)
            bulletin.say(u"CAL109", formatAmount(trop, contexte.decimales.montant),
                         rubrique->RU_Intitule.text());
    };
    // What earlier payslips kept is none of the salary of the hours that he works now.
    const double manque = ArrondiDecimales(contexte.decimales.montant,
                                           maintienDesIndemnitesTapees(contexte) - onThisOne(kept));
    if (manque > 0)
        return say(manque);

    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {AjouteMois(bulletin.periode.debut, -12),
                                         addDays(bulletin.periode.debut, -1)});
    const auto before = [&](const QStringList& sommes) {
        double total = 0;
        for (const QString& somme : sommes) {
            for (const F_CST_RUBRIQUE& rubrique : donnees.rubriquesSommees(somme)) {
                for (const BulletinPaye& paye : paie.bulletins()) {
                    if (const LignePayee* ligne = paye.ligne(rubrique.CRB_CodeRubrique))
                        total += ligne->valeurs[std::size_t(Element::MontantSalarial)];
                }
            }
        }
        return total;
    };
    say(ArrondiDecimales(contexte.decimales.montant, beyond + before(benefits) - before(kept)));
}

void remarkSplitLeave(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const std::optional<double> typed = congesAjoutesTapes(contexte);
    const int jours = joursDeFractionnement(contexte);
    if (jours == 0 || typed == 0)
        return;
    const bool areGiven = !typed && contexte.donnees->BSEL_D_LitConstante("CP_HIVER");
    if (areGiven)
        bulletin.say(jours > 0 ? u"CALFRD" : u"CALFRR", QString::number(std::abs(jours)));
    else if (jours > 0)
        bulletin.say(u"CALFRA", QString::number(jours));
}

} // namespace ravo
