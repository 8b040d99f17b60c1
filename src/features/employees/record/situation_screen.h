// The screen that confirms what an edit of the personnel record leaves in the histories.
#pragma once

namespace ravo {

class SuiviSituation;

constexpr int EcranChangementSituation = 1273;
constexpr int EcranDeclarationChangement = 1277; // without the choice of the histories
constexpr int EcranCommentaireHistorique = 360;

// Shows the screen when the user has a say. It writes nothing: call `suivi.save()` in the
// transaction that saves the employee.
// With `demande`, the whole screen shows whatever the company's settings. False: the user went back
// to the record, which must not be saved.
bool SaisitChangementSituation(SuiviSituation& suivi, bool demande = false);

bool OuvreEcranChangementSituation(SuiviSituation& suivi, int ecran);

} // namespace ravo
