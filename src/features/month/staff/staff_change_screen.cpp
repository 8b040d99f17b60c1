#include "features/month/staff/staff_change_screen.h"

#include "core/payroll/employees/situation_change.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"

namespace ravo {

EcranDeChangement::EcranDeChangement(int lettre) : EcranDeLot(16, lettre)
{
    avecCompteRendu = true;
    bind(groupeChangement, 1, simulation_);
    bind(groupeChangement, 11, historique_);
    bind(groupeChangement, 55, dateDonnee_);
    bind(groupeChangement, 56, dateEffet_);

    // A simulation has nothing to give but its report.
    onValidate(simulation_, [this](FieldCall& call) {
        avecCompteRendu |= call.value.integer() != 0;
        return Answer::YesRedisplay;
    });
    enabledIf(avecCompteRendu, [this] { return !simulation_; });
    enabledIf(historique_, [this] { return !simulation_ && historiquePermis_; });
    enabledIf(dateDonnee_, [this] { return !simulation_ && historiquePermis_ && historique_; });
    enabledIf(dateEffet_,
              [this] { return !simulation_ && historiquePermis_ && historique_ && dateDonnee_; });
}

namespace {

// A history has the last day of the former values, and users type the first of the new ones: no
// salary begins on the last day of a month.
DayNumber dateDHistorique(DayNumber saisie)
{
    return saisie == 0 || saisie == DonneFinDeMois(saisie) ? saisie : addDays(saisie, -1);
}

} // namespace

OptionsChangement EcranDeChangement::options() const
{
    const bool history = historique_ && historiquePermis_;
    return {simulation_, history,
            history && dateDonnee_ ? dateDHistorique(dateEffet_) : DayNumber(0)};
}

bool EcranDeChangement::previentDesMoisClos()
{
    MAIN_AfficheBoite(Boite::Information, programText(u"HSTPAS"));
    return true;
}

bool EcranDeChangement::acceptDate(bool changeLaPaie)
{
    const DayNumber date = options().dateEffet;
    if (simulation_)
        return true;
    if (date == 0) {
        const bool isMissing = options().historique && dateDonnee_;
        if (isMissing)
            MAIN_AfficheBoite(Boite::Information, programText(u"CHGDAT"));
        return !isMissing;
    }
    const DayNumber fin = finDuProchainBulletin();
    if (changeLaPaie && date < addDays(DonneDebutDeMois(fin), -1) && !previentDesMoisClos())
        return false;
    return acceptDateEffet(date, fin, changeLaPaie);
}

void EcranDeChangement::conclutChangement(CommandCall& call, bool done, int changed,
                                          const QStringList& suite)
{
    if (!done)
        conclut({programText(u"CHGANN")}, !simulation_);
    else
        conclut(QStringList{programText(simulation_ ? u"CHGSIM" : u"CHGFIN").arg(changed)} + suite);
    if (simulation_ || !done)
        call.result = ScreenAnswer::Redisplay;
}

} // namespace ravo
