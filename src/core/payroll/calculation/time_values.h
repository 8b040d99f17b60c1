// What the numbers of working time stand for in the plan: `predefinie 140 N` in data/plan/, and the
// values of an event.
#pragma once

namespace ravo {

enum SubEvenement {
    Debut = 0,
    Fin,
    HeureDebut,
    HeureFin,
    Valeur,
    ParJour,
    Nature,
    ApresMidi,
    Matin,
    JoursIndemnises,
    ModeleDuJour, // then the hours worked, the break, the span, and the six times of that day
    PauseDuJour = 12,
    Planning = 20,
    JoursPositifs,
    JoursNegatifs,
    DebutArretInitial,
    PremierJourTravaille, // that the employee would have worked, from its start on
    JourDeReprise,        // and after its end
    JoursRendus,          // of the absence whose hours it gives back
    HeuresDeSesJours,     // though it may take only a part of them
    HeuresDesMoisPasses,  // then as many hours of the open month as cost the same
    MemesHeuresAuPrixDuMois,
    JoursOuvrablesDuConge,
    HeuresDuContratPassees, // of the months already paid, whose first day comes next
    PremierMois,
    PartDesMoisPasses, // of its calendar days
    HeuresDuConge,
    MoisDAbsence, // of the leave year
    HeuresDeLAnneeDeCongesPassee,
    JoursDeLAbsence,
    JoursSansPaie,      // of them, those that lower the ceiling
    HeuresDIntemperies, // to pay of those that the weather takes
    DateValeur = 50,
    DateValidite,
};

enum SubTempsDeTravail {
    TypeDeSalarie = 0,
    TypeConjoint,
    HeuresSupAnnuelles,
    DernierEnregistrement,
    DernieresHeuresSup,
    DernierRepos,
    DebutDuMois,
    FinDuMois,
    DebutDeLAnnee,
    FinDeLAnnee,
    AnneeDePaie,
    ContratCourant,
    Fonction,
    CoefficientFonction,
    TypeDeContrat,
    AlsaceMoselle,
    PartDeLEmployeur,  // of his yearly pay, in %: a leave fund pays the rest
    HeuresDuMois = 20, // that the salary pays in the month of the payslip's first day: the planned
                       // ones, unless it has absences and weeks without hours
    HeuresAPayer,      // on the days that the payslip pays
    JoursAPayer,       // those of them that have hours
    SuitUnPlanning,
    SemainesDeConges, // up to the last day that the payslip pays; with a CT_Operande2, of his
                      // contract
    HeuresTapees,     // 1 for who is paid by the hour
    AncienContrat,    // 1 if this year has payslips of it
    HoraireDAvant,    // that his contract had on the eve of the payslip's month
    NombreTape,       // on the item of the payslip that CT_Operande2 numbers
    JoursDuForfait,   // of a year, 218 at most, which is also that of whoever has none
    PartDuForfait,    // that they are of a full time; 1 for whoever has none
    PartDeLHoraire,   // that he works, paid by the hour; 1 for others. partApprise() for a
                      // CT_Operande2
    PremierBulletin,  // its day: of the first closed payslip that has the contribution of
                      // CT_Operande2
    SansChomage, // 2 for who has no unemployment insurance, as an officer without a contract; 1 for
                 // who only lacks the guarantee of salaries
    SemainesDAbsence,        // of SemainesDeConges, those of absences that feed cumul CT_Operande2
    PerduApresLeDepart,      // salairePerduApresLeDepart(), of the hours of cumul CT_Operande2
    HeuresDuTempsPlein,      // that his contract is all or a part of
    HeuresSupReprises,       // heuresSupDuContratReprises(), of CT_Operande2 months
    PartTaxeeDesArrets = 40, // partDesDeuxPremiersMois()
    HeuresSousLeDixieme,     // of past months, of the hours that feed cumul CT_Operande2
    PartSaisissable = 45,    // partSaisissable()
    CongesDHiver,            // joursDeFractionnement(), unless others were typed
    SansTrajet,              // 1 for a month of estSansTrajet()
    ResteDesClotures = 56,   // of cumul CT_Operande2, what the closed payslips left above 0
    DAutresMois,        // majorationsDAutresMois(); salaireDAutresMois() for a CT_Operande2 of 1,
                        // and salaireDesVentesDAutresMois() for 2
    AuDelaDeLaLoi = 66, // partAuDelaDeLaLoi()
    PaieSansTaxe = 70,  // of this year, in establishments that owe no tax on wages
    SmicAnnuel,         // the sum of those of the year's months
    HeuresDuPremierMai = 74, // heuresDuPremierMai()
    AbsencesPayees,          // absencesPayees(), or what they cost with a CT_Operande2
    HeuresEnRetard = 80,     // heuresPeseesEnRetard(), by the weighting table CT_Operande2
    JoursAvecRepas,          // joursAvecRepas(), of the days that the payslip pays
    RepasEnRetard,           // and what was learnt since of those that others have paid
    PremierMoisCorrige,      // of moisDesLignesDejaPayees()
    PremieresHeuresEnRetard, // premieresHeuresEnRetard(), by the weighting table CT_Operande2
    PremiersRepasEnRetard,   // RepasEnRetard, if the payslips of these months knew of no meal
    AuDelaDuPlanning,        // heuresAuDelaDuPlanning()
    EcartDesJoursRetenus,    // ecartDesJoursRetenus()
    AuDelaDuContrat,         // heuresAuDelaDuContrat()
    AuDixiemeDesSemaines,    // heuresAuDixiemeDesSemaines()
    IndemnitesArrets =
        90,               // indemnitesDesArretsGardes(), of the natures that name item CT_Operande2
    IndemnitesDuMaintien, // indemnitesDuMaintien()
    MaintienPropose,      // maintienPropose()
    MaintienDeLaLoi,      // maintienDeLaLoi()
    IndemnitesSansPerte,  // indemnitesSansPerte(), of the natures that name item CT_Operande2
    PreavisDu,            // preavisDuBulletin()
    MoisRepris,           // moisReprisDUneAnnee(), which ends CT_Operande2 months from now
    MajorationsMaintenues,   // majorationsMaintenues()
    EcartDesConges,          // ecartDesConges()
    PostesDeNuit,            // nightPosts(), by the weighting table CT_Operande2
    PostesDeNuitEnRetard,    // nightPostsLearntLate()
    PremiersPostesDeNuit,    // firstNightPostsLearntLate()
    PreavisSansConges = 110, // estInapteParAccident()
    ReposSansRepas,          // restDaysWithoutMeal()
    SansAvenant,             // partSansAvenant(), of the days that the payslip pays
    DimanchesTravailles,     // sundaysWorked(), which item CT_Operande2 pays
    FeriesTravailles,        // holidaysWorked()
    MoisDesConges,           // moisDesCongesAppris()
    MoisAvantBulletins,      // moisAvantLesBulletins(), of the leave year of his departure
    PartDuDernierMois,       // partDuDernierMois()
    ImposableReclasse,       // imposableReclasse()
    MoisApresTravail,        // moisApresSonTravail()
    HeuresHabituelles,       // partDesHeuresHabituelles(), of untaken leave for a CT_Operande2
    MajorationsPrevues,      // majorationsDUnJourDeConge()
    HeuresRattrapees,        // heuresRattrapees()
    TitresNonRepris,         // vouchersLeftToTakeBack()
    PartDesRappels,          // partDuRappel(), that CT_Operande2 numbers
    FeriesDesConges,         // feriesDUnJourDeConge()
    BrutSansConges,          // brutReprisSansConges(), of the year that goes on for a CT_Operande2
    HeuresDAvantLesConges,   // heuresTardivesDAvantLesConges()
    MoisApresSonDepart,      // moisPayesApresSonDepart()
    EnAlternance,            // 1 for an apprentice or a contrat de professionnalisation
    RappelsApresDepart,      // rappelsDejaMajores()
    CongesSansPaie,          // congesSansPaie()
    AbsencesDeLAnnee,        // partDeLAnneeEnCours()
    PlafonneRepris,          // plafonneReprisDeLAnPasse()
    ExonereRepris,           // exonereReprisDesMoisClos(), that CT_Operande2 numbers
    HoraireDAlors,           // horaireDeCesMois()
    PayeAuPointage,          // prendSesPointages()
    DebutMajorations,        // debutDesMajorations()
    PaieDUnAncienSejour,     // brutDUnAncienSejour()
    SalaireDesVentes,        // salaireDesVentes(), before his departure for a CT_Operande2
    BrutSansCotisations,     // brutReprisSansCotisations(), by year as BrutSansConges
    PerduEnConge,            // salairePerduDUnJour(); 1: of its hours alone
    MajorationsDuDixieme = 157, // majorationsDuDixieme()
    ArretsSansSalaire = 180,    // joursSansSalaire(), by Arrets
    SelonLaLoi,                 // maintientSelonLaLoi()
    GardeUnSalaire,             // gardeUnSalaire()
};

} // namespace ravo
