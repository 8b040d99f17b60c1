#include "screens/payroll-parameters/constants/memory_lists.h"

#include "runtime/interaction.h"
#include "screens/company/code_fields.h"
#include "ui/fields/lists/list_field.h"
#include "ui/screens/standard/standard_context.h"
#include "ui/windows/open_screen.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int ecranChoix = 4202;
constexpr int messageCodeInconnu = 102;

struct ChoixSimple : ContexteStandard {
    CodeEtIntitule shown;
    std::vector<QString> chosen;

    explicit ChoixSimple(const std::vector<CodeEtIntitule>& codes)
    {
        bind(200, 1, shown.code);
        bind(200, 2, shown.intitule);
        declareListeMemoire(
            *this, 1, [&codes] { return codes.size(); },
            [this, &codes](std::size_t row) { shown = codes[row]; });
        FIN_STD_DeclareCommande(Commande::Choisir, [this, &codes] {
            for (const std::size_t row : lignesChoisies(1))
                chosen.push_back(codes[row].code);
            return ScreenAnswer::Close;
        });
    }
};

} // namespace

void declareListeMemoire(ContexteEcran& contexte, int numero, std::function<std::size_t()> count,
                         std::function<void(std::size_t)> load)
{
    const auto liste = std::make_shared<DescripteurListe>();
    liste->numero = numero;
    liste->nbLignes = int(count());
    liste->procLigne = [&rows = liste->nbLignes, count, load](RowRequest request) {
        rows = int(count());
        if (request == RowRequest::Load && LigneCouranteMemoire >= 1 &&
            LigneCouranteMemoire <= rows)
            load(LigneCouranteMemoire - 1);
        return RowAnswer::Accept;
    };
    contexte.handlers().addList(numero, liste);
}

std::vector<std::size_t> lignesChoisies(int numero)
{
    std::vector<std::size_t> rows;
    if (const TList2* liste = TList2::find(numero)) {
        for (const RowPosition position : liste->selectedPositions())
            rows.push_back(position - 1);
    }
    std::ranges::sort(rows, std::greater());
    return rows;
}

QString intituleDe(const std::vector<CodeEtIntitule>& codes, const QString& code)
{
    const auto at = std::ranges::find(codes, code, &CodeEtIntitule::code);
    return at == codes.end() ? QString() : at->intitule;
}

std::vector<QString> choisitParmi(const std::vector<CodeEtIntitule>& codes)
{
    const auto choix = std::make_shared<ChoixSimple>(codes);
    OuvreEcran(ecranChoix, choix, {.alwaysModal = true});
    return choix->chosen;
}

Answer controleCodeParmi(FieldCall& call, NatureCode nature,
                         const std::vector<CodeEtIntitule>& codes)
{
    if (findChooser(nature))
        return controleCode(call, nature);
    const QString typed = call.value.text();
    if (!call.zoom()) {
        if (typed.isEmpty() || !call.changed() ||
            std::ranges::count(codes, typed, &CodeEtIntitule::code) > 0)
            return Answer::YesRedisplay;
        MAIN_AfficheMessage(Boite::Information, messageCodeInconnu);
    }
    const std::vector<QString> chosen = choisitParmi(codes);
    if (chosen.empty())
        return Answer::No;
    call.value.setText(chosen.back());
    return Answer::YesRedisplay;
}

} // namespace ravo
