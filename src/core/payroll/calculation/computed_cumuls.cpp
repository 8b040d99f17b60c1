// The cumuls that are not fed by items but evaluated, in a fixed order, around them.
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/payroll/calculation/calculation_context.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/days_to_settle.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/values_by_contract.h"
#include "core/payroll/events/worked_part.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

// When a free cumul is evaluated.
enum class Moment { Debut, AvantRubriques, ApresRubriques };

// FP_Salaire_.Type.
constexpr int HourlyPay = 1;
constexpr int LastTypeWithSalary = 3;

constexpr int LastJournalledCumul = 48;

// These two have a place in the order but no meaning of their own: a plan may give them one.
constexpr int SpareAfterHours = 120;
constexpr int SpareAfterSalary = 58;

struct Range {
    int first;
    int last;
    bool holds(int numero) const { return numero >= first && numero <= last; }
};
constexpr Range ExtraHours{90, 99};
constexpr Range Absences{100, 109};
constexpr Range OtherAbsences{110, 111};
constexpr Range CountersTaken{232, 243};
constexpr Range CountersEarned{244, 255};

double valueOf(const ContexteCalcul& contexte, int numero)
{
    return CALCCST_LitValeurCumul(contexte, numero);
}

void writeAndJournal(ContexteCalcul& contexte, int numero, double value)
{
    CALCCST_EcritValeurCumul(contexte, numero, value);
    CALCCST_EcritCumul(contexte, numero);
}

void CALCUL_CalculeCumul(ContexteCalcul& contexte, int numero)
{
    // Every reader takes a missing cumul for 0, so an empty one is not worth a record.
    if (!CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero))
        return;
    F_CUMSAL* cumul = cumulAModifier(contexte, numero);
    const F_CST* constante = contexte.donnees->constanteDuCumul(numero);
    if (constante && contexte.journal.active())
        contexte.journal.CALCCST_EcritLigne(0, constante->CT_Intitule);
    if (!cumul || (constante && contexte.typeDans(lowByte(constante->CT_CodeOperateur))))
        return;

    const double value =
        CALCCST_CalculUneConstante(contexte, cumul->VB_.ElementCum) + cumul->VB_.ValeurEvt;
    const bool isPaid = numero == Cumul::NetBanque1 || numero == Cumul::NetBanque2;
    cumul->VB_.ValeurCum_.Intermediaire =
        isPaid ? ArrondiDecimales(contexte.decimales.montant, value) : value;
}

void evaluate(ContexteCalcul& contexte, std::initializer_list<int> numeros)
{
    for (const int numero : numeros)
        CALCUL_CalculeCumul(contexte, numero);
}

void evaluateRange(ContexteCalcul& contexte, Range range)
{
    for (int numero = range.first; numero <= range.last; ++numero)
        CALCUL_CalculeCumul(contexte, numero);
}

// The free counters are evaluated only in a company that has defined one of them.
void evaluateIfDefined(ContexteCalcul& contexte, Range range)
{
    const auto& cumuls = contexte.donnees->constantesDesCumuls();
    const auto first = cumuls.lower_bound(range.first);
    if (first != cumuls.end() && range.holds(first->first))
        evaluateRange(contexte, range);
}

Moment momentOf(const F_CST& constante)
{
    if (constante.CT_Operande2 & OptionCumul::ApresRubriques)
        return Moment::ApresRubriques;
    return constante.CT_Operande2 & OptionCumul::AvantRubriques ? Moment::AvantRubriques
                                                                : Moment::Debut;
}

// Earlier months may have been brought from another program, which gives a record its totals alone.
void createOnceItCounts(ContexteCalcul& contexte, const F_CST& constante)
{
    const int numero = constante.CT_Operande1;
    const F_CUMSAL* sien = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    if (!constante.CT_Constante1.isEntered() || (sien && sien->VB_.ElementCum.isEntered()) ||
        (!sien && CALCCST_CalculUneConstante(contexte, constante.CT_Constante1) == 0))
        return;
    if (F_CUMSAL* cumul = cumulAModifier(contexte, numero))
        cumul->VB_.ElementCum = constante.CT_Constante1;
}

