#include "core/payroll/calculation/payslip_remarks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/former_rates.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/loans.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/calculation/split_leave.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/past_elsewhere.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/entry/answers.h"
#include "core/payroll/entry/departure_items.h"
#include "core/payroll/entry/typed_numbers.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/periods/advances.h"
#include "core/payroll/periods/payments_made.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <map>

namespace ravo {

namespace {

// The memo codes of the item that withholds the income tax, and of the one that pays the salary.
constexpr QStringView memoImpot = u"IMPOT", memoSalaire = u"BASE";
// Those of absences and of leave.
constexpr QStringView memoAbsence = u"ABS", memoConges = u"CONGE";
// Those of bonuses, and of loans.
constexpr QStringView memoPrime = u"PRIME", memoPret = u"PRET";

constexpr int rappelDeSalaire = 110; // of the standard plan

struct BulletinCalcule {
    ContexteEvaluation& contexte;
    Periode periode;
    QStringList& remarques;

    const F_RENSSAL& fiche() const { return *contexte.fiche; }
    template <typename... Values>
    void say(QStringView key, const Values&... values) const
    {
        remarques << programText(key).arg(values...);
    }
};

void remarkNegativePay(const BulletinCalcule& bulletin)
{
    const int decimals = bulletin.contexte.decimales.montant;
    for (const auto& [cumul, key] :
         {std::pair(Cumul::Brut, u"CAL10"), {Cumul::NetAPayer, u"CAL11"}}) {
        const double amount =
            ArrondiDecimales(decimals, CALCCST_LitValeurCumul(bulletin.contexte, cumul));
        if (amount < 0)
            bulletin.say(key, formatAmount(amount, decimals));
    }
}

// He would be paid nothing, and nothing else would tell. Whoever left stays in the payroll until
// that is taken back, and would have such a payslip each month.
void remarkEmptyPayslip(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const Class_BulletinSalarie& lignes = *contexte.bulletin;
    if (lignes.lignes<F_BNSSAL>().empty() && lignes.lignes<F_COTSAL>().empty())
        bulletin.remarques << programText(u"CAL95");
    else if (bulletin.fiche().FP_EtatPaieComplementaire != EtatComplementaire::Aucun &&
             estSonDernierBulletin(bulletin.fiche(), addDays(bulletin.periode.debut, -1)) &&
             CALCCST_LitValeurCumul(contexte, Cumul::Brut) == 0 &&
             CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer) == 0)
        bulletin.remarques << programText(u"CALCPV");
}

bool isSalaryPaid(const ContexteEvaluation& contexte)
{
    return std::ranges::any_of(contexte.donnees->rubriquesActives(), [&](const F_RUB* rubrique) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        return rubrique->RU_CodeMemo.text() == memoSalaire && ligne.estActive() &&
               ligne.valeur(Element::MontantSalarial) != 0;
    });
}

// A salary is paid by the hours that were planned. Whoever came for a weekend, and has the usual
// week, would have none.
void remarkUnplannedStay(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const Periode stay{fiche.FP_Societe_.DateDEmbauche,
                       depart != 0 ? depart : fiche.FP_Contrat_.DateFint.get()};
    const Byte type = fiche.FP_Salaire_.Type;
    const bool isHourly = type == TypeSalaire::Horaire;
    if ((isHourly && heuresTapees(contexte)) || type == TypeSalaire::Aucun || stay.fin == 0 ||
        isBefore(stay.debut, bulletin.periode.debut) || isBefore(bulletin.periode.fin, stay.fin) ||
        isSalaryPaid(contexte))
        return;
    if (HeuresPrevues(contexte, stay).somme(stay, HeuresPrevues::CommeLesAutresJours) == 0)
        bulletin.say(isHourly ? u"CALHSP" : u"CAL111", FormateDate(stay.debut),
                     FormateDate(stay.fin));
}

// By its name in the plan: a company may have another cumul under its number.
const F_CUMSAL* cumulNomme(const ContexteEvaluation& contexte, const QString& code)
{
    const F_CST* cumul = contexte.donnees->BSEL_D_LitConstante(code);
    return cumul && cumul->CT_TypeCst == ConstanteCumul
               ? CSAL_X_Lire_Cum_sal(*contexte.cumuls, cumul->CT_Operande1)
               : nullptr;
}

QString tableTitle(int table, const ShortString<10>& code)
{
    const auto codes = openFile<F_TAB>();
    return TABLE_ChercheCode(codes, table, code) ? codes->TA_Intitule.text() : QString("?");
}

// What earlier payslips that ended below 0 left, and this one doesn't take back or takes twice.
void remarkOwedNet(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* owed = cumulNomme(contexte, "NET_DU");
    if (!owed)
        return;
    const TValeursPeriodes& du = owed->VB_.ValeurCum_;
    const int decimals = contexte.decimales.montant;
    const double ofThisOne = std::max(0.0, -CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer));
    const double left =
        ArrondiDecimales(decimals, du.Mois + du.Annee + du.Intermediaire - ofThisOne);
    if (left > 0)
        bulletin.say(u"CAL40", formatAmount(left, decimals));
    else if (left < 0 && du.Intermediaire < 0)
        bulletin.say(u"CAL82", formatAmount(std::min(-left, -du.Intermediaire), decimals));
}

// Nothing when the company's plan has no such constant.
std::optional<double> valueOf(ContexteEvaluation& contexte, const QString& code)
{
    if (!contexte.donnees->BSEL_D_LitConstante(code))
        return std::nullopt;
    return CALCCST_CalculUneConstante(contexte, Operand::ofCode(code));
}

