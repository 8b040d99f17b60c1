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
    PeriodeFormationInconnue = 123,
    ExonerationInconnue = 126,
    BasePlafonneeInconnue = 127,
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
    CompteAuxiliaireInconnu = 150,
    DejaCloture = 151,
    PasUnCumul = 152,
    DateAVenir = 153,
    SectionInconnue = 154,
    BeneficiaireInconnu = 157,
    CleInvalide = 158,
    CleAbsente = CleInvalide,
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
    BaremeInconnu = 178,
    OrganismeFormationInconnu = 179,
    DomaineInconnu = 180,
    ThemeInconnu = 181,
    ObjectifInconnu = 182,
    TypeDeVentilation = 184,
    NatureEvenement = 185,
    DateEvenement = 187,
    Affectation = 188,
    AffectationIncomplete = 190,
    GroupeInconnu = 192,
    BadgeInconnu = 193,
    RubriqueInactive = 195,
    SemaineInconnue = 196,
    SalarieVerrouille = 200,
    CerfaInconnu = 201,
    FormeConservee = 202,
    NumeroDeBanque = 203,
    RangDOrganisme = 204,
    CleRibCorrigee = 205,
    PasUnCollectif = 207,
    CibleDAction = 210,
    ElementInconnu = 211,
    QuestionInconnue = 212,
    NumeroDeChoix = 214,
    QuestionDifferente = 217,
    ActionDifferente = 218,
    ModeleSemaineInconnu = 219,
    HeuresSupInconnues = 220,
    TypeDElement = 222,
    JournalInconnu = 223,
    SansVentilation = 227,
    CompteGeneralInconnu = 228,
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
    PaysInconnu = 251,
    DestinataireInconnu = 252,
    BaseSpecifiqueInconnue = 253,
    SommeIsoleeInconnue = 254,
    AutreCompetence = 256,
    CompetenceInconnue = 257,
    HorsDesBornes = 258,
    SessionInconnue = 259,
    ExerciceClos = 260,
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
    EmploiInseeInconnu = 290,
    CodeDucsInconnu = 928,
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
    EmbaucheChangee = 932,
    SansRubrique = 933,
    ValeurRemplacee = 934,
};
} // namespace ErreurImportation

QString texteErreur(int erreur);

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
