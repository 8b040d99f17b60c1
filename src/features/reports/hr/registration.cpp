#include "features/reports/hr/registration.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/reports/hr/events/calendar_report.h"
#include "features/reports/hr/events/planning_reports.h"
#include "features/reports/hr/post_history.h"
#include "features/reports/hr/reference_reports.h"
#include "features/reports/hr/skills/interview_reports.h"
#include "features/reports/hr/skills/post_reports.h"
#include "features/reports/hr/skills/skill_reports.h"
#include "features/reports/hr/trade_reports.h"
#include "features/reports/hr/training/participation_list.h"
#include "features/reports/hr/training/participation_reports.h"
#include "features/reports/hr/training/report_kinds.h"
#include "features/reports/hr/training/wish_reports.h"
#include "features/time/parameters/natures.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

void choisitNaturesExclues(TObjetEdition& edition)
{
    const auto natures = openFile<F_GHR>();
    QStringList codes;
    for (const F_GHR& nature : records(natures, 1)) {
        if (edition.exclus->contains(nature.NoEnreg))
            codes << nature.NE_Code;
    }
    GHR_M_ExclutDesNatures(codes, {});
    for (const F_GHR& nature : records(natures, 1))
        edition.exclus->set(nature.NoEnreg, codes.contains(nature.NE_Code.text()));
    edition.selectionModifiee();
}

} // namespace

