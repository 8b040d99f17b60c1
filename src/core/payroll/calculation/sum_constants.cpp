// The constants that add up cumuls, items or events over a period.
#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/sql/sql_verbs.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/calculation/typed_contributions.h"
#include "core/payroll/constants/constant_kinds.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/platform/switches.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <QDate>

namespace ravo {

namespace {

// The stored requests that give these sums in one step on a server.
enum Requete { RequeteCumul = 980, RequeteRubrique = 981, RequetePlanning = 982 };

PeriodeConstante periodKind(const F_CST& constante)
{
    return lowByte<PeriodeConstante>(constante.CT_CodeOperateur);
}

Periode payMonth()
{
    return SocieteCourante->DonnePAI().DonneMoisDePaie();
}

// Empty for the kinds that read the open payslip only.
Periode periodOf(ContexteEvaluation& contexte, const F_CST& constante, int modeCloture)
{
    switch (const PeriodeConstante kind = periodKind(constante)) {
    case PeriodeConstante::Mois:
    case PeriodeConstante::Trimestre:
    case PeriodeConstante::Annee: {
        const auto letter = [&](int index) {
            return std::max(constante.CT_Constante2.data[index] - 'A', 0);
        };
        const int moisConges = contexte.donnees->moisClotureConges(*contexte.fiche);
        return bornesDePeriode({int(kind), letter(0), letter(1)},
                               premierMoisSelonCloture(modeCloture, moisConges));
    }
    case PeriodeConstante::DeDateADate:
        return {dateDeLElement(contexte, constante.CT_Constante3),
                dateDeLElement(contexte, constante.CT_Constante4)};
    case PeriodeConstante::Evenements:
        return contexte.evenements.periode;
    case PeriodeConstante::Ouverte:
        return {DateSansFin, DateSansFin};
    default:
        return {};
    }
}

// That of a sum over payslips. The closing of a month dates them at its end: one that pays
// afterwards the days that they left out ends before them, and counts them too.
Periode paidPeriod(ContexteEvaluation& contexte, const F_CST& constante, int modeCloture)
{
    Periode periode = periodOf(contexte, constante, modeCloture);
    if (periode.fin == contexte.finPeriode)
        periode.fin = std::max(periode.fin, contexte.finDuMois);
    return periode;
}

bool readsHistory(const F_CST& constante)
{
    return periodKind(constante) > PeriodeConstante::Intermediaire &&
           periodKind(constante) <= PeriodeConstante::Ouverte;
}

// That payslip may pay days of an earlier month.
bool readsOpenPayslip(const ContexteEvaluation& contexte, const F_CST& constante, Periode periode)
{
    if (periodKind(constante) != PeriodeConstante::DeDateADate)
        return periodKind(constante) <= PeriodeConstante::Intermediaire;
    const DayNumber month = payMonth().debut, end = contexte.finPeriode;
    return periode.fin >= (end != 0 ? std::min(month, end) : month);
}

double masked(const ContexteEvaluation& contexte, const F_CST& constante, int mask, double current,
              const TotauxElement& totals)
{
    if (periodKind(constante) == PeriodeConstante::Intermediaire)
        mask = MontantIntermediaire;
    if (mask >= 2 * MontantAnnee)
        return 0;
    const bool counts = contexte.CALCCST_CalculEnCours || isCalculated(*contexte.salarie);
    return (mask & MontantIntermediaire && counts ? current : 0) +
           (mask & MontantMois ? totals.mois : 0) +
           (mask & MontantTrimestre ? totals.trimestre : 0) +
           (mask & MontantAnnee ? totals.annee : 0);
}

double signedBy(int operation, double value)
{
    return operation == LigneAjoutee ? value : operation == LigneSoustraite ? -value : 0;
}

// A payslip that lacks a sum must not be stored.
std::optional<double> sumOnServer(ContexteEvaluation& contexte, int requete,
                                  const SqlArguments& arguments)
{
    const SqlRequest request = GSOC_ChargeRequeteStockee(nullptr, requete, arguments);
    if (!request.isEmpty()) {
        const double value = SPREPARERDOUBLE(contexte.donnees->file<F_CST>(), request);
        if (StatutFichier() != Status::Failed)
            return value;
    }
    contexte.ecritureRefusee = true;
    const QString reason = programText(request.isEmpty() ? u"CAL20" : u"CAL02").arg(requete);
    contexte.report(reason);
    // Nor must a letter or a report print 0 for it.
    if (request.isEmpty() && !contexte.calculDeBulletin && !ReadGuard::hasTold()) {
        ReadGuard::noteFailure();
        if (ReadGuard::hasTold())
            reportRefusal(reason);
    }
    return std::nullopt;
}

// What a sum depends on. A payslip asks for many, and each number is one character: to write them
// out would cost more than most of the sums.
QString cleDeSomme(std::initializer_list<int> numbers)
{
    QString key(qsizetype(numbers.size()), Qt::Uninitialized);
    std::ranges::transform(numbers, key.begin(),
                           [](int number) { return QChar(char16_t(number)); });
    return key;
}

// A sum over stored records: on the engine by `walk`, on a server by the stored request, which is
// given the arguments.
template <typename Arguments, typename Walk>
double storedSum(ContexteEvaluation& contexte, int requete, const QString& key,
                 const Arguments& arguments, const Walk& walk)
{
    const auto compute = [&]() -> std::optional<double> {
        return GSOC_ModeSQL() ? sumOnServer(contexte, requete, arguments()) : walk();
    };
    if (!contexte.garderResultats() || ParametrePresent(u"/ALLPROCSTOCK"))
        return compute().value_or(0);
    return contexte.donnees->cache.value(key, compute);
}

// On index 1 of a history file, whose keys end with a day and a type of payslip.
template <typename R, typename... Start>
SqlFragment keysOfPeriod(Periode periode, auto prepareKey, Start... start)
{
    R first, last;
    prepareKey(first, start..., periode.debut, 0);
    prepareKey(last, start..., periode.fin, std::numeric_limits<Byte>::max());
    return keyRange(1, first, last);
}

// Who has come back may be paid the end of his former contract afterwards. What is summed since the
// start of this one leaves it out, and needs the day on which he was hired again; 0 for other sums.
DayNumber sejourCompte(const ContexteEvaluation& contexte, const F_CST& constante, Periode periode)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    return periodKind(constante) == PeriodeConstante::DeDateADate && periode.debut != 0 &&
                   periode.debut == debutDuContrat(fiche)
               ? fiche.FP_Societe_.DateDEmbauche.get()
               : DayNumber(0);
}

SqlFragment payslipKeys(int salarie, Periode periode, DayNumber sejour)
{
    SqlFragment keys = keysOfPeriod<F_HAFF>(periode, PrepareCleHistoAffectation, salarie);
    if (sejour == 0)
        return keys;
    // As estDUnAncienSejour.
    keys.text += QString(" AND (HA_Embauche IS NULL OR HA_Embauche >= ?"
                         " OR HA_FinPaiement >= ? AND HA_FlagsBulletin & %1 = 0)")
                     .arg(bulletinSansJours);
    keys.values += {toQDate(sejour), toQDate(sejour)};
    return keys;
}

DemandeCumul historyOnly(const ContexteEvaluation& contexte, Periode periode, DayNumber sejour)
{
    return {.periode = periode,
            .filtre =
                sejour == 0
                    ? FiltreAffectation()
                    : [=](const F_SAL&,
                          const F_HAFF& bulletin) { return !estDUnAncienSejour(bulletin, sejour); },
            .sansBulletinEnCours = true,
            .bulletin = contexte.bulletin,
            .cumuls = contexte.cumuls};
}

double cumulOverPeriod(ContexteEvaluation& contexte, const F_CST& constante, Periode periode,
                       int numero, int mask)
{
    const auto* ofEvents = contexte.evenements.cumuls;
    if (periodKind(constante) == PeriodeConstante::Evenements && ofEvents)
        return ofEvents->contains(numero) ? ofEvents->at(numero) : 0;
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    if (!cumul)
        return 0;

    double value = 0;
    if (readsOpenPayslip(contexte, constante, periode)) {
        const TValeursPeriodes& v = cumul->VB_.ValeurCum_;
        value = masked(contexte, constante, mask, v.Intermediaire, {v.Mois, v.Trimestre, v.Annee});
    }
    if (!readsHistory(constante))
        return value;
    const int salarie = contexte.salarie->SA_No_Salarie;
    const DayNumber sejour = sejourCompte(contexte, constante, periode);
    const QString key = cleDeSomme({RequeteCumul, salarie, numero, periode.debut, periode.fin});
    const auto arguments = [&]() -> SqlArguments {
        return {salarie,
                numero,
                toQDate(periode.debut),
                toQDate(periode.fin),
                payslipKeys(salarie, periode, sejour),
                keysOfPeriod<F_HCUM>(periode, PrepareCleHistoConstante, salarie, numero)};
    };
    return value + storedSum(contexte, RequeteCumul, key, arguments, [&] {
               return UTILGA_CumulCumulPeriode(contexte.donnees->owner(), *contexte.salarie, numero,
                                               historyOnly(contexte, periode, sejour));
           });
}

double openElement(ContexteEvaluation& contexte, const F_CST& constante, const F_RUB& rubrique,
                   const F_CST_RUBRIQUE& somme)
{
    const LigneBulletin ligne(*contexte.bulletin, rubrique);
    const auto element = Element(somme.CRB_Element);
    const int mask = somme.CRB_MontantsACumuler;
    if (!ligne.has(element))
        return 0;
    if (std::optional<TotauxElement> totals = ligne.totaux(element)) {
        if (ligne.cotisation() && contexte.calculDeBulletin)
            totals->annee -= ecartTape(contexte, *ligne.cotisation(), rubrique, element);
        return masked(contexte, constante, mask, ligne.valeur(element), *totals);
    }
    const bool wanted =
        periodKind(constante) != PeriodeConstante::DeDateADate || mask & MontantIntermediaire;
    return wanted ? ligne.valeur(element).get() : 0;
}

double itemOverPeriod(ContexteEvaluation& contexte, const F_CST& constante, const F_RUB& rubrique,
                      const F_CST_RUBRIQUE& somme)
{
    const Periode periode = paidPeriod(contexte, constante, rubrique.RU_Cloture);
    const double value = readsOpenPayslip(contexte, constante, periode)
                             ? openElement(contexte, constante, rubrique, somme)
                             : 0;
    if (!readsHistory(constante) || somme.CRB_Element > int(Element::BaseCotisation))
        return value;
    const int salarie = contexte.salarie->SA_No_Salarie, code = rubrique.RU_Rubrique;
    const DayNumber sejour = sejourCompte(contexte, constante, periode);
    const QString key =
        cleDeSomme({RequeteRubrique, salarie, code, somme.CRB_Element, periode.debut, periode.fin});
    const auto arguments = [&]() -> SqlArguments {
        const bool cotisation = rubrique.RU_type == RubriqueCotisation;
        return {salarie,
                code,
                int(somme.CRB_Element),
                toQDate(periode.debut),
                toQDate(periode.fin),
                payslipKeys(salarie, periode, sejour),
                cotisation ? keysOfPeriod<F_HCOT>(periode, PrepareCleHistoCotisation, salarie, code)
                           : keysOfPeriod<F_HBNS>(periode, PrepareCleHistoRubrique, salarie, code),
                int(cotisation)};
    };
    return value + storedSum(contexte, RequeteRubrique, key, arguments, [&] {
               return UTILGA_CumulRubriquePeriode(contexte.donnees->owner(), *contexte.salarie,
                                                  rubrique, somme.CRB_Element,
                                                  historyOnly(contexte, periode, sejour));
           });
}

Periode eventPeriod(ContexteEvaluation& contexte, const F_CST& constante)
{
    const F_GHRSAL* evenement = contexte.evenements.evenement;
    switch (periodKind(constante)) {
    case PeriodeConstante::Intermediaire:
        return {addDays(contexte.fiche->FP_GHR_DateDerEnreg, 1), payMonth().fin};
    case PeriodeConstante::Evenements:
        return evenement ? Periode{evenement->EV_PeriodeDebut, evenement->EV_PeriodeFin}
                         : Periode();
    default:
        return periodOf(contexte, constante, 0);
    }
}

struct EventSum {
    ShortString<4> nature;
    Periode periode;
    bool byValidity;
    std::optional<Periode> provided; // days whose generated records are already counted

