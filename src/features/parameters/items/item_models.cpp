// The payslip models that hold an item. The list only changes a set: the save carries it out.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/parameters/items/item_record.h"
#include "features/parameters/models/models.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/fields/lists/list_field.h"

namespace ravo {
namespace {

constexpr int listeModeles = 2;
enum Message { RetirerUn = 733, RetirerPlusieurs = 734, SansCode = 735 };

} // namespace

void FicheRubrique::declareModels()
{
    const auto modele = files().add<F_BMOD>();
    const auto rows = std::make_shared<DescripteurListe>();
    rows->numero = listeModeles;
    rows->fichier = modele;
    rows->procLigne = [=, this](RowRequest) {
        return acceptIf(modeles_.contains(modele->BM_Code));
    };
    handlers().addList(listeModeles, rows);

    for (const int commande : {Commande::Creer, Commande::Supprimer})
        FIN_STD_DeclareCommande(commande, [=, this] {
            if (planEnLectureSeule() || !FIN_STD_FicheModifiable())
                bip_erreur();
            else if (fiche.RU_Rubrique == 0)
                MAIN_AfficheMessage(Boite::Information, SansCode);
            else if (commande == Commande::Creer)
                addModeles();
            else
                removeModeles();
            return ScreenAnswer::Redisplay;
        });
}

void FicheRubrique::addModeles()
{
    EnsembleMarques marques;
    if (int code = 0; !BMOD_L_ChoisitModele(code, 0, &marques))
        return;
    const auto modele = openFile<F_BMOD>();
    for (PositionMarque at = 0; SELECT_LitSuivant(at, modele, &marques);) {
        const int code = modele->BM_Code;
        if (modeleAccepteRubrique(code, fiche))
            modeles_.insert(code);
        else
            MAIN_AfficheMessage(Boite::Information,
                                isCotisation() ? MessageStandard::ModeleSansPlaceDeCotisation
                                               : MessageStandard::ModeleSansPlace,
                                QString::number(code));
    }
}

void FicheRubrique::removeModeles()
{
    const std::vector<RowPosition> selected = TList2::find(listeModeles)->selectedPositions();
    if (selected.empty())
        return bip_erreur();
    if (MAIN_AfficheMessage(Boite::Confirmation,
                            selected.size() == 1 ? RetirerUn : RetirerPlusieurs) != Reponse::Oui)
        return;
    const auto modele = openFile<F_BMOD>();
    for (const RowPosition position : selected) {
        if (readAt(modele, position))
            modeles_.erase(modele->BM_Code);
    }
}

} // namespace ravo