void CALCUL_CalculeCumulsDeClasse(ContexteCalcul& contexte, Moment moment)
{
    const auto& cumuls = contexte.donnees->constantesDesCumuls();
    for (const auto& [numero, constante] : cumuls) {
        if (!estLibre(numero) || momentOf(constante) != moment)
            continue;
        if (isWorkedOutLast(constante))
            createOnceItCounts(contexte, constante);
        CALCUL_CalculeCumul(contexte, numero);
    }
}

double sumOfRange(const ContexteCalcul& contexte, Range range, const EnsembleCumuls& except = {})
{
    double sum = 0;
    for (int numero = range.first; numero <= range.last; ++numero) {
        if (!BSEL_D_CumulDansEnsemble(except, numero))
            sum += valueOf(contexte, numero);
    }
    return sum;
}

// A cumul of both sets is added only.
double signedSum(const ContexteCalcul& contexte, const EnsembleCumuls& plus,
                 const EnsembleCumuls& moins = {})
{
    double sum = 0;
    for (const F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
        const int numero = cumul->VB_Numero;
        if (numero >= Cumul::PremierBis && !contexte.donnees->constanteDuCumul(numero))
            continue;
        if (BSEL_D_CumulDansEnsemble(plus, numero))
            sum += cumul->VB_.ValeurCum_.Intermediaire;
        else if (BSEL_D_CumulDansEnsemble(moins, numero))
            sum -= cumul->VB_.ValeurCum_.Intermediaire;
    }
    return sum;
}

double CALCUL_SommeCumulsEnsemble(const ContexteCalcul& contexte,
                                  const std::array<TDefinitionHeures, 3>& d)
{
    const double sum = signedSum(contexte, {d[0].Plus, d[1].Plus, d[2].Plus},
                                 {d[0].Moins, d[1].Moins, d[2].Moins});
    return ArrondiDecimales(contexte.decimales.montant, sum) == 0 ? 0 : sum;
}

// Hours that were worked or paid.
double hoursWithoutAbsences(ContexteCalcul& contexte, std::array<TDefinitionHeures, 3> definition)
{
    const bool typed = heuresTapees(contexte);
    if (typed) {
        for (int numero = Absences.first; numero <= OtherAbsences.last; ++numero)
            definition[BSEL_D_ClasseCumul(numero)].Moins.set(BSEL_D_IndiceCumul(numero), false);
    }
    // They leave his paid leave out too.
    constexpr double workableDaysInAMonth = 26;
    const double leave = typed ? valueOf(contexte, Cumul::CongesPris) : 0;
    const double ofLeave = leave == 0 ? 0
                                      : leave * valueOf(contexte, Cumul::HoraireContrat) *
                                            partDeSonHoraire(contexte) / workableDaysInAMonth;
    const F_CUMSAL* late = typed ? cumulNomme(contexte, "H_PASSEES") : nullptr;
    const double paidBefore = late && late->VB_.ValeurEvt != 0
                                  ? valueOrZero(contexte, "ABS_H_PAYE")
                                  : valueOrZero(contexte, "ABS_H_REPR");
    const double hours = CALCUL_SommeCumulsEnsemble(contexte, definition) + ofLeave - paidBefore;
    // A month may have more or fewer hours than the average that its contract pays: who was away
    // for all of it has worked none. On a payslip without hours, an absence takes back those of
    // another one.
    const double period = valueOf(contexte, Cumul::HeuresPeriode);
    const double absence = valueOf(contexte, Cumul::HeuresAbsence);
    if (!typed && hours > 0 && period == valueOf(contexte, Cumul::HoraireContrat) &&
        prennentToutLeMois(contexte, joursDuBulletin(contexte).debut, absence, period))
        return std::max(0.0, ArrondiDecimales(2, hours + absence - period)); // his overtime
    return hours < 0 && period > 0 ? 0 : hours;
}

