#include "features/generator/field_chooser.h"

#include "core/runtime/interaction.h"
#include "toolkit/fields/lists/tree_field.h"
#include "toolkit/screens/lists/tree_levels.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QTreeWidget>

namespace ravo {

namespace {

constexpr int ecranChoix = 7600;
constexpr int champArbre = 10;

RecordNumber& lastChosen()
{
    static RecordNumber number = 0;
    return number;
}

class ChoixDuChamp : public ContexteStandard {
public:
    ChoixDuChamp(int source, int ligne, std::set<const F_CRT*> utilises)
        : racine_(contenuDuGroupe(source, ligne)), utilises_(std::move(utilises))
    {
        const auto child = [this](int rank) {
            const auto* parent = std::any_cast<const F_CRT*>(CTLTREEV_LitNoeudParent()->infos);
            return describe(contenuDuGroupe(parent->CR_Code).at(rank));
        };
        declareArbre(*this, 1,
                     {{.nbLignes = int(racine_.size()), .procLigne = decritNoeuds([this](int r) {
                                                            return describe(racine_.at(r));
                                                        })},
                      {.procLigne = decritNoeuds(child), .cle = 1}});
        onField(champArbre, [this](FieldCall& call) {
            if (call.event == noeudChoisi) {
                const auto* node = CTLTREEV_ObjetNoeud<const F_CRT*>();
                choisi = node ? *node : nullptr;
            }
            return Answer::Yes;
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            if (choisi && !isGroupe(*choisi))
                return ScreenAnswer::Close;
            QTreeWidgetItem* groupe =
                TMyMDIChild::current()->find<TTreeVChamp>()->view().currentItem();
            if (choisi && groupe)
                groupe->setExpanded(!groupe->isExpanded());
            else
                bip_erreur();
            return ScreenAnswer::Stay;
        });
    }

    const F_CRT* choisi = nullptr;

private:
    std::optional<DescriptionNoeud> describe(const F_CRT* entry)
    {
        const F_CRT* last = entreeDictionnaire(lastChosen());
        DescriptionNoeud node{.libelle = entry->CR_Titre};
        if (isGroupe(*entry)) {
            node.nbEnfants = int(contenuDuGroupe(entry->CR_Code).size());
            node.cleEnfants = 1;
            node.ouvert = node.developpe = last && last->CR_Parent == entry->CR_Code;
        }
        if (utilises_.contains(entry))
            node.image = "checkmark";
        node.choisi = entry == last;
        if (node.choisi && !choisi)
            choisi = entry; // the tree reports what the user selects, not what it shows selected
        node.infos = entry;
        return node;
    }

    std::vector<const F_CRT*> racine_;
    const std::set<const F_CRT*> utilises_;
};

} // namespace

const F_CRT* GA_ChoisitChamp(int source, int ligne, std::set<const F_CRT*> utilises)
{
    const auto choix = std::make_shared<ChoixDuChamp>(source, ligne, std::move(utilises));
    if (OuvreEcran(ecranChoix, choix, {.alwaysModal = true}) != Commande::Valider)
        return nullptr;
    lastChosen() = choix->choisi->NoEnreg;
    return choix->choisi;
}

} // namespace ravo
