#include "core/payroll/events/event_run.h"

#include "core/datamodel/events/open_days.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/analytic_breakdown.h"
#include "core/payroll/events/event_controls.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/open_history.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <set>

namespace ravo {

namespace {

// FP_GHR_TypeDeSalarie of those who get an event of this nature on each day that has none.
constexpr int WithDefaultDays = 1;
constexpr auto DefaultDayNature = "0000";

class TEvenements {
public:
    TEvenements(ContexteEvaluation& contexte, const DemandeEvenements& demande)
        : contexte_(contexte), donnees_(*contexte.donnees), demande_(demande), mode_(demande.mode)
    {
    }

    BilanEvenements Execute()
    {
        const QScopedValueRollback previous(contexte_.evenements);
        contexte_.evenements.periode = demande_.periode;
        contexte_.evenements.enCalcul = mode_ == ModeEvenements::Calcul;
        contexte_.evenements.cumuls = &bilan_.cumuls;

        std::vector<F_GHRSAL> evenements = storedEvents();
        if (!isControl())
            deleteCancelled(evenements);
        if (mode_ == ModeEvenements::Calcul && !demande_.evenementSeul &&
            confieLesConges(contexte_, evenements))
            evenements = storedEvents();
        if (mode_ == ModeEvenements::Calcul && !demande_.evenementSeul &&
            decoupeLesAbsences(contexte_, evenements))
            evenements = storedEvents();
        if (mode_ == ModeEvenements::Calcul && PrepareJours(evenements))
            evenements = storedEvents();
        if (writesHistory())
            deleteHistoriqueOuvert(contexte_);
        OuvreJournal();

        if (demande_.evenementSeul)
            evenements = {*demande_.evenementSeul};
        walk(evenements);

        if (writesHistory() && bilan_.traite)
            EVT_CreeHistoriqueAffectation(contexte_);
        if (isControl() && !demande_.evenementSeul)
            checkEvenements(contexte_, demande_);
        return bilan_;
    }

private:
    bool isControl() const
    {
        return mode_ == ModeEvenements::ControleEvenements ||
               mode_ == ModeEvenements::ControleFeuilleDeTemps;
    }
    bool isClosing() const { return mode_ == ModeEvenements::Cloture; }
    bool isUndoing() const { return mode_ == ModeEvenements::Desenregistrement; }
    bool writesHistory() const { return isClosing() || mode_ == ModeEvenements::Calcul; }
    bool isDue(const F_GHRSAL& e) const { return e.EV_DateValidite <= demande_.periode.fin; }

    std::vector<F_GHRSAL> storedEvents() const
    {
        return evenementsValides(donnees_.file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie,
                                 demande_.periode.debut);
    }

    void deleteCancelled(const std::vector<F_GHRSAL>& evenements)
    {
        for (const F_GHRSAL& evenement : evenements) {
            if (isCancelled(evenement) && isDue(evenement))
                deleteEvenement(contexte_, evenement);
        }
    }

    bool covers(const F_GHRSAL& evenement, DayNumber jour) const
    {
        const F_GHR* nature = donnees_.nature(evenement.NE_CodeNature);
        // Overtime and the rest that it earns come on top of a day's work.
        const bool isOnTop =
            nature && (nature->NE_TypeNombre == TypeNature::HeuresSupplementaires ||
                       nature->NE_TypeNombre == TypeNature::Repos);
        // What is given back, or put right, says nothing of the day that it is dated.
        const bool corrects =
            evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Regularisation ||
            valeurEvenement(evenement) < 0;
        return isDue(evenement) && evenement.EV_PeriodeDebut != 0 && !isCancelled(evenement) &&
               contient({evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin}, jour) && !isOnTop &&
               !corrects && !(nature && gardeSaValeur(evenement, *nature));
    }

    // What an earlier calculation of this payslip gave to a day that has something else by now, or
    // corrected of an earlier day.
    bool isOutdatedDay(const F_GHRSAL& e, const std::vector<F_GHRSAL>& evenements,
                       DayNumber ouverture) const
    {
        return (e.CT_Nombre.flags & JourParDefaut) && isDue(e) && e.EV_DateValidite >= ouverture &&
               (e.EV_PeriodeDebut < ouverture ||
                std::ranges::any_of(evenements, [&](const F_GHRSAL& other) {
                    return other.NE_CodeNature != DefaultDayNature &&
                           covers(other, e.EV_PeriodeDebut);
                }));
    }