void computeHours(ContexteCalcul& contexte)
{
    const F_PAI& pai = parametresPaie();
    evaluateRange(contexte, {Absences.first, OtherAbsences.last});
    evaluateRange(contexte, ExtraHours);
    evaluate(contexte, {SpareAfterHours, Cumul::HoraireDeReference});
    writeAndJournal(contexte, Cumul::AbsencesSaisies, sumOfRange(contexte, Absences));
    writeAndJournal(contexte, Cumul::AutresAbsences, sumOfRange(contexte, OtherAbsences));
    writeAndJournal(contexte, Cumul::HeuresSupplementaires,
                    signedSum(contexte, pai.PP_DefHeuresSup.Ensembles));

    evaluate(contexte,
             {Cumul::HeuresPeriode, Cumul::CongesPris, Cumul::FormationPrise, Cumul::ReposPris});
    evaluateIfDefined(contexte, CountersTaken);
    const double complementary = sumOfRange(contexte, ExtraHours, pai.PP_DefHeuresSup.Ensembles);
    if (prendSesPointages(contexte))
        CALCCST_EcritValeurCumul(contexte, Cumul::HeuresPeriode,
                                 heuresPointeesAPayer(contexte) - complementary -
                                     valueOf(contexte, Cumul::HeuresSupplementaires));
    writeAndJournal(contexte, Cumul::HeuresNormales,
                    valueOf(contexte, Cumul::HeuresPeriode) + complementary);
    writeAndJournal(contexte, Cumul::HeuresAbsence,
                    CALCUL_SommeCumulsEnsemble(contexte, pai.PP_DefAbsence_));
    writeAndJournal(contexte, Cumul::HeuresTravaillees,
                    hoursWithoutAbsences(contexte, pai.PP_DefTotalHTrav_));
    writeAndJournal(contexte, Cumul::HeuresRemunerees,
                    hoursWithoutAbsences(contexte, pai.PP_DefHeuresRemunerees_));
}

// What a plan may say of its own; nothing in one that has no such constant.
std::optional<double> ofPlan(ContexteCalcul& contexte, const QString& code)
{
    if (!contexte.donnees->BSEL_D_LitConstante(code))
        return std::nullopt;
    return CALCCST_CalculUneConstante(contexte, Operand::ofCode(code));
}

// Days of leave are typed in hundredths, and a part of a month may earn 1.6667 of them: 1.67 stands
// for these. So it does for the days that a departure learnt late takes back.
void completeTypedLeave(ContexteCalcul& contexte)
{
    constexpr double halfAHundredth = 0.005 + 1e-9;
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::CongesAcquis);
    const F_CST* constante = contexte.donnees->constanteDuCumul(Cumul::CongesAcquis);
    if (!cumul || !constante || !cumul->VB_.ElementCum.isTyped())
        return;
    const F_RENSSAL& fiche = *contexte.fiche;
    const double saisis = cumul->VB_.ElementCum.value();
    double exacts = CALCCST_CalculUneConstante(
        contexte, defautDuCumul(*contexte.donnees, *constante, fiche.FP_Salaire_.BulletinModele));
    if (std::abs(saisis - exacts) > halfAHundredth) {
        const JoursARegler jours = joursARegler(contexte, contexte.debutPeriode);
        const F_CST* absences = contexte.donnees->BSEL_D_LitConstante("MOIS_SS_CP");
        const double perdus = absences ? cumuleApresLeDepart(contexte, absences->CT_Operande1) : 0;
        exacts += ofPlan(contexte, "CONGE1").value_or(0) * (perdus - moisDe(jours.enTrop));
    }
    if (std::abs(saisis - exacts) <= halfAHundredth)
        CALCCST_EcritValeurCumul(contexte, Cumul::CongesAcquis, exacts + cumul->VB_.ValeurEvt);
}

double heuresAuDelaPayees(const ContexteCalcul& contexte)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::AuDelaDuPlanning);
    if (!rubrique)
        return 0;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    return ligne.estActive() ? ligne.valeur(Element::Nombre).get() : 0;
}

