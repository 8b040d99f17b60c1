#include "toolkit/screens/step_assistant.h"

#include "toolkit/windows/screen_services.h"

namespace ravo {

TAssistant::TAssistant(std::initializer_list<int> ecrans)
{
    for (const int ecran : ecrans)
        AjouteEtape(std::make_unique<TEtape>(ecran));
}

void TAssistant::moveBy(int steps)
{
    if (etapes_.empty() || !Courante()->CanLeave())
        return;
    const int wanted = std::clamp(courante_ + steps, 0, int(etapes_.size()) - 1);
    if (wanted == courante_)
        return;
    courante_ = wanted;
    SUNT_ChangeEcranActif(Courante()->ecran());
}

} // namespace ravo