    // Answers whether events may have changed.
    bool PrepareJours(const std::vector<F_GHRSAL>& evenements)
    {
        if (contexte_.fiche->FP_GHR_TypeDeSalarie != WithDefaultDays)
            return false;
        const F_GHR* nature = donnees_.nature(DefaultDayNature);
        if (!nature) {
            bip_erreur();
            return false;
        }
        const DayNumber ouverture = premierJourOuvert(nature, *contexte_.fiche);
        for (const F_GHRSAL& evenement : evenements) {
            if (isOutdatedDay(evenement, evenements, ouverture))
                deleteEvenement(contexte_, evenement);
        }
        // With no recording yet the period starts in 1980, long before anyone was hired.
        const DayNumber first = std::max(
            {demande_.periode.debut, ouverture, contexte_.fiche->FP_Societe_.DateDEmbauche.get()});
        for (int jour = first; jour <= demande_.periode.fin; ++jour) {
            if (std::ranges::none_of(evenements,
                                     [&](auto& e) { return covers(e, DayNumber(jour)); }))
                createDefaultDay(*nature, DayNumber(jour));
        }
        correctEarlierDays(*nature, evenements, ouverture);
        return true;
    }

    // Whether something that was not given back since leaves that day without its default event.
    bool isTaken(const std::vector<F_GHRSAL>& evenements, DayNumber jour) const
    {
        return std::ranges::any_of(evenements, [&](const F_GHRSAL& e) {
            return !(e.CT_Nombre.flags & JourParDefaut) && covers(e, jour) &&
                   !estRendu(contexte_, evenements, e.NE_CodeNature, jour);
        });
    }

    // Closed payslips gave their days a default event, or none, by what was known then. What came
    // since puts it right on this one.
    void correctEarlierDays(const F_GHR& nature, const std::vector<F_GHRSAL>& evenements,
                            DayNumber ouverture)
    {
        std::set<DayNumber> jours;
        for (const F_GHRSAL& e : evenements) {
            if ((e.CT_Nombre.flags & JourParDefaut) || !isDue(e) || e.EV_PeriodeDebut == 0 ||
                !(covers(e, e.EV_PeriodeDebut) || valeurEvenement(e) < 0))
                continue;
            const DayNumber embauche = contexte_.fiche->FP_Societe_.DateDEmbauche;
            for (int jour = std::max(e.EV_PeriodeDebut.get(), embauche);
                 jour <= e.EV_PeriodeFin && jour < ouverture; ++jour)
                jours.insert(DayNumber(jour));
        }
        if (jours.empty())
            return;
        const std::vector<F_GHRSAL> connus = evenementsDeLaPeriode(
            donnees_.file<F_GHRSAL>(), contexte_.salarie->SA_No_Salarie,
            {DonneDebutDeMois(*jours.begin()), DonneFinDeMois(*jours.rbegin())});
        for (const DayNumber jour : jours) {
            bool hadDefaultDays = false; // in that month
            double paye = 0;
            for (const F_GHRSAL& e : connus) {
                if (!(e.CT_Nombre.flags & JourParDefaut))
                    continue;
                hadDefaultDays |= DonneDebutDeMois(e.EV_PeriodeDebut) == DonneDebutDeMois(jour);
                paye += e.EV_PeriodeDebut == jour ? e.EV_Valeur.get() : 0;
            }
            F_GHRSAL correction = evenementDuJour(contexte_, nature, jour);
            const double du = isTaken(connus, jour) ? 0
                              : paye != 0           ? paye
                                                    : defaultNumber(nature, correction);
            if (!hadDefaultDays || du == paye)
                continue;
            correction.EV_DateValidite = ouverture;
            correction.CT_Nombre = Operand::ofValue(du - paye, JourParDefaut);
            createEvenement(contexte_, correction);
        }
    }

    void createDefaultDay(const F_GHR& nature, DayNumber jour)
    {
        F_GHRSAL evenement = evenementDuJour(contexte_, nature, jour);
        evenement.CT_Nombre.flags |= JourParDefaut;
        if (defaultNumber(nature, evenement) != 0)
            createEvenement(contexte_, evenement);
    }

    double defaultNumber(const F_GHR& nature, const F_GHRSAL& evenement)
    {
        const QScopedValueRollback date(contexte_.dateDePaie, evenement.EV_PeriodeDebut.get());
        return valeurPour(contexte_, evenement, nature.NE_NombreDefaut);
    }

    void OuvreJournal()
    {
        if (isClosing())
            return;
        EVT_AjouteLigneJournal(contexte_, GenreDeLigne::Salarie, {});
        setGenreDeLigne(contexte_, GenreDeLigne::Evenement);
    }