// What only the items tell of the cumuls that were worked out before them: hours beyond the
// planning, overtime that was typed on a line of its own, and the ceiling that the contributions
// had once kept pay gave days back.
void completeFromItems(ContexteCalcul& contexte)
{
    if (const double hours = heuresAuDelaPayees(contexte); hours != 0) {
        for (const int numero :
             {Cumul::HeuresNormales, Cumul::HeuresTravaillees, Cumul::HeuresRemunerees})
            CALCCST_EcritValeurCumul(contexte, numero, valueOf(contexte, numero) + hours);
    }
    const double overtime = valueOf(contexte, Cumul::HeuresSupplementaires);
    const double more = ofPlan(contexte, "HS_EN_PLUS").value_or(overtime) - overtime;
    if (more > 0) {
        for (const int numero :
             {Cumul::HeuresSupplementaires, Cumul::HeuresTravaillees, Cumul::HeuresRemunerees})
            CALCCST_EcritValeurCumul(contexte, numero, valueOf(contexte, numero) + more);
    }
    // The days of rest that he gives up for money aren't due any more, where they are counted.
    const double rest = soldeDuRepos(contexte);
    const double sold = rest > 0 ? std::min(rest, ofPlan(contexte, "RC_RACHETE").value_or(0)) : 0;
    if (sold > 0)
        CALCCST_EcritValeurCumul(contexte, Cumul::ReposPris,
                                 valueOf(contexte, Cumul::ReposPris) + sold);
    if (const std::optional<double> ceiling = ofPlan(contexte, "PLAF_COTIS"))
        CALCCST_EcritValeurCumul(contexte, Cumul::PlafondSalarie, *ceiling);
}

// For the days that this payslip pays. Their monthly pay was typed in the employee's record.
double paidByOtherEmployers(ContexteCalcul& contexte)
{
    const Periode jours = joursDuBulletin(contexte);
    const int joursDuMois =
        daysBetween(DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)) + 1;
    const auto employeurs = contexte.donnees->file<F_MUL>();
    PoseCleSalarieOrdre(*employeurs, contexte.salarie->SA_Matricule, 0);
    double sum = 0;
    for (const F_MUL& employeur : recordsOf(employeurs, 1, &F_MUL::SA_Matricule)) {
        const DayNumber fin = employeur.MU_FinPeriodeEmploi;
        const Periode chezLui{std::max(jours.debut, employeur.MU_DebutPeriodeEmploi.get()),
                              fin == 0 ? jours.fin : std::min(jours.fin, fin)};
        if (chezLui.debut <= chezLui.fin)
            sum += employeur.MU_MontantBrut * (daysBetween(chezLui.debut, chezLui.fin) + 1) /
                   joursDuMois;
    }
    return sum;
}

void computeSalary(ContexteCalcul& contexte)
{
    CALCCST_EcritValeurCumul(contexte, Cumul::SalaireHoraire, 0);
    CALCCST_EcritValeurCumul(contexte, Cumul::SalairePeriode, 0);
    const int type = contexte.fiche->FP_Salaire_.Type;
    const double hours = valueOf(contexte, Cumul::HeuresPeriode);
    if (type == HourlyPay) {
        CALCUL_CalculeCumul(contexte, Cumul::SalaireHoraire);
        ponderePaieDuContrat(contexte, {Cumul::SalaireHoraire});
        writeAndJournal(contexte, Cumul::SalairePeriode,
                        hours * valueOf(contexte, Cumul::SalaireHoraire) +
                            (prendSesPointages(contexte) ? ecartDesHeuresTardives(contexte) : 0));
        return;
    }
    if (type > LastTypeWithSalary)
        return;

    const double salary = valueOf(contexte, Cumul::SalaireMensuel);
    const double contractHours = valueOf(contexte, Cumul::HoraireContrat);
    if (contractHours == 0) {
        contexte.report(LibelleCodeC(LibelleCalcul::HoraireNul));
        return;
    }
    // How many hours without a premium the salary pays, when some of them have one.
    const double plain = ofPlan(contexte, "HSC_TOTAL").value_or(0);
    writeAndJournal(contexte, Cumul::SalaireHoraire, salary / (plain > 0 ? plain : contractHours));
    writeAndJournal(contexte, Cumul::SalairePeriode, hours * salary / contractHours);
}

} // namespace

