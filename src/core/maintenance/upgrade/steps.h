// The steps of an upgrade that are more than one assignment for each record: see version_steps.cpp,
// which says when each runs. All of them answer false when the run must stop.
#pragma once

#include "core/database/dictionary.h"

#include <span>

namespace ravo {

namespace upgrade {

// What a version did to the data, or a part of it.
struct Etape {
    int version;
    bool (*run)();
};

// Versions 16 to 168, in order.
std::span<const Etape> etapesDesFichiersPropres();

// What the company was when the run began.
struct Depart {
    int version = 0; // 170 for "1.70"
    // Code tables beyond it come from the standard plan, and have today's codes already.
    RecordNumber dernierCode = 0;
};
Depart& depart();

// --- Payroll parameters, items, constants, cumuls and groups
bool constantesDeCumulEtDeRubrique();
bool VER_X_OptionsConstantesNatures();
bool VER_X_CopieCumul81Vers121();
bool VER_X_CumulsNetsP_NET();
bool VER_X_DernierNumeroOrdreAssedic();
bool VER_X_MaxiRubriquesBulletins();
bool VER_X_TypeBulletinParametres();
bool VER_X_DrapeauxAffectations();
bool groupesDesParametres();
bool VER_XKQ_ConstantesRubrique();
bool VER_XKQ_ConstantesCumul();
bool VER_XKQ_EnsemblesDAS();
bool VER_XKQ_EnsemblesParametresPaie();
bool VER_XKQ_ConstantesCongesPlafond();
bool VER_XKQ_DefinitionsMontants();
bool VER_XKQ_GroupesConstantes();
bool VER_XKQ_GroupesQuestions();
bool VER_XKQ_CreeGroupesQuestions();
bool VER_XKQ_Cumul68();

// --- Employees and their histories
bool VER_X_PostesEtInfosDADSU();
bool VER_X_DatesDebutHistoriques();
bool VER_X_DevisesSaliv();
bool VER_X_InfosSalivA();
bool VER_X_IdentifiantsEpargne();
bool VER_X_DIFSalaries();
bool VER_X_ContratsPrevoyance();
bool VER_X_AutresInfosDADSU();
bool VER_X_MotifsChangement();
bool VER_XKQ_PrevoyanceSalarieDADSU();
bool VER_XKQ_NomsEtSituationDADSU();
bool VER_XKQ_NettoieChangements();
bool VER_XKQ_SituationPersonnel();
bool VER_XKQ_MotifsChangement();
bool VER_XKQ_CategoriesPrevoyance();
bool VER_XKQ_MotifsChangement206();
bool VER_XKQ_LibellesPopulation();
bool VER_XKQ_HierarchieEmploiType();
bool VER_XKQ_NaturePrevoyance();
bool VER_XKQ_Personnel209();
bool VER_XKQ_HistoSalaire209();

// --- Establishments, funds, declarations, banks, code tables, alerts
bool VER_X_HeuresEffectivesDAS();
bool VER_X_MontantsEDITables();
bool VER_X_EtablissementDeclarantDUCS();
bool VER_X_EtablissementDeposant();
bool VER_X_PaysEtablissements();
bool VER_X_EmetteursDAS();
bool VER_X_CodesPrevoyance();
bool VER_XKQ_CodesRubriques197();
bool VER_XKQ_ConditionsTravail();
bool VER_XKQ_CodesDUCS();
bool VER_XKQ_CodesCSC();
bool VER_XKQ_CodeClientEtablissements();
bool VER_XKQ_Alertes();
bool VER_XKQ_PaysBanques();
bool VER_XKQ_IdentitesBancaires();
bool VER_XKQ_CodesAffectations();
bool VER_XKQ_NaturesOrganismes();
bool VER_XKQ_CodesDADSUTables();

// --- Working time
bool VER_X_ParametresGHRParDefaut(bool reprise);
bool VER_X_DeplaceCumulControle31();
bool VER_X_ArrondisEtBasesNatures();
bool natures185();
bool VER_X_ValeursEvenements();
bool VER_X_IdentifiantsValeursEvenements();

// --- Training, careers and skills
bool VER_X_ParametresGCCParDefaut();
bool VER_X_CompetencesSalaries();
bool VER_X_SouhaitsEtEffectifs();
bool VER_X_NaturesAbsenceFormation();
bool VER_X_NaturesCoutsStages();
bool VER_X_NaturesCoutsFormations();
bool VER_XKQ_CoutsParticipants();
bool VER_XKQ_HistoriqueSouhaits();
bool VER_XKQ_NaturesCoutsFormation();

} // namespace upgrade
} // namespace ravo