    void walk(std::vector<F_GHRSAL>& evenements)
    {
        for (F_GHRSAL& evenement : evenements) {
            const bool isOver = evenement.EV_PeriodeFin <= demande_.periode.fin;
            if (!isDue(evenement) && (isClosing() || isUndoing() || !isOver))
                break;
            if (!isOver || evenement.EV_PeriodeDebut == 0 || isCancelled(evenement))
                continue;
            if (const F_GHR* nature = donnees_.nature(evenement.NE_CodeNature))
                EtapeEvenement(*nature, evenement);
            else
                contexte_.report(programText(u"CAL08").arg(FormateDate(evenement.EV_PeriodeDebut),
                                                           evenement.NE_CodeNature.text()));
        }
    }

    bool AccepteEvenement(const F_GHR& nature, const F_GHRSAL& evenement) const
    {
        if (isClosing())
            return isValued(evenement) || demande_.cloreNonValorises;
        return isControl() || isUndoing() || !gardeSaValeur(evenement, nature);
    }

    bool SelectionneEvenement(const F_GHR& nature, const F_GHRSAL& evenement) const
    {
        if (demande_.selection != SelectionEvenements::Normale)
            return evenement.EV_FlagsControl.test(int(demande_.selection)) && !isValued(evenement);
        if (isControl() || demande_.toutesNatures)
            return true;
        if (!demande_.impactDirect)
            return !nature.NE_ImpactDirect;
        return agitSurLeBulletin(&nature) && !(demande_.sansLesValorises && isValued(evenement));
    }

    void EtapeEvenement(const F_GHR& nature, F_GHRSAL& evenement)
    {
        if (!AccepteEvenement(nature, evenement) || !SelectionneEvenement(nature, evenement))
            return;
        if (isUndoing()) {
            undo(nature, evenement);
            return;
        }
        EVT_TraiteUnEvenement(contexte_, mode_, nature, evenement, bilan_);
        if (isClosing())
            record(nature, evenement);
    }

    void record(const F_GHR& nature, const F_GHRSAL& evenement)
    {
        EVT_CompteRepos(evenement);
        EVT_NoteEnregistrement(contexte_, evenement);
        EVT_EcritCommentaireBulletin(contexte_, nature, evenement, true);
        EVT_VentileEvenement(contexte_, nature, evenement, false);
        if (demande_.noteDerniereDate || parametresTemps().EnregistrementIndividuel)
            bilan_.derniereDate = std::max(bilan_.derniereDate, evenement.EV_PeriodeFin.get());
    }

    void undo(const F_GHR& nature, const F_GHRSAL& evenement)
    {
        EVT_RetireDuBulletin(contexte_, evenement);
        EVT_CompteRepos(evenement);
        EVT_EcritCommentaireBulletin(contexte_, nature, evenement, false);
        EVT_AnnuleVentilation(contexte_, nature);
    }

    void EVT_CompteRepos(const F_GHRSAL& evenement)
    {
        if (!demande_.repos)
            return;
        const auto& repos = demande_.repos->GR_.RC_;
        if (repos.JReposAcquis.isEmpty() || repos.HReposAcquis.isEmpty())
            return;
        bilan_.valeurJournee = CALCCST_CalculUneConstante(contexte_, repos.Journee);
        if (bilan_.valeurJournee == 0)
            return;

        using namespace EtatEvenement;
        const auto& flags = evenement.EV_FlagsControl;
        if (evenement.NE_CodeNature == repos.HReposAcquis && flags.test(HeuresCalculees) &&
            flags.test(ReposAcquis))
            bilan_.heuresDeRepos += evenement.EV_Valeur;
        if (evenement.NE_CodeNature == repos.JReposAcquis && flags.test(JoursCalcules))
            bilan_.joursDeRepos += evenement.EV_Valeur;
    }

    ContexteEvaluation& contexte_;
    DonneesDePaie& donnees_;
    const DemandeEvenements& demande_;
    const ModeEvenements mode_;
    BilanEvenements bilan_;
};

} // namespace

void EVT_InitContexteEvaluation(ContexteEvaluation& contexte, DayNumber date, Periode periode)
{
    contexte.calculDeBulletin = true;
    contexte.dateDePaie = date;
    contexte.debutPeriode = periode.debut;
    contexte.finPeriode = periode.fin;
}

BilanEvenements EVT_TraiteEvenementsSalarie(ContexteEvaluation& contexte,
                                            const DemandeEvenements& demande)
{
    return TEvenements(contexte, demande).Execute();
}

} // namespace ravo