// What the days that are taken back from him leave on his payslip: they still raise his ceiling,
// and their income tax stays withheld.
void remarkDaysTakenBack(const BulletinCalcule& bulletin, const std::vector<Periode>& repris)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const F_CST* plafond = contexte.donnees->constanteDuCumul(Cumul::PlafondSalarie);
    const std::optional<double> mensuel = valueOf(contexte, "PLAF_MOIS");
    if (plafond && mensuel) {
        double attendu = CALCCST_CalculUneConstante(
            contexte, defautDuCumul(*contexte.donnees, *plafond,
                                    bulletin.fiche().FP_Salaire_.BulletinModele));
        for (const Periode& jours : repris) {
            for (DayNumber mois = DonneDebutDeMois(jours.debut); mois != 0 && mois <= jours.fin;
                 mois = AjouteMois(mois, 1)) {
                const DayNumber fin = DonneFinDeMois(mois);
                const int nombre =
                    daysBetween(std::max(mois, jours.debut), std::min(fin, jours.fin)) + 1;
                attendu -= *mensuel * nombre / (daysBetween(mois, fin) + 1);
            }
        }
        attendu = ArrondiDecimales(decimals, attendu);
        if (ArrondiDecimales(decimals, CALCCST_LitValeurCumul(contexte, Cumul::PlafondSalarie)) !=
            attendu)
            return bulletin.say(u"CAL85", formatAmount(attendu, decimals),
                                plafond->CT_Intitule.text()); // the tax depends on it
    }

    const double net = valueOf(contexte, "PAS_NET").value_or(0);
    if (net >= 0)
        return;
    // The default scale has no rate for it.
    const double impot =
        ArrondiDecimales(decimals, net * valueOf(contexte, "PAS_TAUX").value_or(0) / 100);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_CodeMemo.text() != memoImpot || !ligne.estActive())
            continue;
        const double rendu = ligne.valeur(Element::MontantSalarial);
        if (impot != 0 && rendu != impot)
            bulletin.say(u"CAL86", rubrique->RU_Intitule.text(), formatAmount(impot, decimals));
        else if (rendu == 0 && valueOf(contexte, "TX_IMPOT").value_or(0) < 0)
            bulletin.say(u"CAL87", rubrique->RU_Intitule.text());
    }
}

// Whether this payslip, or those of the month that are closed, take salary back: less than their
// days earn on the salary's own line, or an amount below 0 on a gain that can only be typed.
bool takesSalaryBack(const BulletinCalcule& bulletin, ValeurCumul bulletins)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    DonneesDePaie& donnees = *contexte.donnees;
    const F_CST* salaire = donnees.constanteDuCumul(Cumul::SalairePeriode);
    // Hours that are typed lower what the salary is.
    constexpr double negligible = 0.01;
    if (bulletins == ValeurCumul::Intermediaire &&
        CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode) <
            valueOf(contexte, "HORAIRE").value_or(0) - negligible)
        return true;
    const double du = CALCCST_LitValeurCumul(contexte, Cumul::SalairePeriode, bulletins);
    return std::ranges::any_of(donnees.rubriquesActives(), [&](const F_RUB* rubrique) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_type != RubriqueBrut || !rubrique->RU_gain || !ligne.estActive())
            return false;
        const double montant = bulletins == ValeurCumul::Mois
                                   ? ligne.totaux(Element::MontantSalarial)->mois
                                   : ligne.valeur(Element::MontantSalarial).get();
        const Operand& usuel = operandeDeRubrique(*rubrique, Element::MontantSalarial);
        if (!usuel.isCode())
            return rubrique->RU_Formule == FormuleMontant && montant < 0;
        return salaire && usuel.code() == salaire->CT_Code && montant < std::max(du, 0.0);
    });
}

// Whoever has a gross pay of the year without a payslip brings it from another program.
void remarkDaysToSettle(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (bulletin.fiche().FP_Salaire_.DateDeCloture == 0 &&
        CALCCST_LitValeurCumul(contexte, Cumul::Brut, ValeurCumul::Annee) != 0)
        return;
    const JoursARegler jours =
        joursARegler(contexte.donnees->file<F_HAFF>(), bulletin.fiche(), bulletin.periode.debut);
    for (const Periode& each : jours.impayes) {
        const bool mayHaveItsPayslip = situeFinDePaie(each.debut) != FinDePaie::HorsAnnee;
        bulletin.say(mayHaveItsPayslip ? u"CAL15" : u"CAL17", FormateDate(each.debut),
                     FormateDate(each.fin));
    }
    if (jours.enTrop.empty() || takesSalaryBack(bulletin, ValeurCumul::Mois))
        return;
    if (!takesSalaryBack(bulletin, ValeurCumul::Intermediaire)) {
        for (const Periode& each : jours.enTrop)
            bulletin.say(u"CAL19", FormateDate(each.debut), FormateDate(each.fin));
    }
    remarkDaysTakenBack(bulletin, jours.enTrop);
}

void remarkLeaveAfterDeparture(const BulletinCalcule& bulletin)
{
    for (const auto& [jours, nombre] : congesApresLeDepart(bulletin.contexte))
        bulletin.say(u"CAL112", FormateDate(jours.debut), FormateDate(jours.fin),
                     formatAmount(nombre));
}

// He is paid on, and has neither the indemnity nor his leave.
void remarkEndedContract(const BulletinCalcule& bulletin)
{
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber fin = fiche.FP_Contrat_.DateFint;
    if (fin != 0 && !isBefore(bulletin.periode.fin, fin) && fiche.FP_Societe_.DateDepart == 0 &&
        isFixedTerm(fiche))
        bulletin.say(u"CAL41", FormateDate(fin));
}

