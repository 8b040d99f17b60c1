#include "periodic/staff_change_screen.h"

namespace ravo {

EcranDeChangement::EcranDeChangement(int lettre) : EcranDeLot(16, lettre)
{
    avecCompteRendu = true;
    bind(groupeChangement, 1, simulation_);
    bind(groupeChangement, 11, historique_);
    bind(groupeChangement, 55, dateDonnee_);
    bind(groupeChangement, 56, dateEffet_);

    // A simulation has nothing to give but its report.
    onValidate(127, [this](FieldCall& call) {
        avecCompteRendu |= call.value.integer() != 0;
        return Answer::YesRedisplay;
    });
    enabledIf(132, [this] { return !simulation_; });
    enabledIf(128, [this] { return !simulation_ && historiquePermis_; });
    enabledIf(129, [this] { return !simulation_ && historiquePermis_ && historique_; });
    enabledIf(203,
              [this] { return !simulation_ && historiquePermis_ && historique_ && dateDonnee_; });
}

OptionsChangement EcranDeChangement::options() const
{
    const bool history = historique_ && historiquePermis_;
    return {simulation_, history, history && dateDonnee_ ? dateEffet_.get() : DayNumber(0)};
}

void EcranDeChangement::conclutChangement(CommandCall& call, bool done, int changed)
{
    if (!done)
        conclut({programText(u"CHGANN")}, !simulation_);
    else
        conclut({programText(simulation_ ? u"CHGSIM" : u"CHGFIN").arg(changed)});
    if (simulation_ || !done)
        call.result = ScreenAnswer::Redisplay;
}

} // namespace ravo
