#include "core/payroll/events/time_generation.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cctype>

namespace ravo {

namespace {

constexpr int HourDecimals = 2;
constexpr int MonthsLookedBack = 3;

// The planned day goes to the planning, the actual day to the events.
enum class Variant { Planned, Actual };

// The two totals of a day, as NE_TravailAAjouter and EtatEvenements number them.
constexpr std::array DayTotals{EtatEvenements::Travail, EtatEvenements::Pause};
using Contributions = std::array<double, DayTotals.size()>;

// A planning record has the layout of an event.
File<F_GHRSAL> fileOf(ContexteEvaluation& contexte, Variant variant)
{
    return variant == Variant::Actual ? contexte.donnees->file<F_GHRSAL>()
                                      : contexte.donnees->file<F_EVTPOS>().as<F_GHRSAL>();
}

// What was typed in the grid stays. Answers the hours that overtime was worked out from.
std::vector<F_GHRSAL> deleteGenerated(ContexteEvaluation& contexte, Periode periode)
{
    std::vector<F_GHRSAL> counted;
    for (const Variant variant : {Variant::Planned, Variant::Actual}) {
        const auto file = fileOf(contexte, variant);
        for (const F_GHRSAL& e :
             evenementsFinissant(file, contexte.salarie->SA_No_Salarie, periode)) {
            if (!isGenerated(e) || e.CT_Nombre.isEntered() || !contient(periode, e.EV_PeriodeDebut))
                continue;
            *file = e;
            if (variant == Variant::Actual ? !EVT_SupprimeEvenement(*contexte.donnees, e)
                                           : !written(SDETRUIRE(file)))
                contexte.reportEcritureRefusee(file);
            if (variant == Variant::Actual &&
                e.EV_FlagsControl.test(EtatEvenement::CompteEnHeuresSup))
                counted.push_back(e);
        }
    }
    return counted;
}

// When all of them come back as they were, their overtime still holds.
void keepCounted(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& counted)
{
    std::vector<F_GHRSAL> same;
    for (const F_GHRSAL& former : counted) {
        const std::vector<F_GHRSAL> day =
            evenementsDuJour(fileOf(contexte, Variant::Actual), former.SA_No_Salarie,
                             former.NE_CodeNature, former.EV_PeriodeDebut);
        const auto again = std::ranges::find_if(day, [&](const F_GHRSAL& e) {
            return isGenerated(e) && !isCancelled(e) && e.EV_Valeur == former.EV_Valeur;
        });
        if (again == day.end())
            return;
        same.push_back(*again);
    }
    for (F_GHRSAL& evenement : same) {
        evenement.EV_FlagsControl.set(EtatEvenement::CompteEnHeuresSup);
        reecritEvenement(contexte, evenement);
    }
}

DayNumber GHR_DebutGeneration(ContexteEvaluation& contexte, DayNumber debut)
{
    const auto firstOf = [&](Variant variant) -> std::optional<DayNumber> {
        const auto file = fileOf(contexte, variant);
        PrepareCleEvenementValidite(*file, contexte.salarie->SA_No_Salarie, debut, 0);
        if (!hasRecord(SCHERCHER(file, IndexEvenement::Validite)) ||
            file->SA_No_Salarie != contexte.salarie->SA_No_Salarie)
            return std::nullopt;
        return file->EV_DateValidite;
    };
    const std::optional<DayNumber> event = firstOf(Variant::Actual);
    const std::optional<DayNumber> planned = firstOf(Variant::Planned);
    if (planned && *planned <= event.value_or(debut))
        return *planned;
    const DayNumber month = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return event.value_or(std::max(debut, AjouteMois(month, -MonthsLookedBack)));
}

// The days of the request on which the employee is in the company and nothing is recorded yet.
Periode daysToGenerate(const F_RENSSAL& fiche, const DemandeGeneration& demande)
{
    const DayNumber unrecorded = addDays(fiche.FP_GHR_DateDerEnreg, 1);
    DayNumber debut = unrecorded;
    if (demande.depuisDernierEnregistrement)
        debut = std::max(demande.periode.debut, unrecorded);
    else if (fiche.FP_GHR_DateDerEnreg == 0 && demande.automatique)
        debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    if (demande.automatique && debut >= SocieteCourante->DonnePAI().DonneMoisDePaie().debut)
        debut = std::max(debut, premierJourAPlanifier(fiche));

    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return {std::max(debut, fiche.FP_Societe_.DateDEmbauche.get()),
            depart != 0 ? std::min(demande.periode.fin, depart) : demande.periode.fin};
}

// What was entered in those natures for events that start on that day.
double sumOfList(ContexteEvaluation& contexte, const std::vector<const F_GHR*>& natures,
                 DayNumber jour)
{
    double sum = 0;
    for (const F_GHR* nature : natures) {
        for (const F_GHRSAL& e :
             evenementsDuJour(fileOf(contexte, Variant::Actual), contexte.salarie->SA_No_Salarie,
                              nature->NE_Code, jour)) {
            if (isGenerated(e))
                break;
            sum += isCancelled(e) ? 0 : e.EV_Valeur.get();
        }
    }
    return sum;
}

// One variant of one day.
class DayGeneration {
public:
    DayGeneration(ContexteEvaluation& contexte, bool creates, Variant variant, DayNumber jour,
                  const HeuresPrevues& prevues)
        : contexte_(contexte), values_(contexte.evenements.valeurs), creates_(creates),
          variant_(variant), jour_(jour), prevues_(prevues), modele_(prevues.jourModele(jour))
    {
    }

