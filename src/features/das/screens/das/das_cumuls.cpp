// The cumuls that the DAS reads beside the items.
#include "core/database/company/bases.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "features/das/rules/das_texts.h"
#include "features/das/screens/das/das_screens.h"
#include "features/parameters/constants/groups/cumul_chooser.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int ecran = 6606;

class CumulsDAS : public ContexteStandard {
public:
    explicit CumulsDAS(int page) : page_(Byte(page))
    {
        if (!ChargeParametresDAS(parametres_))
            *parametres_ = {};
        bindRecord(*parametres_);
        bind("page", page_);
        onValidate(page_, [](FieldCall&) { return Answer::YesRedisplay; });
        declareHours(201, parametres_->D0_DefCode1200_);
        declareHours(202, parametres_->D0_DefHeuresEffectives_);
        declareHours(203, parametres_->D0_DefHeureAT_);
        FIN_STD_DeclareCommande(204, [this] {
            F_DAS0& p = parametres_;
            EnsembleCumuls plus = {p.D0_ConstanteAAjouter, p.D0_ConstanteACumulerBis_.Plus,
                                   p.D0_ConstanteACumulerUti_.Plus};
            EnsembleCumuls moins = {p.D0_ConstanteASoustraire, p.D0_ConstanteACumulerBis_.Moins,
                                    p.D0_ConstanteACumulerUti_.Moins};
            if (CUMCST_ModifieEnsembles(plus, &moins)) {
                p.D0_ConstanteAAjouter = plus[0];
                p.D0_ConstanteASoustraire = moins[0];
                p.D0_ConstanteACumulerBis_ = {plus[1], moins[1]};
                p.D0_ConstanteACumulerUti_ = {plus[2], moins[2]};
            }
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(1, [this] {
            if (written(SMODIFIER(parametres_)))
                return ScreenAnswer::Close;
            MAIN_AfficheMessage(Boite::Information, das_texts::OperationEchouee);
            return ScreenAnswer::Stay;
        });
    }

private:
    void declareHours(int commande, std::array<TDefinitionHeures, 3>& heures)
    {
        FIN_STD_DeclareCommande(commande, [&heures] {
            EnsembleCumuls plus, moins;
            std::ranges::transform(heures, plus.begin(), &TDefinitionHeures::Plus);
            std::ranges::transform(heures, moins.begin(), &TDefinitionHeures::Moins);
            if (CUMCST_ModifieEnsembles(plus, &moins)) {
                for (std::size_t classe = 0; classe < heures.size(); ++classe)
                    heures[classe] = {plus[classe], moins[classe]};
            }
            return ScreenAnswer::Stay;
        });
    }

    const File<F_DAS0> parametres_ = files().add<F_DAS0>();
    Byte page_;
};

} // namespace

void DASP_G_Lance(int mode)
{
    const int page = mode == 4 ? 2 : mode == 2 ? 1 : 0;
    OuvreEcran(ecran, std::make_shared<CumulsDAS>(page));
}

void registerDasCumuls()
{
    constexpr int commande = 205;
    constexpr int droit = 20500;
    registerCommand({.numero = commande,
                     .prealables = {Prealable::FermerTout},
                     .travaux = {Travail::CumulsDAS},
                     .run = [] { DASP_G_Lance(1); },
                     .droit = droit});
    declareScreenSample(ecran, [] { DASP_G_Lance(2); });
}

} // namespace ravo