    int index() const { return byValidity ? IndexEvenement::Validite : IndexEvenement::Periode; }

    void setKey(F_GHRSAL& evenement, int salarie, DayNumber jour, DayNumber debut) const
    {
        if (byValidity)
            PrepareCleEvenementValidite(evenement, salarie, jour, debut);
        else
            PrepareCleEvenementPeriode(evenement, salarie, jour, debut);
    }
};

// Planned events have the same keys.
SqlFragment eventKeys(int salarie, const EventSum& wanted)
{
    F_GHRSAL first, last;
    wanted.setKey(first, salarie, wanted.periode.debut, 0);
    wanted.setKey(last, salarie, wanted.periode.fin, DernierJour);
    return keyRange(wanted.index(), first, last);
}

double sumOfStoredEvents(const File<F_GHRSAL>& evenements, int salarie, const EventSum& wanted)
{
    wanted.setKey(*evenements, salarie, wanted.periode.debut, 0);
    double sum = 0;
    for (const F_GHRSAL& evenement :
         recordsOf(evenements, wanted.index(), &F_GHRSAL::SA_No_Salarie)) {
        const DayNumber date =
            wanted.byValidity ? evenement.EV_DateValidite : evenement.EV_PeriodeFin;
        if (date > wanted.periode.fin)
            break;
        const bool provided =
            isGenerated(evenement) && wanted.provided && contient(*wanted.provided, date);
        if (evenement.NE_CodeNature == wanted.nature && isValued(evenement) && !provided)
            sum += evenement.EV_Valeur;
    }
    return sum;
}

} // namespace

