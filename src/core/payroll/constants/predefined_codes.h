// The numbers of the predefined values (CT_CodeOperateur of a constant of that kind). "Sub" marks
// those that CT_Operande1 refines; a "First" starts a run of consecutive numbers.
#pragma once

namespace ravo::Predefinie {

enum Code {
    Anciennete = 1, // sub: company, profession
    BrutCongesPrecedent = 2,
    CongesRestants = 3,
    CongesAcquis = 4,
    SoldeRepos = 5,
    Niveau = 6,
    Indice = 7,
    Coefficient = 8,
    HoraireDuModele = 9,
    BrutAbattu = 10,
    Cumul2Abattu = 11,
    Cumul1Abattu = 12,
    FirstTranche = 13, // 9, as montantTranche() numbers them
    Categorie = 22,
    DateEntree = 23, // sub: company, profession
    DateDepart = 24,
    DernierArret = 25,
    DateNaissance = 26,
    FirstNaissanceEnfant = 27, // 8
    DateDeTravail = 35,
    MoisDePaie = 36,
    NombreEnfants = 37,
    SituationFamiliale = 38,
    Departement = 39,
    DateDePaie = 40,
    DateDeCloture = 41,
    // sub: pay date, start and end of the period, of the run on events, of the days still to pay
    DatesDuCalcul = 42,
    Etablissement = 43,
    SemaineDePaie = 44,
    DeductionTVA = 45, // sub: the part that the establishment owes of the tax on wages,
                       // of that for apprenticeship, of the contribution to training; then its
                       // town's rate of the mobility levy
    Effectif = 46,
    TypeDeSalaire = 47,
    TauxAbattement = 48,
    TauxAT = 49, // sub: the rate, its number
    Age = 50,
    MoisPayes = 51,
    RangDuMois = 52,
    CongesAcquisPrecedents = 53,
    NaissanceEnfant9 = 54,
    NaissanceEnfant10 = 55,
    VisiteMedicale = 58, // sub 1
    DatePermis = 59,     // sub 1 to 5
    Service = 60,
    Unite = 61,
    SalaireMinimum = 62,
    AncienneteEtablissement = 63,
    AnciennetePoste = 64,
    BulletinModele = 65,
    FirstDateConges = 66, // start and end of 3 periods
    EntreeEtablissement = 72,
    SortieEtablissement = 73,
    EntreePoste = 74,
    SortiePoste = 75,
    FirstDateArret = 76, // start and end of 3 stoppages
    CongesSupplementaires = 82,
    Samedis = 83,
    CategorieProfessionnelle = 84,
    FirstDateDAS = 85, // start and end of 2 periods
    SalaireAnnuel = 89,
    FirstDebutEmployeur = 90, // 5 other employers
    FirstFinEmployeur = 95,   // 5
    FirstBrutEmployeur = 100, // 5
    NombreDeMois = 105,
    LieuDifferent = 106,
    TravailleurHandicape = 107,
    TauxInvalidite = 108,
    MoisClotureConges = 109,
    DebutContrat = 110,
    FinContrat = 111, // sub 1: the end that a fixed-term contract had at first
    FinEssai = 112,
    Convention = 113,
    NatureContrat = 114,
    TypeEntree = 115,
    MotifDepart = 116,
    EnfantsACharge = 117,
    DateAnciennete = 118,
    FirstTypeArret = 119, // 3
    Nationalite = 122,
    SalaireParticipation = 123,
    MontantParticipation = 124,
    SalaireParticipationBorne = 125,
    Civilite = 126,
    Sexe = 127,
    EtatDePaie = 128,
    FirstBilanArret = 129, // 3; these and the next four are codes of the social report
    BilanMotifDepart = 132,
    BilanNatureContrat = 133,
    BilanTypeEntree = 134,
    BilanNationalite = 135,
    ModaliteActivite = 136,
    Evenement = 137,      // sub
    TotalControle = 138,  // sub: type, index, value, day
    EnfantACharge = 139,  // sub: the child
    TempsDeTravail = 140, // sub
    Astreinte = 141,      // sub: its type, the value of the event
    ZoneLibre = 142,      // sub
    HoraireCollectif = 143,
    Prets = 144,         // sub: MontantPret
    Divers = 145,        // sub
    Paiement = 150,      // sub; training too
    ValeurDuJour = 200,  // sub: EtatEvenements::Valeur, then the planned break
    CompteurLibre = 201, // sub: the counter; CT_Operande2: its value
};

} // namespace ravo::Predefinie