    void run(const std::vector<const F_GHR*>& automatiques)
    {
        contexte_.evenements.valeurDuJour = [this](const F_CST& constante, Periode) {
            return GHR_ValeurNatureDuJour(constante);
        };
        GHR_GenereJour(EtatEvenements::Pause);
        GHR_GenereJour(EtatEvenements::Travail);
        for (const F_GHR* nature : automatiques)
            GHR_GenereNatureAuto(*nature);
        for (const auto total : DayTotals)
            addContribution(total);
        if (variant_ == Variant::Planned)
            values_[EtatEvenements::TravailPrevu] = values_[EtatEvenements::Travail];
        contexte_.evenements.valeurDuJour = nullptr;
    }

private:
    bool isActual() const { return variant_ == Variant::Actual; }

    static const ShortString<4>& natureOf(EtatEvenements::Valeur total)
    {
        const ParametresTemps& temps = parametresTemps();
        return total == EtatEvenements::Travail ? temps.NatureHTrav : temps.NaturePause;
    }

    std::optional<double> GHR_ValeurNatureDuJour(const F_CST& constante) const
    {
        const int source = lowByte(constante.CT_Operande1);
        // Until somebody plans it, a day has the hours of its weekly model.
        if (isActual() && source == SourcePlanning &&
            natureDeLaConstante(constante) == natureOf(EtatEvenements::Travail) &&
            (prevues_.selonLeContrat(jour_) ||
             evenementsDuJour(fileOf(contexte_, Variant::Planned), contexte_.salarie->SA_No_Salarie,
                              natureOf(EtatEvenements::Travail), jour_)
                 .empty()))
            return prevues_(jour_);
        if (source != (isActual() ? SourceEvenements : SourcePlanning))
            return std::nullopt;
        for (const auto total : DayTotals) {
            if (natureDeLaConstante(constante) == natureOf(total))
                return values_[total];
        }
        return std::nullopt;
    }

    std::vector<F_GHRSAL> recordsOf(const ShortString<4>& nature) const
    {
        return evenementsDuJour(fileOf(contexte_, variant_), contexte_.salarie->SA_No_Salarie,
                                nature, jour_);
    }

