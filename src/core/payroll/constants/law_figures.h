// The figures of the law that remarks and rules alone read, so that a company has them even with an
// older plan. What a payslip calculates with, or what has dates, is in data/plan/taux.txt.
#pragma once

namespace ravo::Loi {

// Hours: articles L3121-27, and L3121-38 on the rest that those beyond the yearly quota earn, half
// of them in a small company
constexpr double heuresParSemaine = 35;
constexpr double heuresParMois = heuresParSemaine * 52 / 12;
constexpr int effectifDuReposEntier = 21;
// The most that somebody works in a day, by an agreement, and in a week (articles L3121-19 and
// L3121-20). Minors have no overtime (article L3162-1).
constexpr double heuresDUnJourAuPlus = 12, heuresDUneSemaineAuPlus = 48;
// In a day without an agreement (article L3121-18), and beyond 35 a week in a year, where hotels'
// agreement allows more than the law (article L3121-30)
constexpr double heuresDUnJour = 10;
constexpr double contingentSansAccord = 220, contingentDesHotels = 360;
constexpr int majorite = 18;
// Overtime of a week without an agreement: the premium of the first hours, and of the others
// (article L3121-36)
constexpr double heuresAuPremierTaux = 8, majorationAuPremierTaux = 0.25, majorationEnsuite = 0.5;

// Days of leave that a month earns (article L3141-3)
constexpr double congesParMois = 2.5;
// An illness earns 2 (article L3141-5-1): leave counts none of that part of its salary.
constexpr double partDUneMaladieHorsConges = 0.2;

// An apprentice's part of the minimum wage, in each year of his contract, before 18, before 21 and
// from then on (article D6222-26)
constexpr double partsDeLApprenti[3][3] = {
    {0.27, 0.43, 0.53}, {0.39, 0.51, 0.61}, {0.55, 0.67, 0.78}};
constexpr int majoriteDeLApprenti = 21, salaireEntierDeLApprenti = 26;
// The apprenticeship tax: a company that has an apprentice owes none up to so many minimum wages
// (article L6241-1), and has fewer people than that.
constexpr double smicsSansTaxe = 6, effectifSansTaxe = 11;

// The salary that is kept in an illness: so many days at the first part, as many at the second
// (articles D1226-1 to D1226-3)
constexpr int joursMaintenus = 30, joursMaintenusEnPlus = 10, anneesPourEnPlus = 5;
constexpr int joursMaintenusAuPlus = 90;
constexpr double partMaintenue = 0.9, partMaintenueEnsuite = 2 / 3.0;

// The daily allowances: how many days they count in the months before (article R323-4 of the social
// security code), the flat deduction of an accident's and a birth's, and the parts of a gain that
// an accident has (articles R433-1 to R433-4)
constexpr double joursDeTroisMois = 91.25, joursDUnMois = 30.42;
constexpr double partNette = 1 - 0.21;
constexpr int joursDeLaPremierePart = 28;
constexpr double partApresUnAccident = 0.6, partEnsuite = 0.8;
constexpr double partDuPlafondAnnuel = 0.00834;
// What is taxed of those of an accident at work (article 81, 8° of the tax code)
constexpr double partImposableApresUnAccident = 0.5;

// An illness gives them to whoever worked that many hours in three months, in all his jobs (article
// R313-3).
constexpr double heuresDesIndemnites = 150;
// The same in a year for who works by seasons, or now and then (article R313-7)
constexpr double heuresDesIndemnitesSurUnAn = 600;
// Its first days have none (article R323-1).
constexpr int joursDeCarence = 3;

// Sums without contributions or tax: the value-sharing bonus, in companies of fewer than 50 and
// below so many minimum wages (article 1 of law 2022-1158); tips (article 5 of law 2021-1900);
// holiday cheques, a part of a month's minimum wage (article L411-9 of the tourism code)
constexpr double partageParAn = 3000, smicsDuPartage = 3;
constexpr double smicsDesPourboires = 1.6;
constexpr double partDuSmicEnCheques = 0.30;
// From it on, a company owes the flat rate on shares of its profit (article L137-15 of the social
// security code), has none of these exemptions, and pays for housing on whole salaries.
constexpr double grandeEntreprise = 50;

// From that many on, a company may have an occupational health service of its own (article
// D4622-5).
constexpr double effectifDuServiceDeSante = 500;
// From that many on, most towns ask for a share of their transport (article L2333-64 of the code of
// local authorities).
constexpr double effectifDeLaMobilite = 11;
// From that many on, a company pays more for training (article L6331-3).
constexpr double effectifDeLaFormation = 11;

// The indemnity of whoever is dismissed, in months of salary: a part for each year, another beyond
// the tenth (article R1234-2). That of whoever retires of his own will goes by steps of years
// (article D1237-1).
constexpr double anneesAuPremierTaux = 10, moisParAnnee = 1 / 4.0, moisParAnneeEnPlus = 1 / 3.0;
struct EtapeDeRetraite {
    double annees, mois;
};
constexpr EtapeDeRetraite etapesDeRetraite[] = {{30, 2}, {20, 1.5}, {15, 1}, {10, 0.5}};

// The months after which somebody has a month of notice, and another one (article L1234-1)
constexpr int moisPourUnMoisDePreavis[] = {6, 24};

// Pay can be claimed for that many months (article L3245-1).
constexpr int moisReclamables = 36;

} // namespace ravo::Loi