void registerStaffReports()
{
    ChoisitNaturesExclues = choisitNaturesExclues;
    using namespace GenreEdition;
    enum Ecran {
        Postes = 5409,
        Batiment,
        Certificat,
        ListeEvenements,
        Lettre,
        PlanningSalaries,
        BordereauTemps,
        Feuille,
        Tableau,
        CalendrierSalaries
    };
    registerReport(
        407, {HistoriqueDesPostes, Postes, 0, "HisPos", fabriqueDe<TObjetHistoriqueDesPostes>});

    enum { EcranDesCumuls = 5819, EcranDesTablesDePrets = 5820, EditionDesTablesDePrets = 5803 };
    registerReport(
        {.numero = 152, .travaux = {Travail::LectureDuPlan}},
        {Constantes, EcranDesCumuls, 0, "CUMULSCST", fabriqueDe<TObjetEditionConstantes>});
    // Whoever may print the types of loans may print these tables.
    constexpr int droitTypesDePret = 1104;
    enregistreEdition({TablesDesPrets, EcranDesTablesDePrets, droitTypesDePret, "TABLEPRET",
                       fabriqueDe<TObjetEditionPrets>});
    const auto ouvreTables = [] { LanceEditionParNumero(TablesDesPrets); };
    registerCommand({.numero = EditionDesTablesDePrets,
                     .prealables = {Prealable::Societe},
                     .run = ouvreTables,
                     .droit = droitTypesDePret});
    declareScreenSample(EcranDesTablesDePrets, ouvreTables);

    enum EcranCarrieres {
        EcranCompetences = 1217,
        EcranPostes = 1218,
        EcranRecherche = 7004,
        EcranPostesVacants,
        EcranSansEntretien,
        EcranEntretiens,
        EcranFichesEntretiens
    };
    const std::pair<int, DescriptionEdition> careers[] = {
        {402, {EntretiensSuivi, EcranEntretiens, 0, "EntSui", fabriqueDe<TObjetEntretiens>}},
        {404,
         {CompetencesAcquises, EcranCompetences, 0, "CompSui",
          fabriqueDe<TObjetEditionCompetencesAcquises>}},
        {405,
         {CompetencesRequises, EcranPostes, 0, "ComPoste",
          fabriqueDe<TObjetEditionCompetencesRequises>}},
        {406, {SansEntretien, EcranSansEntretien, 0, "SansEnt", fabriqueDe<TObjetSansEntretien>}},
        {425,
         {RechercheDeCompetences, EcranRecherche, 0, "RecSalS",
          fabriqueDe<TObjetCompetencesRecherche>}},
        {452, {PostesVacants, EcranPostesVacants, 0, "PosVac", fabriqueDe<TObjetPostesVacants>}},
        {403,
         {GenreEdition::Entretiens, EcranFichesEntretiens, 0, "EntEva",
          fabriqueDe<TObjetEntretiens>}},
    };
    for (const auto& [commande, description] : careers)
        registerReport(commande, description);

    const std::pair<int, DescriptionEdition> trade[] = {
        {428, {CertificatBTP, Certificat, 0, "dnacp", fabriqueDe<TObjetBTPCongesPayes>}},
        {429, {EtatAnnuelBTP, Batiment, 0, "ETATBTP", fabriqueDe<TObjetBTPEtatAnnuel>}},
        {430, {HistoriqueBTP, Batiment, 0, "HISTBTP", fabriqueDe<TObjetEditionHistoriqueBTP>}},
    };
    for (const auto& [commande, description] : trade)
        registerReport({.numero = commande,
                        .libelle =
                            [commande] {
                                return SocieteCourante && parametresPaie().PP_DossierBTP
                                           ? programText(QString("BTP%1").arg(commande))
                                           : QString();
                            }},
                       description);

    const std::pair<int, DescriptionEdition> time[] = {
        {368, {Positions, PlanningSalaries, 0, "EvtPOS", fabriqueDe<TObjetEvtPOS>}},
        {369, {BordereauDesTemps, BordereauTemps, 0, "EvtBors", fabriqueDe<TObjetEvtBor>}},
        {370, {FeuilleDeTemps, Feuille, 0, "EvtFeus", fabriqueDe<TObjetEvtFeu>}},
        {371, {TableauDeBord, Tableau, 0, "EvtTBorc", fabriqueDe<TObjetEvtTaBor>}},
    };
    for (const auto& [commande, description] : time)
        registerReport({.numero = commande, .travaux = {Travail::Planning}}, description);
    const std::pair<int, DescriptionEdition> events[] = {
        {541, {GenreEdition::Absences, Lettre, 0, "EVLETTRE", fabriqueDe<TObjetLettreAbsences>}},
        {498, {Calendrier, CalendrierSalaries, 0, "CALENDRIER", fabriqueDe<TObjetCalendrier>}},
        {330, {Evenements, ListeEvenements, 0, "EVSTD2", fabriqueDe<TObjetEvStd>}},
    };
    for (const auto& [commande, description] : events)
        registerReport(commande, description);
    enum EcranDeFormation { Suivies = 7269, Souhaites, Analyse, EcranPasseport = 7273, SuiviesDIF };
    namespace Edition = EditionFormation;
    const std::pair<int, DescriptionEdition> training[] = {
        {269, {Participants, Suivies, 0, "FORMSUIVIES", fabriqueDe<TObjetEditionParticipants>}},
        {274, {Convocations, SuiviesDIF, 0, "FORMDIF", fabriqueDe<TObjetEditionParticipants>}},
        {271, {Formations, Analyse, 0, "FORMANALYSE", fabriqueDe<TObjetFormation>}},
        {273,
         {Edition::Passeport, EcranPasseport, 0, "FORMPASSEPORT",
          fabriqueDe<TObjetEditionPasseportFormation>}},
        {270, {Edition::Souhaits, Souhaites, 0, "SOUHAITS", fabriqueDe<TObjetSouhaits>}},
        {272, {Edition::SuiviDesSouhaits, Souhaites, 0, "SOUHAITS", fabriqueDe<TObjetSouhaits>}},
        {275,
         {Edition::SouhaitsDesEntretiens, Souhaites, 0, "SOUHAITS", fabriqueDe<TObjetSouhaits>}}};
    for (const auto& [commande, description] : training)
        registerReport(commande, description);
    registerEmployeeAction(ActionSalarie::PasseportFormation, [](const DemandeSalarie& demande) {
        LanceEditionParNumero(Edition::Passeport, int(demande.salarie->NoEnreg));
    });
    constexpr int ecranDesListes = 9201;
    constexpr int droitDesListes = 19300;
    enregistreEdition(
        {FormationsGA, ecranDesListes, droitDesListes, "", fabriqueDe<TObjetEditionGAFormation>});
    declareScreenSample(ecranDesListes, [] { LanceEditionParNumero(FormationsGA, 1); });

    const std::pair<int, int> variants[] = {{300, TObjetEvStd::AuChoix},
                                            {331, TObjetEvStd::HeuresSup},
                                            {332, TObjetEvStd::Repos},
                                            {333, TObjetEvStd::ParAffectation},
                                            {334, TObjetEvStd::ParGroupeDeNatures},
                                            {335, TObjetEvStd::Automatiques},
                                            {411, TObjetEvStd::Absences},
                                            {496, TObjetEvStd::AbsencesPrevues}};
    for (const auto& [commande, variante] : variants)
        registerCommand(
            {.numero = commande, .prealables = {Prealable::Societe}, .run = [commande, variante] {
                 LanceEditionParNumero(Evenements, variante, commande);
             }});
}

} // namespace ravo