// The salary of the month is all that its absences can take. Hours that are typed beyond it, with
// no dates and but for a few of its own, are those of a month that was paid.
void remarkAbsenceNotWithheld(const BulletinCalcule& bulletin)
{
    constexpr double itsOwn = 0.15;
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto value = [&](const char* code) { return valueOf(contexte, code).value_or(0); };
    const auto hasDates = [&](const char* code) {
        const F_CUMSAL* hours = cumulNomme(contexte, code);
        return hours && hours->VB_.ValeurEvt != 0;
    };
    const double withheld = value("ABS_RETENU");
    if (withheld == 0 || hasDates("H_ABSENCE") || hasDates("H_MALADIE"))
        return;
    const double left = std::min(value("ABS_EXCES") - value("ABS_ARRON"), withheld);
    const double month = value("ABS_H_MOIS") * value("ABS_TAUX");
    if (left > itsOwn * month)
        bulletin.say(u"CAL88", formatAmount(left, contexte.decimales.montant));
}

// The item that pays the salary which is kept during a stoppage.
const F_RUB* rubriqueDuMaintien(DonneesDePaie& donnees)
{
    const auto maintien = donnees.rubriquesSommees("ABS_MAINTI");
    return maintien.empty() ? nullptr : donnees.rubrique(maintien[0].CRB_CodeRubrique);
}

void remarkSalaryNotKept(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto value = [&](const char* code) { return valueOf(contexte, code).value_or(0); };
    const bool isAccident = value("H_ACCIDENT") > 0;
    if ((!isAccident && value("H_MAL_ORD") <= 0) || value("ABS_MAINTI") != 0)
        return;
    const F_RUB* rubrique = rubriqueDuMaintien(*contexte.donnees);
    const DayNumber arret = arretAMaintenir(contexte, bulletin.periode, isAccident);
    if (rubrique && arret != 0)
        bulletin.say(u"CALMAI", FormateDate(arret), rubrique->RU_Intitule.text());
}

// A month without work earns no leave as others do (articles L3141-3 and L3141-5-1), unless an
// accident or a birth is the cause.
void remarkLeaveOfAbsence(const BulletinCalcule& bulletin)
{
    constexpr int ofAnIllness = 2;
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto value = [&](const char* code) { return valueOf(contexte, code).value_or(0); };
    const double unpaid = value("H_ABSENCE"), ill = value("H_MAL_ORD");
    if (unpaid + ill <= 0 || (unpaid > 0 && ill > 0))
        return;
    const double away = value("ABS_H_ICI");
    const F_CUMSAL* acquis = cumulNomme(contexte, "CP_ACQUIS");
    if (!acquis || away < value("ABS_H_MOIS") || away > unpaid + ill)
        return;
    const Operand& typed = acquis->VB_.ElementCum;
    const double earned = acquis->VB_.ValeurCum_.Intermediaire;
    const int due = ill > 0 ? ofAnIllness : 0;
    const F_CST* variable = contexte.donnees->constanteDuCumul(acquis->VB_Numero);
    if (earned > due && variable && (typed.isCode() || !typed.isEntered()))
        bulletin.say(u"CALCPA", formatAmount(earned), QString::number(due),
                     variable->CT_Intitule.text());
}

// The benefits of a stoppage come off a salary that is kept, and of no more than that. They may be
// known months later: then earlier payslips kept it.
void remarkBenefitsWithoutSalary(const BulletinCalcule& bulletin)
{
    const QStringList benefits{"IJ_BRUTES", "MAINT_IJ"}, kept{"ABS_MAINTI"};
    ContexteEvaluation& contexte = bulletin.contexte;
    DonneesDePaie& donnees = *contexte.donnees;
    const auto onThisOne = [&](const QStringList& sommes) {
        double total = 0;
        for (const QString& somme : sommes)
            total += valueOf(contexte, somme).value_or(0);
        return total;
    };
    double beyond = onThisOne(benefits) - onThisOne(kept);
    if (beyond <= 0 || valueOf(contexte, "H_MALADIE").value_or(0) <= 0)
        return;

    HistoriqueDePaie paie;
    paie.read(*contexte.salarie,
              {AjouteMois(bulletin.periode.debut, -12), addDays(bulletin.periode.debut, -1)});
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
    beyond = ArrondiDecimales(contexte.decimales.montant, beyond + before(benefits) - before(kept));
    const F_RUB* rubrique = rubriqueDuMaintien(donnees);
    if (beyond > 0 && rubrique)
        bulletin.say(u"CAL109", formatAmount(beyond, contexte.decimales.montant),
                     rubrique->RU_Intitule.text());
}

// What was withheld for the income tax.
double impotRetenu(const ContexteEvaluation& contexte)
{
    double impot = 0;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_CodeMemo.text() == memoImpot && ligne.estActive())
            impot += ligne.valeur(Element::MontantSalarial);
    }
    return impot;
}

// A payslip may withhold a tenth of the pay for what the employer has lent, the last one too
// (article L3251-3 of the labour code).
double retenuePermise(const ContexteEvaluation& contexte)
{
    const double salaire = CALCCST_LitValeurCumul(contexte, Cumul::Brut) -
                           CALCCST_LitValeurCumul(contexte, Cumul::CotisationsSalariales) -
                           CALCCST_LitValeurCumul(contexte, Cumul::AvantagesEnNature) -
                           impotRetenu(contexte);
    return ArrondiDecimales(contexte.decimales.montant, std::max(0.0, salaire / 10));
}

