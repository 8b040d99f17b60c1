// The NoFonction of the fields of data/screens/employees/record. The label of a code has the number
// of its field, in group 200.
#pragma once

namespace ravo::ChampFiche {

enum : int {
    // Identity and addresses
    Matricule = 3,
    NomDeNaissance = 11,
    Commune = 12,
    Confidentialite = 13,
    SecondeCommune = 14,
    CleSecu = 16,
    Nationalite = 20,
    CommuneSecu = 23,
    PartDuNumeroSecu = 24,
    CommuneDuLieu = 34,
    AutreLieu = 52,
    PaysDeNaissance = 77,
    TitreDeSejour = 137,
    ChoixAdresse = 159,
    Prenom = 174,
    PaysDuLieu = 180,
    Pays = 181,
    CleEpargne = 400,

    // Fields that others depend on, and that have no rule of their own
    Garde = 21,
    RegimeUnique = 183,
    Redessine = 199,

    // Entry and departure
    EntreeProfession = 19,
    DateAnciennete = 29,
    Embauche = 30,
    MotifDepart = 31,
    Etablissement = 32,
    TypeEntree = 33,
    SortieEtablissement = 37,
    ASupprimer = 38,
    Depart = 50,
    EntreeEtablissement = 51,
    AncienneteEtablissement = 162,
    AnciennetePoste = 163,
    AncienneteSociete = 165,
    ApresDepart = 210,
    AttestationTransmise = 212,

    // Contract and post
    Poste = 17,
    EntreePoste = 39,
    NatureContrat = 41,
    Convention = 42,
    PremiereUnite = 43,
    SortiePoste = 47,
    FinContrat = 48,
    FinEssai = 49,
    DebutContrat = 56,
    FonctionEntreprise = 57,
    Planning = 62,
    CodeEmploi = 144,
    StatutProfessionnel = 167,
    EmploiType = 204,
    PremierRole = 205,
    NiveauHierarchique = 209,
    RegimeChomage = 251,
    EmploiAide = 256,
    Classification = 291,
    NumeroCaisseConges = 1253,
    CaisseConges = 1254,

    // Leave, health and national service
    DebutArret = 35,
    FinArret = 36,
    MotifArret = 40,
    PremiereDateDeConges = 71,
    DerniereDateDeConges = 76,
    TauxAccident = 122,
    DateInaptitude = 123,
    AccidentMortel = 124,
    DetailAccident = 125,
    DetailHandicap = 126,
    DebutService = 131,
    SituationMilitaire = 134,
    FinService = 136,

    // Declarations
    SectionElection = 61,
    SortieDAS1 = 90,
    SortieDAS2 = 91,
    OptionDeduction = 92,
    EntreeDAS2 = 93,
    EntreeDAS1 = 94,
    MoisEffectif = 96,
    ModaliteFrais = 111,
    CodeInsee = 145,
    AutreEtablissement = 157,
    CategorieProfessionnelle = 160,
    RegimeBase = 166,
    PremierRisque = 184,
    ConditionIrcantec = 188,
    FonctionIrcantec = 189,
    DateChangement = 194,
    DebutIrcantec = 198,
    MotifChangement = 290,
    DureeMaladie = 600,
    DureeTravail = 601,
    DureeChomage = 602,
    UniteDeDuree = 603,
    SalaireMoyen = 605,
    PeriodeLibre = 1000,

    // Construction industry
    PeriodeTravail = 175,
    QualificationBTP = 176,
    QualificationGaz = 178,
    DateQualificationGaz = 179,
    Metier = 191,

    // Payment
    TypeDeSalaire = 152,
    BanquePayeuse = 82,
    SecondeBanque = 83,
    PartEnTaux = 169,
    CompteDeLaPart = 170,
    ChoixDuCompte = 172,
    PartVersee = 604,

    // Only shown
    NumeroInterne = 164,
    CodeDeCumul = 1001,
    CodeDeValeur = 1002,

    // Counts of the sub-files
    NombreEnfants = 22,
    NombreEmployeurs = 63,
    NombrePermis = 133,
};

} // namespace ravo::ChampFiche
