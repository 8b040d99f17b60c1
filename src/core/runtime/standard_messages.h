// The numbered messages and boxes that several files show. A message that one file alone shows is
// named in that file.
#pragma once

namespace ravo {

namespace Boite {
constexpr int Recalcul = 129;     // Oui or Non
constexpr int Confirmation = 130; // Oui or Non
} // namespace Boite

namespace MessageStandard {
// Lists, records and their fields.
constexpr int CodeUtilise = 1;
constexpr int Abandon = 2;
constexpr int FicheUtilisee = 3;
constexpr int FichierPlein = 4;
constexpr int Consultation = 14;
constexpr int EcritureRefusee = 30;
constexpr int SelectionMultiple = 52;
constexpr int RetirerLaLigne = 72;
constexpr int CodeInconnu = 102;
constexpr int RienAImprimer = 138;
constexpr int ConnexionsLiberees = 213;
constexpr int RetirerLesLignes = 471;
constexpr int DossierInterdit = 866;
constexpr int IntervalleInverse = 890;
constexpr int NombreTropGrand = 916;

// Constants, items and models.
constexpr int ConstanteInconnue = 105;
constexpr int ModeleSansPlace = 137;
constexpr int ModeleSansPlaceDeCotisation = 143;
constexpr int PlusDeCumulLibre = 464;
constexpr int RecalculerLesSalaries = 467;

// Employees.
constexpr int SalarieAbsent = 121;
constexpr int SalarieEnSommeil = 122;
constexpr int SalaireSousLeMinimum = 128;
constexpr int VerifierLesDates = 144;
constexpr int SalarieVerrouille = 204;
constexpr int MotifObligatoire = 439;
constexpr int SuperieurEnBoucle = 469;
constexpr int ContratObligatoire = 932;
constexpr int DepartDejaPaye = 9900;
} // namespace MessageStandard

} // namespace ravo
