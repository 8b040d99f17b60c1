#include "features/time/planning/working_time.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/events/input_grids.h"
#include "core/session/commands.h"
#include "features/time/parameters/groups.h"
#include "features/time/planning/calendar_records.h"
#include "features/time/planning/event_form.h"
#include "features/time/planning/shown_employee.h"
#include "toolkit/common/record_extensions.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

enum CommandePrincipale { CalendrierSociete = 235, CalendrierSysteme = 244, PremiereGrille = 301 };

// " A Absences": the letter, then the grid that the user has put there.
QString titreDeGrille(int place)
{
    const int grille = SocieteCourante ? grilleDuMenu(place) : 0;
    const QString titre = grille != 0 ? titreDuGroupe(TypeFiche::Grille, grille) : QString();
    return titre.isEmpty() ? titre : QString("&%1  %2").arg(QChar(u'A' + place)).arg(titre);
}

void registerMainCommands()
{
    registerCommand({.numero = CalendrierSociete,
                     .travaux = {Travail::UneFois, Travail::CalendrierSociete},
                     .run = GHR_LanceCalendrierSociete,
                     .droit = CalendrierSociete * 100});
    registerCommand({.numero = CalendrierSysteme,
                     .prealables = {Prealable::Societe},
                     .run = Calend_MenuCalendrier,
                     .droit = CalendrierSysteme * 100});
    for (int place = 0; place < PlacesAuMenu; ++place)
        registerCommand({.numero = PremiereGrille + place,
                         .prealables = {Prealable::FermerTout, Prealable::Societe},
                         .travaux = {Travail::SaisieTemps},
                         .run = [place] { GRS_G_Entree(place); },
                         .libelle = [place] { return titreDeGrille(place); }});
}

void registerListActions()
{
    using namespace ActionSalarie;
    using enum GrilleDuTemps;
    const auto add = [](int action, EmployeeAction run) {
        registerEmployeeAction(action, std::move(run));
    };
    add(Temps, [](const DemandeSalarie& d) { GHR_LanceFeuilleTemps(d); });
    add(FeuilleDAbsences, [](const DemandeSalarie& d) { GHR_LanceFeuilleTemps(d, true); });
    add(GrilleHeures, [](const DemandeSalarie& d) { OuvreGrilleHebdomadaireGHR(d, Reelle); });
    add(GrillePlanning, [](const DemandeSalarie& d) { OuvreGrilleHebdomadaireGHR(d, Planning); });
    add(PlanningAnnuel, OuvrePlanningAnnuelSalarie);
    add(CalendrierSalarie, GHRCAL_OuvreCalendrierSalarie);
    add(HeuresDesMarques, [](const DemandeSalarie& d) { generateHeuresDesMarques(d, Reelle); });
    add(PlanningDesMarques, [](const DemandeSalarie& d) { generateHeuresDesMarques(d, Planning); });
    add(ModeleDesMarques, changeLePlanningDesMarques);
    add(EvenementDesMarques,
        [](const DemandeSalarie& d) { enterForMarked(d, d.genre == GenreListe::Planning); });
    registerEmployeeModule({PageSalarie::Calendrier},
                           {.ecran = [](int) { return 588; },
                            .cree =
                                [](const DemandeModule& demande) {
                                    const File<F_SAL> salarie = openFile<F_SAL>();
                                    readRecord(salarie, demande.salarie.NoEnreg);
                                    return createCalendrierSalarie(
                                        {.salarie = salarie, .consultation = demande.consultation});
                                }});
}

DayNumber firstDayOfMonth()
{
    return SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
}

void declareSamples()
{
    const auto onEmployee = [](EmployeeAction open) {
        return [open] {
            const File<F_SAL> salarie = openFile<F_SAL>();
            SPREMIERE(salarie, 1);
            open({.salarie = salarie});
        };
    };
    for (const auto& [ecran, action] : {std::pair(569, ActionSalarie::Temps),
                                        {949, ActionSalarie::FeuilleDAbsences},
                                        {1095, ActionSalarie::GrilleHeures},
                                        {899, ActionSalarie::GrillePlanning},
                                        {1021, ActionSalarie::PlanningAnnuel},
                                        {588, ActionSalarie::CalendrierSalarie}})
        declareScreenSample(ecran, onEmployee(*findEmployeeAction(action)));
    declareScreenSample(1048, showGenerateur);
    declareScreenSample(585, GHR_LanceCalendrierSociete);
    declareScreenSample(156, Calend_MenuCalendrier);
    declareScreenSample(153, 156, {.number = 202});
    declareScreenSample(154, 156, {.number = 200});
    declareScreenSample(581, 588, {.number = 211});
    declareScreenSample(582, 584, {Command::Field, Commande::Creer});
    declareScreenSample(624, 588, {.number = 220});
    declareScreenSample(1228, 569, {.number = 243});
    declareScreenSample(1022, [] {
        EnsembleMarques marques;
        marques.add(1);
        changeLePlanningDesMarques({.marques = &marques});
    });
    for (const auto& [ecran, grille] : {std::pair(885, 1), {886, 2}})
        declareScreenSample(ecran, [grille = grille] {
            metsAuMenu(grille, true);
            GRS_G_Entree(placeAuMenu(grille).value_or(0));
        });
    declareScreenSample(584, [] { showJoursDuCalendrier(0, firstDayOfMonth()); });
    declareScreenSample(583, [] { editJour(0, firstDayOfMonth()); });
    for (const auto& [ecran, nature] : {std::pair(570, "1100"), {1132, "0110"}})
        declareScreenSample(ecran, onEmployee([nature = nature](const DemandeSalarie& demande) {
                                ContexteStandard apart;
                                SalarieMontre montre(apart, demande);
                                F_GHRSAL evenement;
                                evenement.NE_CodeNature = nature;
                                evenement.EV_PeriodeDebut = evenement.EV_PeriodeFin =
                                    evenement.EV_DateValidite = firstDayOfMonth();
                                int pas = 0;
                                editEvenement(
                                    montre, evenement, evenement, [](int) { return false; }, pas);
                            }));
}

} // namespace

void registerWorkingTime()
{
    registerMainCommands();
    registerListActions();
    declareSamples();
}

} // namespace ravo
