// Leave that a fund pays in the employer's place (articles L3141-32 and D3141-12 of the Labour
// Code: building trade, shows, transport, docks). The fund counts its days. For the employer it is
// hours that he doesn't pay, of a nature whose unit for the fund is the hour.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHR;
struct F_RUB;

// Gives a leave of the context's employee the nature that it has for whoever pays it, as his record
// says by now: leave is entered as leave, whoever that is. Answers whether it had another one. A
// plan that has no nature for the fund keeps what was entered.
bool confieLeConge(ContexteEvaluation& contexte, F_GHRSAL& conge);
// The same for the open ones among these stored events, which are rewritten.
bool confieLesConges(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements);

bool estPayeParLaCaisse(DonneesDePaie& donnees, const F_GHR& nature);

// The hours that he would have worked on the days of that leave. Its public holidays are paid.
double heuresDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge);
// The calendar days of an absence. That leave has none of the public holidays that he would have
// worked, which his employer pays.
int joursDeLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& absence);

// The counter of the fund's statements that the contribution to it feeds.
constexpr int compteurDeLaCotisation = 14;
// Whether the item adds itself to that counter, or takes itself off it.
bool alimenteLeCompteur(const F_RUB& item, int compteur);

} // namespace ravo