// Of somebody who stays: his loans' schedule decides, and nothing typed on the payslip.
void remarkInstalment(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const bool repays =
        std::ranges::any_of(contexte.donnees->rubriquesActives(), [&](const F_RUB* rubrique) {
            const LigneBulletin ligne(*contexte.bulletin, *rubrique);
            return rubrique->RU_type == RubriqueNet && ligne.estActive() &&
                   ligne.valeur(Element::MontantSalarial) != 0 &&
                   rubrique->RU_CodeMemo.text() == memoPret;
        });
    if (!repays || estSonDernierBulletin(bulletin.fiche(), bulletin.periode.fin))
        return;
    const double retenu = remboursementDeSesPrets(contexte).retenu;
    const double permis = retenuePermise(contexte);
    if (retenu > permis)
        bulletin.say(u"CALPRT", formatAmount(retenu, decimals), formatAmount(permis, decimals));
}

void remarkLoans(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const RemboursementDePrets prets = remboursementDeSesPrets(contexte);
    const double permis = retenuePermise(contexte);
    if (prets.restent < 0)
        bulletin.say(u"CAL25", formatAmount(-prets.restent, decimals));
    else if (prets.tape && prets.retenu > permis + negligible)
        bulletin.say(u"CAL27", formatAmount(prets.retenu, decimals),
                     formatAmount(permis, decimals));
    else if (prets.restent > 0 && prets.retenu < permis - negligible)
        bulletin.say(u"CAL45", formatAmount(prets.restent, decimals),
                     formatAmount(std::min(permis, prets.retenu + prets.restent), decimals));
    else if (prets.restent > 0)
        bulletin.say(u"CAL28", formatAmount(prets.restent, decimals));
}

// The indemnity that the law gives him is typed, and may be forgotten. A later payslip has what his
// last one was told.
void remarkMissingIndemnity(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    if (!estSonDernierBulletin(fiche, bulletin.periode.fin) ||
        isBefore(fiche.FP_Societe_.DateDepart, bulletin.periode.debut))
        return;
    const int due = indemniteLegale(fiche);
    const F_RUB* rubrique = due != 0 ? contexte.donnees->rubrique(due) : nullptr;
    const auto isPaid = [&](const F_RUB* each) {
        const LigneBulletin ligne(*contexte.bulletin, *each);
        return indemniseUnDepart(*each) && !paieLePreavis(*each) && ligne.estActive() &&
               (ligne.valeur(Element::MontantSalarial) != 0 ||
                ligne.totaux(Element::MontantSalarial)->mois != 0);
    };
    if (rubrique && !std::ranges::any_of(contexte.donnees->rubriquesActives(), isPaid))
        bulletin.say(u"CALIND", tableTitle(TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart),
                     rubrique->RU_Intitule.text());
}

// What his last payslip leaves open.
void remarkDeparture(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto& presence = bulletin.fiche().FP_Societe_;
    if (!estSonDernierBulletin(bulletin.fiche(), bulletin.periode.fin))
        return;
    if (const std::optional<F_RUB> conges = rubriqueDesCongesManquante(contexte.fichiers))
        bulletin.say(u"CAL42", conges->RU_Intitule.text());

    const std::optional<double> balance = valueOf(contexte, "CP_SOLDE");
    const std::optional<double> paid = valueOf(contexte, "CP_TAPES");
    constexpr int decimals = 2;
    const double left = ArrondiDecimales(decimals, balance.value_or(0) - paid.value_or(0));
    if (balance && paid && left < 0)
        bulletin.say(u"CAL43", formatAmount(-left, decimals));
    else if (paid && *paid < 0)
        bulletin.say(u"CAL26", formatAmount(-*paid, decimals));

    if (presence.MotifDepart.isBlank() && isFixedTerm(bulletin.fiche()))
        bulletin.remarques << programText(u"CAL44");

    if (const double taxed = valueOf(contexte, "RUPT_EXCES").value_or(0); taxed > 0)
        bulletin.say(u"CAL46", formatAmount(taxed, contexte.decimales.montant));

    remarkLoans(bulletin);
}

// A departure is paid by the last payslip of the contract, and not before. What a return brings
// later for his former stay is that of a departure.
void remarkDepartureSums(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const bool isOver = estSonDernierBulletin(fiche, bulletin.periode.fin);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne.estActive() || ligne.valeur(Element::MontantSalarial) == 0 ||
            !estPayeeAuDepart(*rubrique))
            continue;
        const QString titre = rubrique->RU_Intitule.text();
        if (depart != 0 && !isOver)
            bulletin.say(u"CAL22", titre, FormateDate(depart));
        else if (depart == 0 && avantSonRetour(fiche).FP_Societe_.DateDepart == 0)
            bulletin.say(u"CAL23", titre);
        else if (isOver && !peutEtreDue(rubrique->RU_Rubrique, fiche))
            bulletin.say(u"CAL24", titre,
                         tableTitle(TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart),
                         tableTitle(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature));
    }
}

// His record says whether a notice that he doesn't work is paid.
void remarkNotice(const BulletinCalcule& bulletin)
{
    const auto notice = Preavis(bulletin.fiche().FP_TypeReaEtPaiementPreavis);
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const DayNumber fin = fiche.FP_DateFinTypeDePreavis;
    if (!estSonDernierBulletin(fiche, bulletin.periode.fin))
        return;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!paieLePreavis(*rubrique) || !ligne.estActive())
            continue;
        const QString titre = rubrique->RU_Intitule.text();
        const bool paid = ligne.valeur(Element::MontantSalarial) != 0;
        if (paid && notice == Preavis::NonEffectueNonPaye)
            bulletin.say(u"CALPNP", titre);
        // Until he leaves, his salary pays it. A later payslip has what this one was told.
        const bool isDue =
            (fin == 0 || isBefore(depart, fin)) && !isBefore(depart, bulletin.periode.debut);
        if (paid || !isDue || notice != Preavis::NonEffectuePaye)
            continue;
        if (fin == 0)
            bulletin.say(u"CALPAS", titre);
        else
            bulletin.say(u"CALPAP", FormateDate(fin), titre);
    }
}