bool isWorkedOutLast(const F_CST& constante)
{
    const int options = constante.CT_Operande2;
    return options & OptionCumul::ApresRubriques && !(options & OptionCumul::RemisALaCloture);
}

// That of a full-timer is shared, and a part-timer's own one stays the limit.
void partagePlafond(ContexteCalcul& contexte)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::PlafondSalarie);
    const double brut = valueOf(contexte, Cumul::Brut);
    const bool typed = cumul && !cumul->VB_.ElementCum.isCode();
    const double ailleurs = !cumul || typed || brut <= 0 ? 0 : paidByOtherEmployers(contexte);
    if (ailleurs <= 0)
        return;
    const double before = valueOf(contexte, Cumul::PlafondSalarie);
    const double own = ofPlan(contexte, "PLAF_COTIS").value_or(before);
    const double month = ofPlan(contexte, "PLAF_MOIS").value_or(0);
    const double whole =
        month > 0 ? own * ofPlan(contexte, "PLAFOND").value_or(month) / month : own;
    const double shared =
        ArrondiDecimales(contexte.decimales.montant, whole * brut / (brut + ailleurs));
    if (shared < own)
        CALCCST_EcritValeurCumul(contexte, Cumul::PlafondSalarie, before - own + shared);
}

void CALCUL_CalculeCumulsPredefinis(ContexteCalcul& contexte)
{
    contexte.journal.CALCCST_FixeTypeJournal(TypeJournal::Cumuls);
    contexte.journal.writeHeading(LibelleCalcul::CumulsPredefinis);
    CALCUL_CalculeCumulsDeClasse(contexte, Moment::Debut);
    evaluate(contexte, {Cumul::SalaireMensuel, Cumul::HoraireContrat, Cumul::HoraireHebdomadaire,
                        Cumul::PeriodesPayees});
    ponderePaieDuContrat(
        contexte, {Cumul::SalaireMensuel, Cumul::HoraireContrat, Cumul::HoraireHebdomadaire});
    suisLesContrats(contexte);
    computeHours(contexte);
    evaluate(contexte, {Cumul::CongesAcquis});
    completeTypedLeave(contexte);
    evaluate(contexte, {Cumul::FormationAcquise, Cumul::ReposAcquis, Cumul::CongesSupplementaires});
    if (contexte.fiche->FP_CodeCaisseDeCongesPayes != 0) { // it counts his days, and rounds them
        CALCCST_EcritValeurCumul(contexte, Cumul::CongesAcquis, 0);
        CALCCST_EcritValeurCumul(contexte, Cumul::CongesSupplementaires, 0);
    }
    evaluateIfDefined(contexte, CountersEarned);
    computeSalary(contexte);
    evaluate(contexte, {Cumul::JoursOuvres, Cumul::PlafondSalarie, SpareAfterSalary});
    CALCUL_CalculeCumulsDeClasse(contexte, Moment::AvantRubriques);
}

void CALCUL_TermineCalcul(ContexteCalcul& contexte)
{
    CALCCST_EcritValeurCumul(contexte, Cumul::CoutTotal,
                             valueOf(contexte, Cumul::CoutRemuneration) +
                                 valueOf(contexte, Cumul::CoutCharges));
    contexte.journal.CALCCST_FixeTypeJournal(TypeJournal::FinDeCalcul);
    completeFromItems(contexte);
    CALCUL_CalculeCumulsDeClasse(contexte, Moment::ApresRubriques);
    evaluate(contexte, {Cumul::NetBanque1, Cumul::NetBanque2});

    contexte.journal.writeHeading(LibelleCalcul::CumulsDeFin);
    for (int numero = 1; numero <= LastJournalledCumul; ++numero)
        CALCCST_EcritCumul(contexte, numero);
}

} // namespace ravo