    std::optional<F_GHRSAL> generated(const ShortString<4>& nature) const
    {
        const std::vector<F_GHRSAL> all = recordsOf(nature);
        const auto record = std::ranges::find_if(
            all, [](const F_GHRSAL& e) { return isGenerated(e) && !isCancelled(e); });
        return record == all.end() ? std::nullopt : std::optional(*record);
    }

    // The stored record; when there is none, a new one, as the model has it.
    F_GHRSAL recordFor(const F_GHR& nature) const
    {
        if (const auto stored = generated(nature.NE_Code))
            return *stored;
        F_GHRSAL record = evenementDuJour(contexte_, nature, jour_);
        record.EV_FlagsControl.set(EtatEvenement::JourConfirme, creates_);
        if (!isWorkable_)
            return record;
        record.EV_HeureDebut = times_.DebutTrav;
        record.EV_HeureFin = times_.FinTrav;
        record.TA_Motif = nature.TA_MotifArret;
        record.EV_UniteCaisseCP = nature.NE_UniteCaisseCP;
        record.EV_Commentaire = commentaireParDefaut(nature);
        roundHoraires(contexte_, record, nature);
        return record;
    }

    double evaluate(const F_GHRSAL& record) const
    {
        if (!isWorkable_ && !record.CT_Nombre.isEntered())
            return 0;
        return heuresALaMinute(
            ArrondiDecimales(HourDecimals, valeurPour(contexte_, record, record.CT_Nombre)));
    }

    void store(const F_GHR& nature, F_GHRSAL record, double value, bool withTimes)
    {
        if (creates_ && record.NoEnreg != 0)
            return;
        record.EV_Valeur = value;
        record.EV_FlagsControl.set(EtatEvenement::Valorise);
        record.EV_FlagsControl.set(EtatEvenement::DeLaGrille);
        if (!withTimes)
            record.EV_HeureDebut = record.EV_HeureFin = 0;
        if (!isActual()) {
            storePlanning(record);
            return;
        }
        if (value == 0 || !nature.NE_BaseDeCalcul.test(OptionNature::ValeurConservee))
            return;
        if (creates_ ? !createEvenement(contexte_, record) : record.NoEnreg == 0)
            return;
        if (record.EV_DateCreation == 0)
            HorodateEvenement(record, contexte_.donnees->horodatage);
        valoriseA(contexte_, nature, record, value);
    }

    void storePlanning(const F_GHRSAL& record) const
    {
        const auto planning = fileOf(contexte_, Variant::Planned);
        *planning = record;
        saveEvent(contexte_, planning);
    }

    void GHR_GenereJour(EtatEvenements::Valeur total)
    {
        const F_GHR* nature = contexte_.donnees->nature(natureOf(total));
        if (!nature)
            return;
        const bool isWork = total == EtatEvenements::Travail;
        const F_GHRSAL record = recordFor(*nature);
        if (isWorkable_) {
            if (creates_)
                values_[EtatEvenements::AmplitudePrevue] = hours_.Amplitude;
            if (!isActual())
                values_[EtatEvenements::TravailPrevu] = hours_.HTrav;
            values_[EtatEvenements::Travail] = hours_.HTrav;
            if (!isWork)
                values_[EtatEvenements::Pause] = hours_.Pause;
        }
        if (isWork) {
            auto& journee = contexte_.evenements.journee;
            (isActual() ? journee.reels : journee.prevus) = {record.EV_HeureDebut,
                                                             record.EV_HeureFin};
        }
        values_[total] = evaluate(record);
        if (isWork)
            workedDay_ = record;
        store(*nature, record, values_[total], isWork || isActual());
    }