// The part of the month's salary that a hiring, a departure and absences take. Nothing for a
// payslip that another one of the month completes.
double partPerdue(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto value = [&](const char* code) { return valueOf(contexte, code).value_or(0); };
    const auto& presence = bulletin.fiche().FP_Societe_;
    const Periode mois{DonneDebutDeMois(bulletin.periode.debut),
                       DonneFinDeMois(bulletin.periode.debut)};
    const DayNumber depart = presence.DateDepart;
    const Periode sien{std::max(mois.debut, presence.DateDEmbauche.get()),
                       depart != 0 ? std::min(mois.fin, depart) : mois.fin};
    if (sien.fin < sien.debut || bulletin.periode.debut > sien.debut ||
        bulletin.periode.fin < sien.fin)
        return 0;
    const bool whole = sien.debut == mois.debut && sien.fin == mois.fin;
    const double ailleurs = whole ? 0 : 1 - valueOf(contexte, "PART_OUVRE").value_or(1);
    const double salaire = CALCCST_LitValeurCumul(contexte, Cumul::SalaireMensuel);
    if (bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire || salaire <= 0 ||
        value("ABS_RETENU") == 0)
        return ailleurs;
    // Benefits that come off a salary that is kept take nothing from it.
    const double absences =
        value("ABS_SALAIR") - value("HSC_PAYE") - value("IJ_BRUTES") - value("MAINT_IJ");
    return std::clamp(ailleurs + absences / salaire, 0.0, 1.0);
}

// What is kept from month to month, or given by his model, is paid whole. A bonus that is a part of
// the pay goes with the days that earn it.
void remarkWholeBonuses(const BulletinCalcule& bulletin)
{
    constexpr double aDay = 1 / 26.0, negligible = 1;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double perdue = partPerdue(bulletin);
    if (perdue < aDay)
        return;
    const int decimals = contexte.decimales.montant;
    const DonneesDePaie::Modele* modele =
        contexte.donnees->modele(bulletin.fiche().FP_Salaire_.BulletinModele);
    std::optional<HistoriqueDePaie> paie;
    // Somebody may have lowered it already.
    const auto isAsBefore = [&](int rubrique, double montant) {
        if (!paie)
            paie.emplace().read(*contexte.salarie, {AjouteMois(bulletin.periode.debut, -2),
                                                    addDays(bulletin.periode.debut, -1)});
        const auto bulletins = paie->bulletins();
        const LignePayee* ligne = bulletins.empty() ? nullptr : bulletins.back().ligne(rubrique);
        return ligne && ligne->valeurs[std::size_t(Element::MontantSalarial)] == montant;
    };
    QStringList primes;
    double total = 0;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        constexpr Element element = Element::MontantSalarial;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_type != RubriqueBrut || !rubrique->RU_gain ||
            rubrique->RU_CodeMemo.text() != memoPrime || !ligne.estActive() ||
            sensDuCumul(*rubrique, Cumul::AvantagesEnNature) != 0 || estPayeeAuDepart(*rubrique))
            continue;
        const double montant = ligne.valeur(element);
        const Operand& tape = ligne.operande(element);
        const Operand* duModele =
            modele ? operandeDeModele(modele->lignes, *rubrique, element) : nullptr;
        const bool isKept =
            tape.isEntered()
                ? operandeDeRubrique(*rubrique, element).flags & IndicateurElement::Conserve &&
                      !tape.isCode() && isAsBefore(rubrique->RU_Rubrique, montant)
                : duModele && duModele->isEntered() && !duModele->isCode();
        if (montant <= 0 || !isKept)
            continue;
        primes << QString("%1 (%2)").arg(rubrique->RU_Intitule.text(),
                                         formatAmount(montant, decimals));
        total += montant;
    }
    const F_RUB* rappel = contexte.donnees->rubrique(rappelDeSalaire);
    const double enTrop = ArrondiDecimales(decimals, total * perdue);
    if (!rappel || enTrop < negligible)
        return;
    const LigneBulletin ligne(*contexte.bulletin, *rappel);
    if (!ligne || ligne.valeur(Element::MontantSalarial) >= 0)
        bulletin.say(u"CALPRM", formatAmount(100 * (1 - perdue)), primes.join(", "),
                     formatAmount(-enTrop, decimals), rappel->RU_Intitule.text());
}

void remarkSplitLeave(const BulletinCalcule& bulletin)
{
    if (const int jours = joursDeFractionnement(bulletin.contexte, bulletin.periode); jours > 0)
        bulletin.say(u"CALFRA", QString::number(jours));
}

void remarkPeriod(const BulletinCalcule& bulletin)
{
    const QString remark = remarqueFinDePaie(bulletin.periode.fin);
    if (!remark.isEmpty())
        bulletin.remarques << remark;
}

// A month of the last year is paid at the rates that the company has now. Those that were given
// back for it have a recent date too.
void remarkFormerRates(const BulletinCalcule& bulletin)
{
    const DayNumber fin = bulletin.periode.fin;
    if (situeFinDePaie(fin) != FinDePaie::AnneePrecedente)
        return;
    QStringList changed;
    for (const F_CST& constante : records(bulletin.contexte.donnees->file<F_CST>(), 1)) {
        const DayNumber since = std::max(constante.CT_DateModification.get(),
                                         constante.CT_DateDeDebutDApplication.get());
        if (constante.CT_TypeCst == ConstanteValeur && since > fin)
            changed << constante.CT_Code.text().trimmed();
    }
    if (!changed.isEmpty() &&
        !estAuxTauxDuMois(bulletin.contexte, {DonneDebutDeMois(fin), DonneFinDeMois(fin)}))
        bulletin.say(u"CAL64", FormateDate(fin), changed.join(", "));
}

