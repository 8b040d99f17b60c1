#include "core/payroll/events/event_controls.h"

#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>

#include <cmath>

namespace ravo {

namespace {

using Portee = ParametresControle::Portee;
using Total = TotauxControle::value_type;

constexpr int GlobalEntry = 30; // of a sheet: a constant evaluated once, whatever the totals
constexpr int TypesTable = 107;
constexpr int LabelEnd = 547;
constexpr int LabelNotControlled = 558;

constexpr std::array LineKinds{GenreDeLigne::Jour, GenreDeLigne::Semaine, GenreDeLigne::Fenetre,
                               GenreDeLigne::Periode};

DayNumber DebutSemaineControle(DayNumber jour)
{
    return EVT_DebutDePeriode(Periodicite::Semaine, jour);
}

// How one total is checked: by a constant, or else against a threshold.
struct Rule {
    Operand constante;
    std::optional<Operand> seuil;
    QString nom; // in traces
};

class Control {
public:
    Control(ContexteEvaluation& contexte, const DemandeEvenements& demande,
            const ParametresControle& parametres)
        : contexte_(contexte), demande_(demande), parametres_(parametres),
          periode_(demande.periode),
          weeksInWindow_(std::max<int>(parametresTemps().NbSemaineControle, 1)),
          firstWeek_(DebutSemaineControle(periode_.debut)),
          firstWindow_(addDays(firstWeek_, -7 * (weeksInWindow_ - 1))),
          endOfWeeks_(DebutSemaineControle(addDays(periode_.fin, 1)))
    {
    }

    void run()
    {
        const QScopedValueRollback date(contexte_.dateDePaie);
        const QScopedValueRollback end(contexte_.finPeriode);
        contexte_.evenements.totaux = &totals_;

        const DayNumber earliest = totalEvents();
        for (const DayNumber jour : joursDe(periode_)) {
            ControleJour(jour);
            checkGlobally(Portee::Jour, jour);
        }
        for (int jour = earliest; jour < periode_.debut; ++jour)
            ControleJour(DayNumber(jour));
        for (int week = firstWeek_; week < endOfWeeks_; week += 7)
            checkTotals(Portee::Semaine, DayNumber(week), 7);
        for (int start = firstWindow_; start + 7 * weeksInWindow_ <= endOfWeeks_; start += 7) {
            totalWindow(DayNumber(start));
            checkTotals(Portee::Fenetre, DayNumber(start), 7 * weeksInWindow_);
        }
        checkTotals(Portee::Periode, 0, 0);
        checkGlobally(Portee::Periode, 0);
        if (controlsEvents()) {
            nameWorkOnDaysOff();
            nameDoubts();
        }

        if (someNotControlled_)
            EVT_AjouteLigneJournal(contexte_, GenreDeLigne::Jour, LibelleCodeC(LabelNotControlled));
        EVT_AjouteLigneJournal(contexte_, GenreDeLigne::FinDeControle, LibelleCodeC(LabelEnd));
    }

private:
    bool controlsEvents() const { return demande_.mode == ModeEvenements::ControleEvenements; }

    File<F_GHRSAL> ChoisitFichierControle() const
    {
        DonneesDePaie& donnees = *contexte_.donnees;
        return controlsEvents() || demande_.toutesNatures ? donnees.file<F_GHRSAL>()
                                                          : donnees.file<F_EVTPOS>().as<F_GHRSAL>();
    }

    bool AccepteNature(const F_GHR& nature) const
    {
        if (demande_.naturesExclues.contains(nature.NE_Code.text()))
            return false;
        return !controlsEvents() || demande_.toutesNatures ||
               !(nature.NE_BaseDeCalcul.test(OptionNature::DansLaGrille) ||
                 nature.NE_Code == parametresTemps().NatureHTrav ||
                 nature.NE_Code == parametresTemps().NaturePause);
    }

    void AjouteCumulsControle(const F_GHR& nature, DayNumber jour, int type, double valeur)
    {
        if (std::abs(valeur) < roundingStep(contexte_.decimales.constante))
            return;
        for (int indice = 0; indice < nature.NE_CtrlAAjouter.capacity; ++indice) {
            if (nature.NE_CtrlAAjouter.test(indice))
                totals_[{jour, type, indice}] += valeur;
            else if (nature.NE_CtrlASoustraire.test(indice))
                totals_[{jour, type, indice}] -= valeur;
        }
    }

