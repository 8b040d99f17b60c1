#include "features/parameters/constants/record/plain_chooser.h"

#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int ecranChoix = 4202;

struct ChoixSimple : ContexteStandard {
    CodeEtIntitule shown;
    QString chosen;

    ChoixSimple(const std::vector<CodeEtIntitule>& codes, const QString& current)
    {
        const auto at = std::ranges::find(codes, current, &CodeEtIntitule::code);
        bind(200, 1, shown.code);
        bind(200, 2, shown.intitule);
        MemoryRows::declare(*this, 1, codes, [this](const CodeEtIntitule& row) {
            shown = row;
        }).select(at == codes.end() ? 0 : int(at - codes.begin()));
        FIN_STD_DeclareCommande(Commande::Choisir, [this, &codes] {
            if (const std::vector<std::size_t> rows = lignesChoisies(1); !rows.empty())
                chosen = codes[rows.front()].code;
            return ScreenAnswer::Close;
        });
    }
};

} // namespace

QString intituleDe(const std::vector<CodeEtIntitule>& codes, const QString& code)
{
    const auto at = std::ranges::find(codes, code, &CodeEtIntitule::code);
    return at == codes.end() ? QString() : at->intitule;
}

Answer checkCodeParmi(FieldCall& call, NatureCode nature, const std::vector<CodeEtIntitule>& codes)
{
    if (findChooser(nature))
        return controlCode(call, nature);
    const QString typed = call.value.text();
    if (!call.zoom()) {
        if (typed.isEmpty() || !call.changed() ||
            std::ranges::count(codes, typed, &CodeEtIntitule::code) > 0)
            return Answer::YesRedisplay;
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeInconnu);
    }
    const auto choix = std::make_shared<ChoixSimple>(codes, typed);
    OuvreEcran(ecranChoix, choix, {.alwaysModal = true});
    if (choix->chosen.isEmpty())
        return Answer::No;
    call.value.setText(choix->chosen);
    return Answer::YesRedisplay;
}

void declarePlainChooserSample()
{
    declareScreenSample(ecranChoix, [] {
        const std::vector<CodeEtIntitule> codes{{"REPAS", "Nombre de repas"}, {"ZONE", "Zone"}};
        OuvreEcran(ecranChoix, std::make_shared<ChoixSimple>(codes, "ZONE"));
    });
}

} // namespace ravo
