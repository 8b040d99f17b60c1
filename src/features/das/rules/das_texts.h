// The texts of data/messages/das.txt that the code calls by their numbers.
#pragma once

namespace ravo::das_texts {

namespace Texte {
enum : int {
    SansSalarie = 594,
    NonPrepares = 6601,
    LectureIncomplete = 6602,
    RienADeclarer = 6603,
    MontantTropLong = 6604,
    Emetteur = 6605,
    SalariesNonDeclares = 6606,
    HonorairesNonDeclares = 6607,
    FicheDisparue = 6608,
    DateNonNotee = 6609,
    Preparation = 6610,
    Prepares = 6616,
    Ecrit = 6617,
    EtapeAPreparer = 6618,
    EtapeAEcrire = 6619,
    EtapePreparee = 6620,
    EtapeEcrite = 6621,
    MoisOuvert = 6622,
    EtapeCorrigee = 6623,
    BlocsComplets = 6624,
    BlocsCourts = 6625,
    RienASignaler = 6626,
    CaisseNonPreparee = 6630,
    EtablissementNonPrepare = 6631,
    SansMontant = 6632,
    CaissePreparee = 6633,
    AutreDeclaration = 6634,
    CaisseEcrite = 6635,
    SansEtablissement = 6636,
    AutreAnnee = 6637,
    TitreDAS = 6646,
    SupportSuivant = 6647,
    SuiteNonEcrite = 6648,
    Remarques = 6670, // in the order of RemarqueDAS
};
} // namespace Texte

// A message of several screens.
constexpr int OperationEchouee = 6611;

// The data of the files that an anomaly may name.
namespace Zone {
enum : int {
    Siren = 660,
    Siret = 661,
    Naf = 662,
    RaisonSociale = 663,
    Commune = 664,
    Bureau = 665,
    Urssaf = 666,
    Activite = 667,
    SectionAT = 668,
    BaseAT = 669,
    Heures = 670,
    HeuresHebdo = 671,
    NumeroSecu = 672,
    Nom = 673,
    CodePostal = 674,
    Emploi = 675,
    Presence = 676,
    Mois = 677,
    BasePlafonnee = 678,
    EffectifMoyen = 679,
    NonDeduitNegatif = 680,
    Prenom = 682,
    CodeInsee = 683,
    NomDeNaissance = 685,
    Prenoms = 689,
    NomUsage = 690,
    Institution = 761,
    Contrat = 762,
    DebutPeriode = 763,
    FinPeriode = 764,
    NumeroEtablissement = 766,
    CategorieProfessionnelle = 768,
    MotifEntree = 770,
    DatesPresence = 771,
    MotifSortie = 772,
    SalaireTotal = 775,
    Rue = 954,
    Situation = 958,
    BureauAT = 967,
};
} // namespace Zone

namespace Anomalie {
enum : int {
    MontantsNegatifs = 659,
    NonRenseignee = 691,
    EgaleAuCas = 861,
    RegimeSansCas = 862,
    RegimeAvecCas = 863,
    CasNegatifs = 864,
    NomIncorrect = 865,
    OrdreIncorrect = 867,
    RisqueIncorrect = 936,
    TauxAT = 937,
    AnneeDeNaissance = 940,
    CodeIncorrect = 941,
    ChiffreDansLaCommune = 944,
    MajIdentifiant = 948,
    CodeDirigeant = 949,
    PeriodeInversee = 956,
    Sexe = 983,
    TiretDouble = 984,
};
} // namespace Anomalie

} // namespace ravo::das_texts
