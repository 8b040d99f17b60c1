#include "toolkit/common/text_choice.h"

#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int ecranChoix = 7604;

struct ChoixDeTexte : ContexteStandard {
    explicit ChoixDeTexte(const QStringList& shown) : textes(shown.begin(), shown.end())
    {
        bind("texte", texte);
        rows =
            &MemoryRows::declare(*this, 1, textes, [this](const QString& each) { texte = each; });
        FIN_STD_DeclareCommande(Commande::Valider, [] { return ScreenAnswer::Close; });
    }

    std::vector<QString> textes;
    QString texte;
    MemoryRows* rows = nullptr;
};

} // namespace

std::optional<int> chooseTexte(const QStringList& textes)
{
    if (textes.size() == 1)
        return 0;
    const auto choix = std::make_shared<ChoixDeTexte>(textes);
    return !textes.isEmpty() &&
                   OuvreEcran(ecranChoix, choix, {.alwaysModal = true}) == Commande::Valider
               ? std::optional(choix->rows->current())
               : std::nullopt;
}

void declareChoixDeTexte()
{
    declareScreenSample(ecranChoix, [] { chooseTexte({"Liste", "Formulaire"}); });
}

} // namespace ravo