    void GHR_GenereNatureAuto(const F_GHR& nature)
    {
        using namespace OptionNature;
        const auto& options = nature.NE_BaseDeCalcul;
        if (!options.test(isActual() ? GenereeAuReel : GenereeAuPrevu))
            return;
        F_GHRSAL record = recordFor(nature);
        record.EV_HeureDebut = workedDay_.EV_HeureDebut;
        record.EV_HeureFin = workedDay_.EV_HeureFin;
        const bool awaitsEntry = isActual() && record.NoEnreg == 0 &&
                                 (options.test(AbsenceReelle) || options.test(AbsencePrevue));
        const double value = awaitsEntry ? 0 : evaluate(record);
        store(nature, record, value, isActual());

        if (nature.NE_Code.isEmpty() || !std::isdigit(Byte(nature.NE_Code.bytes().front())))
            return;
        const bool counts = !isActual() || options.test(ValeurConservee);
        contribute(nature,
                   (counts ? value : 0) + (isActual() ? enteredTime(nature) : plannedTime(nature)));
    }

    // What the events of a nature that the generation does not own give this day.
    double enteredTime(const F_GHR& nature) const
    {
        double sum = 0;
        for (const F_GHRSAL& e :
             evenementsFinissant(fileOf(contexte_, variant_), contexte_.salarie->SA_No_Salarie,
                                 {jour_, DateSansFin})) {
            if (e.NE_CodeNature != nature.NE_Code || isCancelled(e) || gardeSaValeur(e, nature))
                continue;
            for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte_.donnees, e))
                sum += isLigneDuJour(ligne) && ligne.VG_DateValeur == jour_ ? ligne.VG_Valeur.get()
                                                                            : 0;
        }
        return sum;
    }

    double plannedTime(const F_GHR& nature) const
    {
        double sum = 0;
        for (const F_GHRSAL& record : recordsOf(nature.NE_Code))
            sum += isGenerated(record) ? 0 : record.EV_Valeur.get();
        return sum;
    }

    void contribute(const F_GHR& nature, double value)
    {
        for (const auto total : DayTotals) {
            const int sign = nature.NE_TravailAAjouter.test(total)      ? 1
                             : nature.NE_TravailASoustraire.test(total) ? -1
                                                                        : 0;
            values_[total] += sign * value;
            contributions_[total] += sign * value;
        }
    }

    void addContribution(EtatEvenements::Valeur total)
    {
        const F_GHR* nature = contexte_.donnees->nature(natureOf(total));
        if (contributions_[total] == 0 || !nature)
            return;
        std::optional<F_GHRSAL> record = generated(nature->NE_Code);
        if (record && ((creates_ && record->CT_Nombre.isEntered()) ||
                       record->EV_FlagsControl.test(EtatEvenement::Importe)))
            return;
        if (record && isActual()) {
            valoriseA(contexte_, *nature, *record, values_[total]);
        } else if (record && !record->CT_Nombre.isEntered()) {
            record->EV_Valeur += contributions_[total];
            storePlanning(*record);
        }
    }

    ContexteEvaluation& contexte_;
    decltype(EtatEvenements::valeurs)& values_;
    const bool creates_;
    const Variant variant_;
    const DayNumber jour_;
    const HeuresPrevues& prevues_;
    const HeuresPrevues::JourModele modele_;
    const THorairesJour& times_ = modele_.horaires;
    const THeuresJour& hours_ = modele_.heures;
    const bool isWorkable_ = modele_.travaille;
    F_GHRSAL workedDay_;
    Contributions contributions_{};
};

// What was generated for somebody without a planning follows his contract.
bool suitSonContrat(const HeuresPrevues& prevues, const F_GHRSAL& prevu)
{
    return !prevu.CT_Nombre.isEntered() && prevues.selonLeContrat(prevu.EV_PeriodeDebut);
}

void accordePlanning(ContexteEvaluation& contexte, const HeuresPrevues& prevues, DayNumber jour)
{
    const auto planning = fileOf(contexte, Variant::Planned);
    for (const F_GHRSAL& prevu : prevues.planning()) {
        if (prevu.EV_PeriodeDebut != jour || !suitSonContrat(prevues, prevu) ||
            prevu.EV_Valeur == prevues(jour))
            continue;
        *planning = prevu;
        planning->EV_Valeur = prevues(jour);
        saveEvent(contexte, planning);
    }
}