// An advance that his payslips of the month took back, until somebody emptied or lowered their
// line.
void remarkLostAdvance(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    std::map<int, double> items;
    for (const F_CUM2SAL* acompte : contexte.cumuls->lignes<F_CUM2SAL>()) {
        if (const int item = acompte->VC_Cumul_.RubriqueAcompte; item != 0)
            items[item] += acompteIntegre(contexte.fichiers, acompte->SA_NumeroSal,
                                          acompte->VC_Numero - NumeroCumul::PremierAcompte + 1);
    }
    const int decimals = contexte.decimales.montant;
    for (const auto& [item, integrated] : items) {
        const F_RUB* rubrique = contexte.donnees->rubrique(item);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const double taken = ligne ? ligne.valeur(Element::MontantSalarial) +
                                         ligne.totaux(Element::MontantSalarial)->mois
                                   : 0;
        const double left = ArrondiDecimales(decimals, integrated - taken);
        if (taken == 0)
            bulletin.say(u"SAI101", QString::number(item));
        else if (left > 0)
            bulletin.say(u"CAL60", formatAmount(left, decimals), QString::number(item));
    }
}

// Dated events add to what was typed in a variable of the month: the same leave, entered in both
// ways, counts twice. Typed as a whole that was less than theirs, it is below 0 once they go. That
// of days that were paid outside his contract is below 0 too, and was asked for.
void remarkTypedVariables(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const auto hasDaysToGiveBack = [&] {
        return !joursARegler(contexte.donnees->file<F_HAFF>(), bulletin.fiche(),
                             bulletin.periode.debut)
                    .enTrop.empty();
    };
    for (const F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
        const Operand& operande = cumul->VB_.ElementCum;
        const double typed = operande.isCode() ? 0 : operande.value();
        const double dated = cumul->VB_.ValeurEvt;
        if (typed == 0 || (dated <= 0 && typed > 0))
            continue;
        const F_CST* constante = contexte.donnees->constanteDuCumul(cumul->VB_Numero);
        if (!constante || !isVariableDuMois(*constante))
            continue;
        const QString title = constante->CT_Intitule.text();
        if (typed > 0)
            bulletin.say(u"CAL80", title, formatAmount(typed), formatAmount(dated));
        else if (typed + dated < 0 && !hasDaysToGiveBack())
            bulletin.say(u"CAL81", title, formatAmount(typed + dated));
    }
}

// The plan counts the tenth that has the lower premium by the month. A contract by the week has its
// own in each week (articles L3123-28 and L3123-29).
void remarkSplitByWeek(const BulletinCalcule& bulletin, const HeuresAuDela& semaines)
{
    constexpr int premieres = 220, suivantes = 230; // of the standard plan
    constexpr double negligible = 0.01;
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* basse = contexte.donnees->rubrique(premieres);
    const F_RUB* haute = contexte.donnees->rubrique(suivantes);
    if (!basse || !haute)
        return;
    const LigneBulletin dixieme(*contexte.bulletin, *basse), reste(*contexte.bulletin, *haute);
    if (!dixieme.estActive() || !reste.estActive())
        return;
    // Once its amount is typed, a line has no price.
    const int decimals = contexte.decimales.montant;
    const auto due = [&](const LigneBulletin& ligne, double heures) {
        return ArrondiDecimales(decimals, heures * ligne.valeur(Element::Base) *
                                              ligne.valeur(Element::TauxSalarial) / 100);
    };
    const double auDela = due(reste, semaines.auDelaDuDixieme);
    if (reste.valeur(Element::MontantSalarial) < auDela - negligible)
        bulletin.say(
            u"CALHCD", formatAmount(semaines.auDelaDuDixieme), formatAmount(auDela, decimals),
            haute->RU_Intitule.text(),
            formatAmount(due(dixieme, semaines.heures - semaines.auDelaDuDixieme), decimals),
            basse->RU_Intitule.text());
}

// Neither the salary nor a run pays a part-timer's hours beyond his contract, but for those that
// are typed as such.
void remarkHoursBeyondContract(const BulletinCalcule& bulletin, const HeuresAuDela& semaines)
{
    constexpr double negligible = 0.005;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const F_CUMSAL* typed = cumulNomme(contexte, "H_COMPL");
    const TValeursPeriodes payees = typed ? typed->VB_.ValeurCum_ : TValeursPeriodes();
    const double reste = semaines.heures - payees.Mois - payees.Intermediaire;
    if (reste > negligible)
        bulletin.say(u"CALHCS", formatAmount(reste), FormateDate(semaines.jours.debut),
                     FormateDate(semaines.jours.fin));
    else if (semaines.auDelaDuDixieme > negligible && payees.Mois == 0)
        remarkSplitByWeek(bulletin, semaines);

    // Who is paid by the hour may have them among those of the period, without their premium. A
    // month may have more days than the average.
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    if (fiche.FP_Salaire_.Type != TypeSalaire::Horaire || !heures || contrat <= 0 ||
        !heures->VB_.ElementCum.isEntered() || heures->VB_.ElementCum.isCode() ||
        heures->VB_.ValeurCum_.Intermediaire <= contrat)
        return;
    const Periode mois{DonneDebutDeMois(bulletin.periode.debut),
                       DonneFinDeMois(bulletin.periode.debut)};
    const double prevues =
        HeuresPrevues(contexte, mois).somme(mois, HeuresPrevues::CommeLesAutresJours);
    const double trop = heures->VB_.ValeurCum_.Intermediaire - std::max(contrat, prevues);
    if (trop > negligible)
        bulletin.say(u"CALHCP", formatAmount(trop));
}