double sommeDesCumuls(ContexteEvaluation& contexte, const F_CST& constante)
{
    const Periode periode = paidPeriod(contexte, constante, lowByte(constante.CT_Operande3));
    double sum = 0;
    for (const F_CST_CUMUL& somme : contexte.donnees->cumulsSommes(constante.CT_Code)) {
        if (somme.CC_Operation != LigneAjoutee && somme.CC_Operation != LigneSoustraite)
            continue;
        const F_CST* cumul = contexte.donnees->BSEL_D_LitConstante(somme.CC_CodeConstanteCumulIndi);
        if (cumul)
            sum += signedBy(somme.CC_Operation,
                            cumulOverPeriod(contexte, constante, periode, cumul->CT_Operande1,
                                            somme.CC_MontantsACumuler));
    }
    return sum;
}

double sommeDesRubriques(ContexteEvaluation& contexte, const F_CST& constante)
{
    double sum = 0;
    for (const F_CST_RUBRIQUE& somme : contexte.donnees->rubriquesSommees(constante.CT_Code)) {
        const F_RUB* rubrique = somme.CRB_CodeRubrique == 0
                                    ? contexte.rubrique
                                    : contexte.donnees->rubrique(somme.CRB_CodeRubrique);
        if (rubrique && somme.CRB_Operation != LigneIgnoree)
            sum += signedBy(somme.CRB_Operation,
                            itemOverPeriod(contexte, constante, *rubrique, somme));
    }
    return sum;
}