// When the planning is not generated, what is stored says what was planned.
void readPlannedDay(ContexteEvaluation& contexte, DayNumber jour)
{
    for (const Variant variant : {Variant::Planned, Variant::Actual}) {
        for (const F_GHRSAL& record :
             evenementsDuJour(fileOf(contexte, variant), contexte.salarie->SA_No_Salarie,
                              parametresTemps().NatureHTrav, jour)) {
            auto& values = contexte.evenements.valeurs;
            if (isGenerated(record) && variant == Variant::Planned) {
                values[EtatEvenements::TravailPrevu] = record.EV_Valeur;
                contexte.evenements.journee.prevus = {record.EV_HeureDebut, record.EV_HeureFin};
            } else if (isGenerated(record)) {
                values[EtatEvenements::AmplitudePrevue] =
                    DureeEnHeures(record.EV_HeureDebut, record.EV_HeureFin);
            }
        }
    }
}

void generateDays(ContexteEvaluation& contexte, const DemandeGeneration& demande, Periode periode)
{
    const HeuresPrevues prevues(contexte, periode);
    const NaturesDeLaGeneration natures = GHR_ListeNaturesAutomatiques(*contexte.donnees);
    for (const DayNumber jour : joursDe(periode)) {
        const auto generate = [&](Variant variant) {
            DayGeneration(contexte, demande.automatique, variant, jour, prevues)
                .run(natures.automatiques);
        };

        contexte.dateDePaie = jour;
        contexte.evenements.jours = {jour, jour};
        contexte.evenements.valeurs = {};
        contexte.evenements.journee = {};
        for (std::size_t list = 0; list < natures.sommees.size(); ++list)
            contexte.evenements.journee.sommesDesListes[list] =
                sumOfList(contexte, natures.sommees[list], jour);
        if (demande.automatique) {
            generate(Variant::Planned);
        } else {
            accordePlanning(contexte, prevues, jour);
            readPlannedDay(contexte, jour);
        }
        if (demande.valoriserTemps)
            generate(Variant::Actual);
    }
}

} // namespace

bool hasJoursGeneres(int salarie)
{
    const Periode aVenir{SocieteCourante->DonnePAI().DonneMoisDePaie().debut, DateSansFin};
    return std::ranges::any_of(
        evenementsDeLaPeriode(openFile<F_EVTPOS>().as<F_GHRSAL>(), salarie, aVenir), isGenerated);
}

bool quelquUnADesJoursGeneres()
{
    const DayNumber debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    for (const F_GHRSAL& e : records(openFile<F_EVTPOS>().as<F_GHRSAL>(), 1)) {
        if (isGenerated(e) && e.EV_PeriodeFin >= debut)
            return true;
    }
    return false;
}

NaturesDeLaGeneration GHR_ListeNaturesAutomatiques(DonneesDePaie& donnees)
{
    using namespace OptionNature;
    NaturesDeLaGeneration natures;
    for (const F_GHR& nature : donnees.natures()) {
        const auto& options = nature.NE_BaseDeCalcul;
        if (nature.NE_Code != parametresTemps().NatureHTrav &&
            nature.NE_Code != parametresTemps().NaturePause && options.test(DansLaGrille) &&
            (options.test(GenereeAuReel) || options.test(GenereeAuPrevu)))
            natures.automatiques.push_back(&nature);
        if (const std::size_t list = nature.NE_Imprimable - 1; list < natures.sommees.size())
            natures.sommees[list].push_back(&nature);
    }
    return natures;
}

