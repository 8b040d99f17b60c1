#include "core/payroll/events/leave_requests.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/records/FWF_COMPTEURS.h"
#include "core/datamodel/records/FWF_CONGE.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/journal.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/recording.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/session/users.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

constexpr int DayDecimals = 2;
constexpr int OfEmployee = 0; // CON_TypeDEvenement

bool isEmptyNumber(const Operand& operande)
{
    return !operande.isCode() && operande.value() == 0;
}

File<FWF_CONGE> requestsOf(ContexteEvaluation& contexte)
{
    return contexte.donnees->file<FWF_CONGE>();
}

void say(ContexteEvaluation& contexte, QStringView texte, const FWF_CONGE& demande,
         const QString& nature)
{
    contexte.journal.print(programText(texte).arg(
        nature, FormateDate(demande.CON_DateDebut), FormateDate(demande.CON_DateFin),
        CALCCST_FormateReel(0, DayDecimals, demande.CON_NombreCorrige)));
}

// Those that lower a balance when the month is closed.
bool isLeaveTaken(int cumul)
{
    constexpr int firstTaken = 232, lastTaken = 243;
    return cumul == Cumul::CongesPris || (cumul >= firstTaken && cumul <= lastTaken);
}

// The cumul that the events of a nature of leave are counted in; 0 when its number is the
// request's.
int counterCumul(DonneesDePaie& donnees, const F_GHR& nature)
{
    if (isEmptyNumber(nature.NE_NombreDefaut))
        return 0;
    int first = 0, leave = 0;
    for (const F_ACUMULERGHR& cible : donnees.accumulations(nature.NE_Code)) {
        const int cumul = cible.ACG_Constante;
        if (cible.ACG_Type != VersCumul || cumul == 0)
            continue;
        first = first != 0 ? first : cumul;
        if (isLeaveTaken(cumul))
            leave = cumul;
    }
    return leave != 0 ? leave : first;
}

// By payslips that were closed one by one, while the month is still open.
double takenBeforeTheClosing(const ContexteEvaluation& contexte, int cumul)
{
    const F_CUMSAL* taken =
        isLeaveTaken(cumul) && contexte.fiche->FP_Salaire_.EtaPaie != EtatPaie::Cloture
            ? CSAL_X_Lire_Cum_sal(*contexte.cumuls, cumul)
            : nullptr;
    return taken ? taken->VB_.ValeurCum_.Mois.get() : 0;
}

double validatedLeave(ContexteEvaluation& contexte, const F_GHR& nature)
{
    double days = 0;
    for (const FWF_CONGE& demande :
         demandesDeConge(requestsOf(contexte), contexte.salarie->SA_Matricule, false, DateSansFin))
        days += demande.NE_Code == nature.NE_Code ? demande.CON_NombreCorrige.get() : 0;

    const int cumul = counterCumul(*contexte.donnees, nature);
    days += takenBeforeTheClosing(contexte, cumul);
    for (const F_GHRSAL& e :
         evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                           premierJourOuvert(&nature, *contexte.fiche))) {
        if (e.NE_CodeNature != nature.NE_Code || !isValued(e) || isCancelled(e))
            continue;
        for (const F_VALEURSGHRSAL& ligne : valorisationsDe(*contexte.donnees, e))
            days +=
                ligne.VG_Type == VersCumul && ligne.VG_Rubrique == 0 && ligne.VG_Constante == cumul
                    ? ligne.VG_Valeur.get()
                    : 0;
    }
    return days;
}