// The hours of a public holiday are not to be made up for (L3133-2): whoever works them on the
// other days is owed them. No run pays them below the legal hours, and who is paid by the hour
// types all his hours.
void remarkHoursBeyondPlanning(const BulletinCalcule& bulletin, const HeuresAuDela& semaines)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RUB* rappel = contexte.donnees->rubrique(rappelDeSalaire);
    if (semaines.heures <= negligible ||
        bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire || !rappel)
        return;
    const int decimals = contexte.decimales.montant;
    const double price = valueOf(contexte, "HSC_PRIX")
                             .value_or(CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire));
    const double due = ArrondiDecimales(decimals, semaines.heures * price);
    const LigneBulletin ligne(*contexte.bulletin, *rappel);
    const double paid = ligne ? ligne.valeur(Element::MontantSalarial) +
                                    ligne.totaux(Element::MontantSalarial)->mois
                              : 0;
    if (paid < due)
        bulletin.say(u"CALHPL", formatAmount(semaines.heures), FormateDate(semaines.jours.debut),
                     FormateDate(semaines.jours.fin), formatAmount(due, decimals),
                     rappel->RU_Intitule.text());
}

// The closing leaves them to the next payslip.
void remarkForgottenOvertime(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, bulletin.fiche());
    const Periode range = periodeDesHeuresSup(bulletin.fiche(), groupe, bulletin.periode.fin);
    for (const Periode& semaine : heuresSupOubliees(contexte, groupe, range))
        bulletin.say(u"CAL61", FormateDate(semaine.debut), FormateDate(semaine.fin));
    const HeuresNonPayees semaines = heuresNonPayees(contexte, groupe, range);
    remarkHoursBeyondContract(bulletin, semaines.auDelaDuContrat);
    remarkHoursBeyondPlanning(bulletin, semaines.auDelaDuPlanning);
}

void remarkUnrecordedEvents(const BulletinCalcule& bulletin)
{
    const int nombre = nbEvenementsAEnregistrer(bulletin.contexte, bulletin.periode.fin);
    if (nombre == 0)
        return;
    if (bulletin.fiche().FP_GHR_DateDerEnreg < bulletin.periode.fin)
        bulletin.say(u"CAL66", QString::number(nombre));
    else if (hasEnregistrementADefaire(bulletin.contexte)) // else only the next payslip can
        bulletin.say(u"CAL67", QString::number(nombre));
}

// In the first month, whoever has a past must bring it. Later only his leave may still tell that it
// was never given; others may take theirs in advance.
void remarkPastElsewhere(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    if (isPremierMois()) {
        const QString missing = passeManquant(contexte);
        if (!missing.isEmpty())
            bulletin.remarques << missing;
        bulletin.remarques << defautsDuPasse(contexte);
        return;
    }
    const double taken = CALCCST_LitValeurCumul(contexte, Cumul::CongesPris);
    const double left = bulletin.fiche().FP_Conges_.ResteAPrendre - taken -
                        CALCCST_LitValeurCumul(contexte, Cumul::CongesPris, ValeurCumul::Mois);
    if (taken <= 0 || left >= 0)
        return;
    const double earned = bulletin.fiche().FP_Conges_.AcquisEnCours +
                          CALCCST_LitValeurCumul(contexte, Cumul::CongesAcquis) +
                          CALCCST_LitValeurCumul(contexte, Cumul::CongesAcquis, ValeurCumul::Mois);
    if (manqueDesCongesDAvant(contexte))
        bulletin.say(u"CAL58", formatAmount(left));
    else if (left + earned < 0 && bulletin.fiche().FP_Societe_.DateDepart == 0)
        bulletin.say(u"CAL101", formatAmount(-left - earned));
}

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

void remarkApprenticeship(const BulletinCalcule& bulletin)
{
    const QString nature = natureDeclaree(bulletin);
    const F_RUB* exoneration = exonerationDesApprentis(bulletin);
    if (exoneration && !nature.isEmpty() && isExempted(bulletin) != (nature == apprentissage))
        bulletin.say(isExempted(bulletin) ? u"CAL102" : u"CAL103", exoneration->RU_Intitule.text());
}

// A seasonal worker, or one who is hired by the day, has no monthly wage (L3242-1): of many, one
// may be forgotten, and the hours of the contract are paid.
void remarkUntypedHours(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    constexpr QStringView endsWithAnIndemnity = u"1";
    const F_TAB* nature = contexte.donnees->entreeDeTable(TypeTable::NatureContrat,
                                                          bulletin.fiche().FP_Contrat_.Nature);
    const double hours = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    if (bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Horaire && nature && hours > 0 &&
        isFixedTerm(bulletin.fiche()) && natureDeclaree(bulletin) != apprentissage &&
        !isProfessionnalisation(bulletin) &&
        nature->TA_CodeBilanSocial.text().trimmed() != endsWithAnIndemnity &&
        !heuresTapees(contexte))
        bulletin.say(u"CALHNT", nature->TA_Intitule.text(), formatAmount(hours));
}