    // An event that ended before the period only completes the weeks. Answers the first day that
    // has totals of its own.
    DayNumber totalEvents()
    {
        DayNumber earliest = periode_.debut;
        std::vector<F_GHRSAL> evenements =
            evenementsFinissant(ChoisitFichierControle(), contexte_.salarie->SA_No_Salarie,
                                {firstWindow_, periode_.fin});
        const Periode jours{firstWindow_, periode_.fin};
        if (controlsEvents())
            absences_ =
                absencesParJour(contexte_,
                                evenementsDeLaPeriode(contexte_.donnees->file<F_GHRSAL>(),
                                                      contexte_.salarie->SA_No_Salarie, jours),
                                jours);
        for (const F_GHRSAL& e : deSesSejours(contexte_, evenements)) {
            const bool inPeriod = e.EV_PeriodeFin >= periode_.debut;
            const F_GHR* nature = contexte_.donnees->nature(e.NE_CodeNature);
            if (isCancelled(e) || !isValued(e)) {
                someNotControlled_ |= inPeriod;
            } else if (nature && AccepteNature(*nature) && e.EV_PeriodeDebut != 0) {
                totalEvent(*nature, e, inPeriod);
                earliest = inPeriod ? std::min(earliest, e.EV_PeriodeDebut.get()) : earliest;
            }
        }
        return earliest;
    }

    // Planned hours are worked, but for those that he was away.
    double sansSesAbsences(const F_GHRSAL& evenement, DayNumber jour, double valeur) const
    {
        const auto absence = absences_.find(jour);
        if (absence == absences_.end() || !estCommePrevu(evenement) ||
            evenement.NE_CodeNature != parametresTemps().NatureHTrav)
            return valeur;
        const auto& [heures, conge] = absence->second;
        return std::max(0.0, valeur * (1 - std::clamp(conge, 0.0, 1.0)) - std::max(0.0, heures));
    }

    void totalEvent(const F_GHR& nature, const F_GHRSAL& evenement, bool byDay)
    {
        for (const DayNumber jour : joursDe({evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin})) {
            const double valeur =
                sansSesAbsences(evenement, jour, valeurDuJour(*contexte_.donnees, evenement, jour));
            AjouteCumulsControle(nature, DebutSemaineControle(jour), CleControle::Semaine, valeur);
            if (!byDay)
                continue;
            totals_[{jour, nature.NE_TypeNombre, nature.NE_SousType}] += valeur;
            AjouteCumulsControle(nature, jour, CleControle::Cumul, valeur);
        }
    }

    std::vector<F_GHRSAL> controlledEvents() const
    {
        std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
            contexte_.donnees->file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie, periode_);
        std::erase_if(evenements, [this](const F_GHRSAL& e) {
            return demande_.naturesExclues.contains(e.NE_CodeNature.text());
        });
        return evenements;
    }

    void nameWorkOnDaysOff()
    {
        for (const TravailEnAbsence& travail :
             travailEnAbsence(contexte_, controlledEvents(), periode_)) {
            EVT_AjouteLigneJournal(
                contexte_, GenreDeLigne::Jour,
                programText(u"TPS100").arg(FormateDate(travail.jours.debut),
                                           FormateDate(travail.jours.fin),
                                           CALCCST_FormateReel(0, 2, travail.heures).trimmed(),
                                           travail.nature->NE_Intitule.text()));
        }
    }

    void nameDoubts()
    {
        // In two lines: the report has room for 80 characters.
        for (const QString& texte :
             textesDesDoutes(doutesSurLesAbsences(contexte_, controlledEvents()))) {
            const int middle = int(texte.lastIndexOf(" : "));
            EVT_AjouteLigneJournal(contexte_, GenreDeLigne::Jour, texte.left(middle));
            EVT_AjouteLigneJournal(contexte_, GenreDeLigne::Jour, texte.mid(middle));
        }
    }

    // The totals dated `jour` that belong to a scope.
    std::vector<const Total*> totalsOf(Portee portee, DayNumber jour) const
    {
        std::vector<const Total*> totals;
        for (auto it = totals_.lower_bound({jour}); it != totals_.end() && it->first.jour == jour;
             ++it) {
            const int type = it->first.type;
            const Portee own = type == CleControle::Semaine   ? Portee::Semaine
                               : type == CleControle::Fenetre ? Portee::Fenetre
                               : jour != 0                    ? Portee::Jour
                                                              : Portee::Periode;
            if (own == portee)
                totals.push_back(&*it);
        }
        return totals;
    }

    void totalWindow(DayNumber start)
    {
        for (int week = 0; week < weeksInWindow_; ++week) {
            for (const Total* total : totalsOf(Portee::Semaine, addDays(start, 7 * week)))
                totals_[{start, CleControle::Fenetre, total->first.indice}] += total->second;
        }
    }

    void ControleJour(DayNumber jour)
    {
        checkTotals(Portee::Jour, jour, 1);
        for (const Total* total : totalsOf(Portee::Jour, jour))
            totals_[{0, total->first.type, total->first.indice}] += total->second;
    }

    F_CST controlCumul(int indice) const
    {
        const auto constantes = contexte_.donnees->file<F_CST>();
        BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumulControle, indice);
        return found(SCHERCHER(constantes, 2)) ? *constantes : F_CST();
    }

