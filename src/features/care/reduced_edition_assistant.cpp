#include "features/care/reduced_edition_assistant.h"

#include "core/database/company/bases.h"
#include "core/maintenance/conversion/reduced_edition.h"
#include "core/runtime/interaction.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/step_assistant.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { Presentation = 1232, Conversion = 1233 };

class AssistantBrevan : public ContexteEcran {
public:
    AssistantBrevan()
    {
        bind("societe", societe_);
        onRequest(1, [this](ScreenCall& call) {
            switch (call.request) {
            case Commande::Valider: {
                const Sablier sablier;
                converted_ = CONVLUMANE_Convertit() == ConversionLumane::Faite;
                return ScreenAnswer::Close;
            }
            case Commande::Precedente:
                etapes_.Precedent();
                return ScreenAnswer::Redisplay;
            case Commande::Suivante:
                etapes_.Suivant();
                return ScreenAnswer::Redisplay;
            default:
                return ScreenAnswer::Close;
            }
        });
    }

    bool converted() const { return converted_; }

private:
    QString societe_ = GSOC_NomBase();
    TAssistant etapes_{Presentation, Conversion};
    bool converted_ = false;
};

} // namespace

bool CONVLUMANE_OuvreAssistant()
{
    const auto contexte = std::make_shared<AssistantBrevan>();
    OuvreEcran(Presentation, contexte, {.alwaysModal = true});
    return contexte->converted();
}

void declareReducedEditionSamples()
{
    for (const int ecran : {Presentation, Conversion})
        declareScreenSample(ecran,
                            [ecran] { OuvreEcran(ecran, std::make_shared<AssistantBrevan>()); });
}

} // namespace ravo
