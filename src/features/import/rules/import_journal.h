// What an import has to say, kept until its transaction is over.
#pragma once

#include "features/import/rules/parameters.h"

#include <QString>

#include <set>
#include <vector>

namespace ravo {

// The texts are "RAP<nnn>".
namespace ErreurImportation {
enum : int {
    DefinitionInconnue = 10,
    PasDesHeuresSup = 14,
    CodeGRH = 120,
    EtapeInconnue = 121,
    DossierSansIntitule = 122,
    Inscription = 128,
    Departement = 129,
    SalarieInconnu = 132,
    RubriqueInconnue = 133,
    Constante = 134,
    Matricule = 135,
    Valeur = 136,
    Etablissement = 137,
    Service = 139,
    UniteInconnue = 140,
    Categorie = 141,
    MotifAbsence = 144,
    MotifDepart = 145,
    NatureContrat = 146,
    Modele = 149,
    CleInvalide = 158,
    CleAbsente = CleInvalide,
    DejaCloture = 151,
    PasUnCumul = 152,
    DateAVenir = 153,
    SectionInconnue = 154,
    BeneficiaireInconnu = 157,
    OrdreDesDates = 159,
    FormuleDeRubrique = 160,
    CaisseInconnue = 161,
    TypeDeConstante = 163,
    PasUneCotisation = 165,
    SensDeRubrique = 166,
    TypeDeRubrique = 167,
    CodeTropLong = 168,
    SuiteSansConstante = 169,
    CodeDeCaisse = 170,
    CaisseDeLaLigne = 171,
    FormeInvalide = 172,
    ConstanteDuPlan = 173,
    CodeDeConstante = 174,
    OperandeInconnu = 175,
    SuiteSeule = 177,
    NatureEvenement = 185,
    Affectation = 188,
    DateEvenement = 187,
    AffectationIncomplete = 190,
    BadgeInconnu = 193,
    SalarieVerrouille = 200,
    FormeConservee = 202,
    TypeDeVentilation = 184,
    RubriqueInactive = 195,
    SemaineInconnue = 196,
    NumeroDeBanque = 203,
    PasUnCollectif = 207,
    RangDOrganisme = 204,
    CleRibCorrigee = 205,
    CibleDAction = 210,
    ElementInconnu = 211,
    CodeDucsInconnu = 928,
    QuestionInconnue = 212,
    NumeroDeChoix = 214,
    QuestionDifferente = 217,
    ActionDifferente = 218,
    TypeDElement = 222,
    JournalInconnu = 223,
    SansVentilation = 227,
    PasUnBrut = 235,
    SectionEnDouble = 236,
    PlanInconnu = 240,
    PlanDAutreChose = 242,
    ReponseImpossible = 243,
    QuestionInactive = 244,
    MaximumRefuse = 245,
    ContratInconnu = 247,
    SansFormule = 248,
    NonImportable = 249,
    EvenementDouble = 250,
    CompetenceInconnue = 257,
    HorsDesBornes = 258,
    SessionInconnue = 259,
    ExerciceClos = 260,
    AutreCompetence = 256,
    DeuxCaracteristiques = 262,
    NiveauInterdit = 263,
    DroitManquant = 264,
    DateDeParticipation = 265,
    PartNulle = 266,
    OrdreDeRubrique = 269,
    OrdrePris = 270,
    RangClassification = 275,
    TypeDeRubriqueAbsent = 277,
    BaseInconnue = 278,
    PasUnArret = 283,
    MontantInconnu = 288,
    // Ours.
    SalarieConserve = 900,
    MoisClos = 901,
    BulletinPlein = 902,
    CleSecu = 903,
    LigneSansCle = 904,
    EcritureRefusee = 905,
    SansValeur = 906,
    FicheConservee = 907,
    FicheVerrouillee = 908,
    CleIBAN = 909,
    StageInconnu = 910,
    PosteInconnu = 911,
    QuestionReservee = 912,
    ReponseDuBulletin = 913,
    PartsIncompletes = 914,
    NumeroAnnexe = 915,
    ArretEnConflit = 916,
    EcritureAbsente = 917,
    ParticipantInconnu = 918,
    PlanningInconnu = 919,
    HeuresCalculees = 920,
    ParametreFige = 921,
    SansFinancement = 922,
    SansCadre = 923,
    SansSalaire = 924,
    RattachementInconnu = 925,
    CleRib = 926,
    SommeSansCumul = 927,
    ContactInconnu = 929,
    MatriculeEnDouble = 930,
    SansPlafond = 931,
};
} // namespace ErreurImportation

struct JournalImportation {
    int ligne = 0; // the one being read
    QString cle;

    int lues = 0;
    int crees = 0;
    std::set<int> refusees;
    std::vector<LigneImportation> lignes;
    bool echec = false; // a write failed: everything must be undone

    void note(LigneImportation::Genre genre, const QString& message, const QString& colonne = {});
    void refuse(const QString& message) { note(LigneImportation::Refus, message); }
};

} // namespace ravo