double sommeDesEvenements(ContexteEvaluation& contexte, const F_CST& constante)
{
    EventSum wanted{natureDeLaConstante(constante),
                    eventPeriod(contexte, constante),
                    periodKind(constante) == PeriodeConstante::Intermediaire,
                    {}};
    const int source = lowByte(constante.CT_Operande1);
    if (wanted.nature.isBlank() || source > SourceEvenements)
        return 0;

    const EtatEvenements& etat = contexte.evenements;
    std::optional<double> ofTheDay;
    if (etat.valeurDuJour && etat.jours.debut <= wanted.periode.fin &&
        etat.jours.fin >= wanted.periode.debut)
        ofTheDay = etat.valeurDuJour(constante, wanted.periode);
    if (ofTheDay)
        wanted.provided = etat.jours;

    const int salarie = contexte.salarie->SA_No_Salarie;
    const QString key =
        cleDeSomme({RequetePlanning + source, salarie, wanted.byValidity, wanted.periode.debut,
                    wanted.periode.fin, etat.jours.debut, etat.jours.fin, ofTheDay.has_value()}) +
        wanted.nature.text();
    const auto arguments = [&]() -> SqlArguments {
        return {salarie,
                wanted.nature,
                int(wanted.byValidity),
                toQDate(wanted.periode.debut),
                toQDate(wanted.periode.fin),
                toQDate(etat.jours.debut),
                toQDate(etat.jours.fin),
                int(ofTheDay.has_value()),
                SqlFragment{"Cle_Index" + QString::number(wanted.index()), {}},
                eventKeys(salarie, wanted)};
    };
    return ofTheDay.value_or(0) +
           storedSum(contexte, RequetePlanning + source, key, arguments, [&] {
               DonneesDePaie& donnees = *contexte.donnees;
               return sumOfStoredEvents(source == SourcePlanning
                                            ? donnees.file<F_EVTPOS>().as<F_GHRSAL>()
                                            : donnees.file<F_GHRSAL>(),
                                        salarie, wanted);
           });
}

} // namespace ravo