// Officers have no unemployment insurance. Those who are under 18, or under 26 with a contract of
// professionalisation (D6325-15), and apprentices may be paid less.
bool hasMinimumWage(const BulletinCalcule& bulletin)
{
    const int fullPay = isProfessionnalisation(bulletin) ? 26 : 18;
    const auto& naissance = bulletin.fiche().FP_Naissance_.Date;
    const bool isYoung =
        naissance != 0 && isBefore(bulletin.periode.fin, AjouteMois(naissance, 12 * fullPay));
    return !isYoung && !isExempted(bulletin) && natureDeclaree(bulletin) != apprentissage &&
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

// The gross pay without what absences, leave and a departure take from it or add: what his hours
// are paid.
double salaireDesHeures(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    double salaire = CALCCST_LitValeurCumul(bulletin.contexte, Cumul::Brut);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const QString memo = rubrique->RU_CodeMemo.text();
        const bool isApart = memo == memoAbsence || memo == memoConges ||
                             rubrique->RU_ExclueGarantieNetAPayer || estPayeeAuDepart(*rubrique);
        if (isApart && ligne && ligne.estActive())
            salaire -= sensDuCumul(*rubrique, Cumul::Brut) * ligne.valeur(Element::MontantSalarial);
    }
    return salaire;
}

// A whole month's pay for fewer than its hours at the minimum wage.
void remarkMinimumWage(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto value = [&](const char* code) { return valueOf(contexte, code).value_or(0); };
    // Hardly anybody: what may explain it is only worked out for them.
    const double smic = value("SMIC");
    const double hours = CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode);
    if (smic <= 0 || (CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire) >= smic &&
                      CALCCST_LitValeurCumul(contexte, Cumul::Brut) >= smic * hours))
        return;
    const double salaire = salaireDesHeures(bulletin);
    // The overtime that his contract has counts with its premium (L3121-36).
    const double premium = value("H_CONTRAT") > value("H_LEGALES")
                               ? std::max(0.0, value("HSC_TOTAL") - value("H_CONTRAT"))
                               : 0;
    const double hour = hours > 0 ? ArrondiDecimales(2, salaire / (hours + premium)) : smic;
    if (natureDeclaree(bulletin) == apprentissage) {
        constexpr double rounding = 0.01;
        const double part = partDeLApprenti(bulletin);
        if (hour < smic * part - rounding && value("PART_OUVRE") >= 1)
            bulletin.say(
                u"CALAPP", formatAmount(salaire),
                formatAmount(value("SMIC_MENS") * part * (hours + premium) / value("H_LEGALES")),
                formatAmount(part * 100));
        return;
    }
    if (hour >= smic || bulletin.fiche().FP_Salaire_.Type == TypeSalaire::Journalier ||
        value("PART_OUVRE") < 1 || !hasMinimumWage(bulletin))
        return;
    bulletin.say(premium > 0 ? u"CAL110" : u"CAL104", formatAmount(salaire), formatAmount(hours),
                 formatAmount(hour), formatAmount(smic));
}

// A raise with a digit too many. Hardly anybody is paid as much: only for them is it worth reading
// what earlier payslips paid.
void remarkHugeSalary(const BulletinCalcule& bulletin)
{
    constexpr double timesTheMinimum = 10;
    ContexteEvaluation& contexte = bulletin.contexte;
    const double hour = CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    const double smic = valueOf(contexte, "SMIC").value_or(0);
    if (smic <= 0 || hour < timesTheMinimum * smic)
        return;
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

// The net would be paid on top of it.
void remarkPendingAdvance(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (hasOpenAcompte(*contexte.cumuls))
        bulletin.remarques << programText(u"CAL47");
    std::map<int, DayNumber> sortis =
        acomptesSortis(contexte.fichiers, bulletin.fiche().SA_No_Salarie);
    bool impaye = false;
    for (const F_CUM2SAL* acompte : contexte.cumuls->lignes<F_CUM2SAL>()) {
        const int numero = acompte->VC_Numero - NumeroCumul::PremierAcompte + 1;
        if (isOpened(acompte->VC_Cumul_.EtatAcompte))
            sortis.erase(numero);
        else if (attendSonVersement(acompte->VC_Cumul_))
            impaye |= !sortis.contains(numero);
    }
    if (!sortis.empty())
        bulletin.say(u"CAL48", FormateDate(std::ranges::max(std::views::values(sortis))));
    if (impaye)
        bulletin.remarques << programText(u"CAL49");
}

} // namespace

QStringList remarquesDuBulletin(FileOwner& fichiers, Periode periode, bool signalerNegatifs,
                                bool enSaisie)
{
    ContexteEvaluation contexte(fichiers);
    contexte.dateDePaie = contexte.fiche->FP_Salaire_.DateDePaie;
    contexte.debutPeriode = periode.debut;
    contexte.finPeriode = periode.fin;
    QStringList remarques;
    const BulletinCalcule bulletin{contexte, periode, remarques};
    if (signalerNegatifs) {
        remarkNegativePay(bulletin);
        remarkOwedNet(bulletin);
    }
    if (!enSaisie)
        remarkMissingIndemnity(bulletin);
    for (const auto remark : {remarkEmptyPayslip,
                              remarkUnplannedStay,
                              remarkDaysToSettle,
                              remarkLeaveAfterDeparture,
                              remarkEndedContract,
                              remarkAbsenceNotWithheld,
                              remarkBenefitsWithoutSalary,
                              remarkSalaryNotKept,
                              remarkLeaveOfAbsence,
                              remarkWholeBonuses,
                              remarkInstalment,
                              remarkDeparture,
                              remarkDepartureSums,
                              remarkNotice,
                              remarkPeriod,
                              remarkFormerRates,
                              remarkLostAdvance,
                              remarkPendingAdvance,
                              remarkApprenticeship,
                              remarkDailyWage,
                              remarkMinimumWage,
                              remarkHugeSalary,
                              remarkUntypedHours,
                              remarkTypedVariables,
                              remarkForgottenOvertime,
                              remarkUnrecordedEvents,
                              remarkPastElsewhere,
                              remarkSplitLeave})
        remark(bulletin);
    return remarques;
}

} // namespace ravo
