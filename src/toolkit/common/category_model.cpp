#include "toolkit/common/category_model.h"

#include "core/payroll/employees/category_change.h"
#include "core/runtime/interaction.h"
#include "core/session/choosers.h"
#include "toolkit/common/field_rules.h"

namespace ravo {

std::optional<F_BMOD> demandeModeleDeLaCategorie(FileOwner& owner, const QString& categorie,
                                                 int actuel, const QString& sauf)
{
    enum Message { CeluiDesAutres = 4190, UnAutre, CeluiDesAutresPourTous, UnAutrePourTous };
    const bool tous = actuel == 0;
    const auto agreed = [](int message, const QString& titre) {
        return MAIN_AfficheMessage(Boite::Question, message, titre.trimmed()) == Reponse::Oui;
    };
    const File<F_BMOD> modeles = owner.files().add<F_BMOD>();
    if (const std::optional<int> usuel = modeleDeLaCategorie(categorie, sauf)) {
        PrepareCleBulletinModele(*modeles, *usuel);
        const bool wanted =
            usuel != actuel && found(SCHERCHER(modeles, 1)) &&
            agreed(tous ? CeluiDesAutresPourTous : CeluiDesAutres, modeles->BM_Intitule);
        return wanted ? std::optional<F_BMOD>(*modeles) : std::nullopt;
    }
    QString code = QString::number(actuel);
    const bool chosen =
        agreed(tous ? UnAutrePourTous : UnAutre, titreDuModele(actuel).value_or("")) &&
        hasCode(ChoisitCodeParNature({owner, NatureCode::BulletinModele, code, true}));
    return chosen ? std::optional<F_BMOD>(*modeles) : std::nullopt;
}

} // namespace ravo
