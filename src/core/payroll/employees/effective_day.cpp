// Until when the former values of a record may last.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/employees/situation_change.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

DayNumber finDuProchainBulletin(const F_RENSSAL* fiche)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    const DayNumber monthEnd = pai.DonneMoisDePaie().fin;
    const DayNumber afterIt = DonneFinDeMois(addDays(monthEnd, 1));
    if (!fiche)
        return pai.DonneMoisOuvert() ? monthEnd : afterIt;
    const auto& paie = fiche->FP_Salaire_;
    if (paie.EtaPaie == EtatPaie::Cloture)
        return afterIt;
    return paie.FinPeriodePaie != 0 ? paie.FinPeriodePaie.get() : monthEnd;
}

bool acceptDateEffet(DayNumber date, DayNumber finDuBulletin, bool changeLaPaie)
{
    if (date < finDuBulletin)
        return true;
    if (!changeLaPaie)
        return MAIN_AfficheBoite(Boite::Question,
                                 programText(u"HSTQUE").arg(FormateDate(addDays(date, 1)))) ==
               Reponse::Oui;
    MAIN_AfficheBoite(Boite::Information, programText(u"HSTAVE").arg(FormateDate(date)));
    return false;
}

} // namespace ravo
