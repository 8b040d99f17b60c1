// The items of the standard plan (data/plan/rubriques.txt) that the rules know by number. A company
// may lack any of them.
#pragma once

namespace ravo::Rubrique {

constexpr int SalaireDeBase = 100;
constexpr int EquivalencesDuContrat = 104; // of lorry drivers and removers
constexpr int HeuresSupDuContrat = 105;
constexpr int MajorationDuContrat = 106; // of hours that his pay has without their premium
constexpr int AuDelaDuPlanning = 107;
constexpr int RappelDeSalaire = 110;
constexpr int HeuresSupDuRappel = 111; // a part of it
constexpr int HeuresSup10 = 195;
constexpr int HeuresSup25 = 200;
constexpr int HeuresSup50 = 210;
constexpr int HeuresCompl10 = 220;
constexpr int HeuresCompl25 = 230;
constexpr int RemunerationVariable = 305;
constexpr int MajorationDesFeries = 307;
constexpr int DimancheTravaille = 311; // a fixed amount for each
constexpr int FerieTravaille = 312;
constexpr int AbsenceNonPayee = 400;
constexpr int AbsencePourArret = 410;
constexpr int AjustementDesAbsences = 415; // which gives back what they took too much
constexpr int ArretsHorsDesConges = 416;   // of the stoppages, what no leave is paid on
constexpr int IndemnitesBrutes = 430;
constexpr int IndemnitesBrutesEnPartie = 435; // of a salary that is kept in part
constexpr int AbsenceConges = 500;            // what their days take of the salary
constexpr int CongesPris = 510;
constexpr int CongesAuDepart = 520;
constexpr int ComplementDesConges = 527; // of these, with what is paid later
constexpr int Preavis = 530;
constexpr int DepartEnRetraite = 535;
constexpr int RuptureConventionnelle = 540;
constexpr int MiseALaRetraite = 545;
constexpr int ActivitePartielle = 550;
constexpr int ChomageIntemperies = 551;
constexpr int PrimeDePartage = 555;
constexpr int PartageImposable = 556;
constexpr int PartDuProfit = 557;
constexpr int ChequesVacances = 558; // the employer's part
constexpr int PartPlacee = 559;      // of the profit
constexpr int Logement = 602;        // in kind, as the next two
constexpr int Repas = 604;
constexpr int Cadeau = 606;
constexpr int FinDeContrat = 610;
constexpr int VieillesseDeplafonnee = 2210; // of all of the gross pay
constexpr int ExonerationApprenti = 2220;
constexpr int AssuranceChomage = 4100;
constexpr int Ags = 4110;
constexpr int TaxeApprentissage = 4310;
constexpr int ExonerationApprentiRetraite = 5350;
constexpr int ForfaitSocial = 6310;
constexpr int CsgDeductible = 7100;
constexpr int CsgNonDeductible = 7110;
constexpr int CsgDeductibleActivitePartielle = 7130; // these seven: of what is no salary
constexpr int CsgActivitePartielle = 7140;
constexpr int CsgDeductiblePartage = 7150;
constexpr int CsgPartage = 7160;
constexpr int CsgCheques = 7170;
constexpr int CsgPartPlacee = 7180;
constexpr int CsgIndemnite = 7190;
constexpr int DeductionHeuresSup = 7510;
constexpr int ReductionGenerale = 7600;
constexpr int ReductionGeneraleRetraite = 7610;
constexpr int SalaireDApprentiNonImpose = 8010;
constexpr int Licenciement = 8050;
constexpr int Pourboires = 8070;
constexpr int IndemnitesNettes = 8200;
constexpr int IndemnitesNettesEnPartie = 8210;
constexpr int IndemnitesVerseesAuSalarie = 8510;
constexpr int RepriseDuNet = 8550;
constexpr int SaisieSurSalaire = 8560;
constexpr int PensionAlimentaire = 8565;
constexpr int TitresRestaurant = 8650;
constexpr int ChequesVacancesDuSalarie = 8655;
constexpr int VersementAuPlanDEpargne = 8660;
constexpr int ImpotPreleve = 8700;

} // namespace ravo::Rubrique