    // Nothing when that total is not under control.
    std::optional<Rule> DonneSeuil(Portee portee, const CleControle& cle) const
    {
        if (cle.type >= CleControle::Semaine) {
            const auto& fiche = parametres_.cumuls[portee].GC_.CumulControle_;
            if (cle.indice >= GlobalEntry || !fiche.Cumul[cle.indice].Actif)
                return std::nullopt;
            return Rule{fiche.Cumul[cle.indice].Cumul, fiche.Seuil[cle.indice],
                        controlCumul(cle.indice).CT_Code.text()};
        }
        if (std::size_t(cle.type - 1) >= parametres_.types.size())
            return std::nullopt;
        const auto& sousTypes = parametres_.types[cle.type - 1].TT_.SousType.SousTypes;
        if (std::size_t(cle.indice - 1) >= sousTypes.size())
            return std::nullopt;
        const auto& sousType = sousTypes[cle.indice - 1];
        if (!(portee == Portee::Jour ? sousType.ActifJour : sousType.ActifPeriode))
            return std::nullopt;
        return Rule{portee == Portee::Jour ? sousType.ControleJour : sousType.ControlePeriode,
                    std::nullopt,
                    LibelleCodeTable(TypesTable, cle.type + 1) + ' ' + sousType.Libelle.text()};
    }

    bool namesConstant(const Operand& operande) const
    {
        return operande.kind != Operand::Literal &&
               contexte_.donnees->BSEL_D_LitConstante(operande.code());
    }

    // A control constant reports by itself, through the constants that write a message.
    void check(Portee portee, const Total& total, const Rule& rule)
    {
        const QScopedValueRollback current(contexte_.evenements.totalControle, &total);
        setGenreDeLigne(contexte_, LineKinds[portee]);
        if (demande_.trace && !rule.nom.isEmpty())
            EVT_AjouteLigneJournal(contexte_, LineKinds[portee],
                                   debutDeTrace + rule.nom + " = " +
                                       CALCCST_FormateReel(20, 3, total.second));
        double seuil = rule.seuil ? CALCCST_CalculUneConstante(contexte_, *rule.seuil) : 0;
        if (portee == Portee::Jour && seuil == Loi::heuresDUnJour && total.second > seuil &&
            remplaceLesAutres(total.first.jour))
            seuil = Loi::heuresDUnJourAuPlus;
        contexte_.evenements.valeurs[EtatEvenements::Seuil] = seuil;
        if (namesConstant(rule.constante))
            CALCCST_CalculUneConstante(contexte_, rule.constante);
        else if (rule.seuil && holds(Comparaison::Superieur, total.second, seuil))
            EVT_AjouteLigneJournal(contexte_, LineKinds[portee],
                                   controlCumul(total.first.indice).CT_Intitule.text() + " > " +
                                       CALCCST_FormateReel(0, 2, seuil));
    }

    // A team of its own for weekends, whose days may be longer (article R3132-11).
    bool remplaceLesAutres(DayNumber jour) const
    {
        const DayNumber samedi = addDays(DonneDimancheDeLaSemaine(jour), -1);
        const Periode semaine{DonneLundiDeLaSemaine(jour), addDays(samedi, 1)};
        const HeuresPrevues prevues(contexte_, semaine);
        return !isBefore(jour, samedi) &&
               std::ranges::all_of(joursDe(semaine), [&](DayNumber each) {
                   return (prevues.jourModele(each).heures.HTrav > 0) == !isBefore(each, samedi);
               });
    }

    void checkTotals(Portee portee, DayNumber jour, int days)
    {
        contexte_.dateDePaie = jour;
        contexte_.finPeriode = jour != 0 ? addDays(jour, days - 1) : periode_.fin;
        for (const Total* total : totalsOf(portee, jour)) {
            const std::optional<Rule> rule = DonneSeuil(portee, total->first);
            if (rule)
                check(portee, *total, *rule);
        }
    }

    void checkGlobally(Portee portee, DayNumber jour)
    {
        const auto& entry = parametres_.cumuls[portee].GC_.CumulControle_.Cumul[GlobalEntry];
        if (entry.Actif)
            check(portee, {{jour}, 0}, {entry.Cumul, std::nullopt, {}});
    }

    ContexteEvaluation& contexte_;
    const DemandeEvenements& demande_;
    const ParametresControle& parametres_;
    const Periode periode_;
    const int weeksInWindow_;
    const DayNumber firstWeek_;
    const DayNumber firstWindow_;
    const DayNumber endOfWeeks_; // the day after the last whole week
    std::map<DayNumber, AbsenceDuJour> absences_;
    TotauxControle totals_;
    bool someNotControlled_ = false;
};

} // namespace

ParametresControle parametresDeControle()
{
    ParametresControle parametres;
    for (int index = 0; index < int(parametres.cumuls.size()); ++index)
        Get_PARFOR(index + 1, parametres.cumuls[index]);
    for (int index = 0; index < int(parametres.types.size()); ++index)
        Get_PARFOR(index + 1, parametres.types[index]);
    return parametres;
}

void checkEvenements(ContexteEvaluation& contexte, const DemandeEvenements& demande)
{
    if (!hasJournal(contexte))
        return;
    const ParametresControle parametres =
        demande.controles ? *demande.controles : parametresDeControle();
    const QScopedValueRollback previous(contexte.evenements);
    Control(contexte, demande, parametres).run();
}

} // namespace ravo