void accordeAuContrat(ContexteEvaluation& contexte, Periode periode)
{
    const HeuresPrevues prevues(contexte, periode);
    if (std::ranges::any_of(prevues.planning(), [&](const F_GHRSAL& prevu) {
            return suitSonContrat(prevues, prevu) &&
                   prevu.EV_Valeur != prevues(prevu.EV_PeriodeDebut);
        }))
        GHR_GenereEtValoriseTemps(contexte, {.periode = periode});
}

void GHR_GenereEtValoriseTemps(ContexteEvaluation& contexte, const DemandeGeneration& demande)
{
    Periode periode = daysToGenerate(*contexte.fiche, demande);
    const bool isDormant = contexte.fiche->FP_Etab_.MiseEnSommeil;
    std::vector<F_GHRSAL> counted;
    if (isDormant || demande.automatique)
        // Another planning would stay on the days after his departure, which his last month counts.
        counted =
            deleteGenerated(contexte, {periode.debut, std::max(periode.fin, demande.periode.fin)});
    else
        periode.debut = GHR_DebutGeneration(contexte, periode.debut);
    if (isDormant || periode.fin < periode.debut)
        return;

    const QScopedValueRollback date(contexte.dateDePaie);
    const QScopedValueRollback previous(contexte.evenements);
    contexte.evenements.periode = periode;
    generateDays(contexte, demande, periode);
    keepCounted(contexte, counted);
}

namespace {

// From the pay month on, or from that day
QString semainesGardees(const F_RENSSAL& fiche, DayNumber depuis)
{
    const auto calendriers = openFile<F_GHRCAL>();
    const QString code = fiche.FP_GHR_CodePAM;
    const int modele = modeleDuPlanning(openFile<F_GHRTAB>(), code).value_or(0);
    const CalendrierAnnuel duPlanning =
        GHR_ConstruitCalendrierAnnuel(calendriers, {TypeCalendrier::PlanningModele, modele, code});
    const CalendrierAnnuel siennes = GHR_ConstruitCalendrierAnnuel(
        calendriers, {TypeCalendrier::PlanningSalarie, modele, code, fiche.SA_No_Salarie});
    const DayNumber premier = std::max(SocieteCourante->DonnePAI().DonneMoisDePaie().debut, depuis);
    int gardees = 0;
    Periode jours{};
    for (size_t rang = 0; rang < siennes.size(); ++rang) {
        const SemaineCalendrier& semaine = siennes[rang];
        if (isBefore(semaine.debut, premier) || semaine.modele == duPlanning[rang].modele)
            continue;
        jours = {gardees == 0 ? semaine.debut : jours.debut, semaine.fin};
        ++gardees;
    }
    return gardees == 0
               ? QString()
               : accordeEnNombre(programText(u"SALSEM").arg(
                     QString::number(gardees), FormateDate(jours.debut), FormateDate(jours.fin)));
}

} // namespace

QStringList gardeDeSonAncienPlanning(const F_RENSSAL& fiche, DayNumber depuis)
{
    QStringList remarques;
    if (hasJoursGeneres(fiche.SA_No_Salarie))
        remarques << programText(u"SALPLA");
    if (const QString semaines = semainesGardees(fiche, depuis); !semaines.isEmpty())
        remarques << semaines;
    if (const QString payes = gardeSesJoursPayes(fiche, depuis); !payes.isEmpty())
        remarques << payes;
    return remarques;
}

QString gardeSesJoursPayes(const F_RENSSAL& fiche, DayNumber depuis)
{
    if (depuis == 0 || depuis == SocieteCourante->DonnePAI().DonneMoisDePaie().debut)
        return {};
    const Periode payes{
        std::max({depuis, fiche.FP_Societe_.DateDEmbauche.get(), premierJourRegleIci(fiche)}),
        dernierJourPaye(fiche)};
    return payes.fin < payes.debut ? QString()
                                   : programText(departDejaPaye(fiche) ? u"SALDED" : u"SALDEJ")
                                         .arg(FormateDate(payes.debut), FormateDate(payes.fin));
}

} // namespace ravo