void updateCounter(ContexteEvaluation& contexte, const F_GHR& nature)
{
    const auto compteurs = contexte.donnees->file<FWF_COMPTEURS>();
    FWF_COMPTEURS compteur;
    PrepareCleCompteurNature(compteur, contexte.salarie->SA_Matricule, nature.NE_Code);
    *compteurs = compteur;
    if (found(SCHERCHER(compteurs, 1)))
        compteur = *compteurs;

    const DayNumber closed = contexte.fiche->FP_Salaire_.DateDeCloture;
    const QScopedValueRollback date(contexte.dateDePaie,
                                    closed != 0 ? closed : contexte.dateDePaie);
    const auto balance = [&](const Operand& solde) {
        return ArrondiDecimales(DayDecimals, CALCCST_CalculUneConstante(contexte, solde));
    };
    compteur.COM_SoldeN_cloture = balance(nature.NE_SoldePrecedent);
    compteur.COM_SoldeNP1_cloture = balance(nature.NE_SoldeEnCours);
    compteur.COM_DateCloture = closed;

    // What exceeds the current year's balance is taken from the next year's.
    const double validated = validatedLeave(contexte, nature);
    const double pending = compteur.COM_CongesN_EnCours + compteur.COM_CongesNP1_EnCours;
    const double room = compteur.COM_SoldeN_cloture;
    compteur.COM_CongesN_valides = std::min<double>(validated, room);
    compteur.COM_CongesNP1_valides = std::max<double>(validated - room, 0);
    const double left = room - compteur.COM_CongesN_valides;
    compteur.COM_CongesN_EnCours = std::min(pending, left);
    compteur.COM_CongesNP1_EnCours = std::max(pending - left, 0.0);

    *compteurs = compteur;
    if (!saveEvent(contexte, compteurs))
        return;
    const auto days = [](double number) { return CALCCST_FormateReel(0, DayDecimals, number); };
    contexte.journal.print(
        programText(u"TPSCPT").arg(nature.NE_Intitule.text(), days(compteur.COM_SoldeN_cloture),
                                   days(compteur.COM_SoldeNP1_cloture), days(validated)));
    if (closed != 0)
        contexte.journal.print(
            programText(u"CAR104").arg(nature.NE_Intitule.text(), FormateDate(closed)));
    if (compteur.COM_CongesNP1_valides != 0)
        contexte.journal.print(programText(u"CAR105").arg(nature.NE_Intitule.text(),
                                                          days(compteur.COM_CongesNP1_valides)));
    if (pending != 0)
        contexte.journal.print(programText(u"CAR106").arg(nature.NE_Intitule.text(),
                                                          days(compteur.COM_CongesN_EnCours),
                                                          days(compteur.COM_CongesNP1_EnCours)));
}

F_GHRSAL eventOf(const ContexteEvaluation& contexte, const F_GHR& nature, const FWF_CONGE& demande)
{
    F_GHRSAL evenement;
    giveNatureTo(evenement, nature);
    evenement.EV_PeriodeDebut = demande.CON_DateDebut;
    evenement.EV_PeriodeFin = demande.CON_DateFin;
    evenement.EV_DateValidite = GHR_ValiditeDuConge(contexte, demande);
    evenement.EV_ApresMidi = demande.CON_ApresMidi;
    evenement.EV_Matin = demande.CON_Matin;
    evenement.EV_FlagsControl.set(int(SelectionEvenements::Marque255));
    if (isEmptyNumber(nature.NE_NombreDefaut))
        evenement.CT_Nombre = Operand::ofValue(demande.CON_NombreCorrige, Operand::Entered);
    return evenement;
}

// Nobody is there to ask: such a request waits until the other absence is corrected.
bool estDejaAbsent(ContexteEvaluation& contexte, const F_GHR& nature, const F_GHRSAL& evenement)
{
    const std::vector<DouteAbsence> doutes = doutesSurLesAbsences(contexte, {&evenement, 1});
    const auto deuxFois =
        std::ranges::find(doutes, DouteAbsence::CompteeDeuxFois, &DouteAbsence::genre);
    if (deuxFois == doutes.end())
        return false;
    contexte.report(programText(u"TPSCDA").arg(
        nature.NE_Intitule.text(), FormateDate(evenement.EV_PeriodeDebut),
        FormateDate(evenement.EV_PeriodeFin), FormateDate(deuxFois->jours.debut),
        FormateDate(deuxFois->jours.fin)));
    return true;
}

} // namespace

bool congesEnLigne()
{
    return SocieteCourante && parametresPaie().PP_WorkflowConges;
}

