// The screens that go with a calculation: the reverse calculation, and what a calculation shows or
// asks.
#pragma once

namespace ravo {

class BulletinEnSaisie;
class ContexteEcran;
struct EnteteBulletin;
struct F_RUB;

// On a payslip that is calculated. True when the amount was found: it is then entered on its line,
// and a calculation must follow. Otherwise the payslip must be read again. `courante`, which may be
// null, is proposed when it suits.
bool SUPERCAL_CalculEnversEcran(BulletinEnSaisie& bulletin, const F_RUB* courante);

// Binds the dates and the type as fields 1 to 4 of group 201, with handler 19: the period cannot
// end before it starts.
void declarePeriode(ContexteEcran& contexte, EnteteBulletin& entete);

// Fills ecransDuCalcul().
void installCalculationScreens();

} // namespace ravo