std::vector<FWF_CONGE> demandesDeConge(const File<FWF_CONGE>& demandes, const QString& matricule,
                                       bool deversees, DayNumber fin)
{
    std::vector<FWF_CONGE> found;
    PrepareCleCongeDemande(*demandes, OfEmployee, matricule, deversees, PremierJour, {});
    for (const FWF_CONGE& demande :
         recordsOf(demandes, 1, &FWF_CONGE::CON_TypeDEvenement, &FWF_CONGE::SA_Matricule)) {
        if (bool(demande.CON_Deverse) != deversees || demande.CON_DateFin > fin)
            break;
        found.push_back(demande);
    }
    return found;
}

DayNumber GHR_ValiditeDuConge(const ContexteEvaluation& contexte, const FWF_CONGE& demande)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    return std::max<DayNumber>({demande.CON_DateFin, fiche.FP_Salaire_.DebutPeriodePaie,
                                addDays(dernierJourPaye(fiche), 1)});
}

double GHR_NombreADeverser(ContexteEvaluation& contexte, const FWF_CONGE& demande)
{
    const F_GHR* nature = contexte.donnees->nature(demande.NE_Code);
    if (!nature)
        return 0;
    EVT_InitContexteEvaluation(contexte, demande.CON_DateFin,
                               {demande.CON_DateDebut, demande.CON_DateFin});
    const F_GHRSAL evenement = eventOf(contexte, *nature, demande);
    const bool parJour = evenement.EV_NombreParJour != 0;
    double nombre = 0;
    for (DayNumber jour = parJour ? demande.CON_DateDebut : evenement.EV_DateValidite;
         jour <= (parJour ? demande.CON_DateFin : evenement.EV_DateValidite);
         jour = addDays(jour, 1)) {
        F_VALEURSGHRSAL ligne;
        ligne.VG_DateValidite = ligne.VG_DateValeur = jour;
        const QScopedValueRollback seen(contexte.evenements.valorisation,
                                        static_cast<const F_VALEURSGHRSAL*>(&ligne));
        nombre += valeurPour(contexte, evenement, evenement.CT_Nombre);
    }
    return ArrondiDecimales(DayDecimals, nombre);
}

bool GHR_DeverseConges(ContexteEvaluation& contexte, DayNumber fin)
{
    const auto demandes = requestsOf(contexte);
    std::vector<F_GHRSAL> saisis;
    for (FWF_CONGE& demande :
         demandesDeConge(demandes, contexte.salarie->SA_Matricule, false, fin)) {
        const F_GHR* nature = contexte.donnees->nature(demande.NE_Code);
        if (!nature) {
            contexte.report(programText(u"CAL08").arg(FormateDate(demande.CON_DateDebut),
                                                      demande.NE_Code.text()));
            continue;
        }
        const F_GHRSAL evenement = eventOf(contexte, *nature, demande);
        if (estDejaAbsent(contexte, *nature, evenement))
            continue;
        if (!createEvenementSaisi(contexte, evenement, false))
            return false;

        demande.CON_Deverse = 1;
        demande.CON_DateValidite = evenement.EV_DateValidite;
        demande.CON_DateDeversement = DonneDateDuJour();
        demande.CON_Utilisateur = currentUserCode();
        *demandes = demande;
        if (!saveEvent(contexte, demandes))
            return false;
        say(contexte, u"TPSCDV", demande, nature->NE_Intitule);
        saisis.push_back(evenement);
    }
    return saisis.empty() || finishSaisie(contexte, saisis);
}

DayNumber GHR_DatePurgeDesConges()
{
    const F_PAI& pai = parametresPaie();
    return addDays(JourDepuisDate(1, pai.PP_MoisEnCours, pai.PP_AnneeEnCours - 1), -1);
}

bool GHR_PurgeConges(ContexteEvaluation& contexte, DayNumber fin)
{
    const auto demandes = requestsOf(contexte);
    for (const FWF_CONGE& demande :
         demandesDeConge(demandes, contexte.salarie->SA_Matricule, true, fin)) {
        *demandes = demande;
        if (!written(SDETRUIRE(demandes)))
            contexte.reportEcritureRefusee(demandes);
    }
    return true;
}

bool GHR_MetAJourCompteurs(ContexteEvaluation& contexte)
{
    for (const F_GHR& nature : contexte.donnees->natures()) {
        if (nature.NE_NatureActiveFluxConges)
            updateCounter(contexte, nature);
    }
    return true;
}

} // namespace ravo
