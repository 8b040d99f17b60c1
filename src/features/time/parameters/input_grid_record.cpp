// The definition of an input grid: its columns, then the employees or the natures of its lines.
#include "features/time/parameters/group_record.h"

#include "core/payroll/employees/criteria.h"
#include "core/payroll/events/input_grids.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "features/time/parameters/nature_fields.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/memory_rows.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int ecranGrille = 880;
constexpr int fonctionCreation = 2504;
constexpr int messageChangerDeGenre = 346;
constexpr int tableCriteres = 38;
constexpr int groupeTextes = 201;
constexpr int groupeCritere = 204;
enum Liste { Catalogue = 1, Colonnes, Natures, NaturesChoisies, Criteres };
enum Champ { Borne = 3 };
// clang-format off
enum CommandeGrille { Ajouter = 180, Retirer, ToutAjouter, ToutRetirer, Monter, Descendre,
                      AjouterNature = 190, RetirerNature };
// clang-format on

class FicheGrille : public FicheDeGroupe<F_PARFOR_GHR_PGRI> {
public:
    explicit FicheGrille(const OptionsFiche& options) : FicheDeGroupe(options, fonctionCreation)
    {
        bindTexts(*this, groupeTextes,
                  [this](int) { return intituleNature(grille_.NatureEvenement); });
        onValidate(grille_.InfosEntete, [this](FieldCall& call) { return changeKind(call); });
        champSi(
            *this, grille_.NatureEvenement, [this] { return grille_.InfosEntete == EnTeteNature; },
            [](FieldCall& call) { return saisieNature(call); });
        declareColumns();
        declareNatures();
        declareCriteria();
        afterClosing([this](CommandCall& call) {
            if (call.outcome != Outcome::Done || !creating())
                return;
            oublieGrille(numero()); // what a deleted grid of that number left
            metsAuMenu(numero(), true);
        });
    }

private:
    void newRecord() override
    {
        FicheDeGroupe::newRecord();
        if (!copying())
            setColonnes(fiche, colonnesParDefaut(grille_.InfosEntete));
    }

    void recordLoaded() override
    {
        FicheDeGroupe::recordLoaded();
        readBounds();
    }

    Answer changeKind(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        if (modified() || !creating()) {
            if (MAIN_AfficheMessage(Boite::Question, messageChangerDeGenre) != Reponse::Oui)
                return Answer::NoRedisplay;
        }
        grille_.Lig_ = {};
        grille_.NatureEvenement.clear();
        readBounds();
        setColonnes(fiche, colonnesParDefaut(int(call.value.integer())));
        return Answer::YesRedisplay;
    }

    // --- Columns

    void onColumns(int commande, std::function<bool(std::vector<ColonneDeGrille>&)> change)
    {
        FIN_STD_DeclareCommande(commande, [=, this] {
            std::vector<ColonneDeGrille> colonnes = colonnesDe(fiche);
            if (!change(colonnes))
                bip_erreur();
            else if (!setColonnes(fiche, colonnes))
                MAIN_AfficheBoite(Boite::Information,
                                  programText(u"TPSCOL").arg(grille_.Col_.size()));
            return ScreenAnswer::Redisplay;
        });
    }

    void declareColumns()
    {
        bind("disponible", disponible_);
        bind("colonne", colonne_);
        catalogue_.beforeFill = [this] {
            disponibles_ = catalogueDesColonnes();
            std::erase_if(disponibles_, [chosen = colonnesDe(fiche)](const ColonneDeGrille& c) {
                return std::ranges::count(chosen, c) != 0;
            });
        };
        onColumns(Ajouter, [this](auto& colonnes) {
            if (catalogue_.hasCurrent())
                colonnes.push_back(disponibles_[catalogue_.current()]);
            return catalogue_.hasCurrent();
        });
        onColumns(Retirer, [this](auto& colonnes) {
            if (!colonnes_.hasCurrent() ||
                colonnes[colonnes_.current()].classe == ColonneObligatoire)
                return false;
            colonnes.erase(colonnes.begin() + colonnes_.current());
            return true;
        });
        onColumns(ToutAjouter,
                  [](auto& colonnes) { return !(colonnes = catalogueDesColonnes()).empty(); });
        onColumns(ToutRetirer, [this](auto& colonnes) {
            return !(colonnes = colonnesParDefaut(grille_.InfosEntete)).empty();
        });
        onColumns(Monter, [this](auto& colonnes) { return move(colonnes, -1); });
        onColumns(Descendre, [this](auto& colonnes) { return move(colonnes, 1); });
    }

    bool move(std::vector<ColonneDeGrille>& colonnes, int step)
    {
        const int to = colonnes_.current() + step;
        if (to < 0 || to >= int(colonnes.size()))
            return false;
        std::swap(colonnes[colonnes_.current()], colonnes[to]);
        colonnes_.select(to);
        return true;
    }

    // --- Natures

    std::span<ShortString<4>> chosenNatures()
    {
        auto& lignes = grille_.Lig_;
        return std::span(lignes.TabNatures)
            .first(std::clamp<int>(lignes.Nb, 0, lignes.TabNatures.size()));
    }

    void declareNatures()
    {
        bindRecord(nature_, "nature");
        bindRecord(choisie_, "choisie");
        natures_.beforeFill = [this] {
            autres_.clear();
            for (const F_GHR& nature : records(openFile<F_GHR>(), 1)) {
                if (!isStub(nature.ZR_NE_FlagInfosGenerales) &&
                    std::ranges::count(chosenNatures(), nature.NE_Code) == 0)
                    autres_.push_back(nature);
            }
        };
        FIN_STD_DeclareCommande(AjouterNature, [this] {
            auto& lignes = grille_.Lig_;
            if (chosenNatures().size() == lignes.TabNatures.size()) {
                MAIN_AfficheMessage(Boite::Information, MessageStandard::FichierPlein);
            } else if (natures_.hasCurrent()) {
                lignes.TabNatures[chosenNatures().size()] = autres_[natures_.current()].NE_Code;
                ++lignes.Nb;
            }
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(RetirerNature, [this] {
            if (choisies_.hasCurrent()) {
                const auto natures = chosenNatures();
                std::shift_left(natures.begin() + choisies_.current(), natures.end(), 1);
                natures.back().clear();
                --grille_.Lig_.Nb;
            }
            return ScreenAnswer::Redisplay;
        });
    }

    // --- Criteria: one row for each kind, which counts once it has a bound

    void readBounds()
    {
        bornes_ = {};
        const auto& selection = grille_.Lig_.Sal;
        for (std::size_t rank = 0;
             rank < std::min<std::size_t>(selection.SE_NbCriteres, selection.SE_Ventil.size());
             ++rank) {
            const auto& critere = selection.SE_Ventil[rank];
            bornes_[critere.No < bornes_.size() ? critere.No : GenreCritere::Matricule] = critere;
        }
    }

    void storeBounds()
    {
        auto& selection = grille_.Lig_.Sal = {};
        for (Byte genre = 0; genre < bornes_.size(); ++genre) {
            bornes_[genre].No = genre;
            if (!bornes_[genre].BorneInf.isBlank() || !bornes_[genre].BorneSup.isBlank())
                selection.SE_Ventil[selection.SE_NbCriteres++] = bornes_[genre];
        }
    }

    void declareCriteria()
    {
        bind("critere", critere_);
        bindGroup(groupeCritere, [this](int numero) {
            auto& bornes = bornes_[criteres_.current()];
            return ValueRef(numero == 1 ? bornes.BorneInf : bornes.BorneSup);
        });
        onValidate(Borne, [this](FieldCall& call) {
            const int genre = criteres_.current();
            const NatureCode nature = genre == GenreCritere::Matricule ? NatureCode::Salarie
                                      : genre == GenreCritere::Etablissement
                                          ? NatureCode::Etablissement
                                          : NatureCode::UniteOrganisation;
            if (call.zoom() &&
                !accepts(controlCode(call, nature, genre - GenreCritere::Departement)))
                return Answer::No;
            auto bornes = bornes_[genre];
            (call.field.CodeChamp == 1 ? bornes.BorneInf : bornes.BorneSup) = call.value.text();
            if (!bornes.BorneSup.isBlank() && codeBefore(bornes.BorneSup, bornes.BorneInf))
                return refuseAvec(call, programText(u"TPSFIN"));
            bornes_[genre] = bornes;
            if (needsCheck(call))
                storeBounds();
            return Answer::Yes;
        });
    }

    decltype(F_PARFOR_GHR_PGRI::GG_.Gril_)& grille_ = fiche.GG_.Gril_;

    std::vector<ColonneDeGrille> disponibles_;
    QString disponible_;
    QString colonne_;
    MemoryRows catalogue_{*this, Catalogue, [this] { return int(disponibles_.size()); },
                          [this](int row) { disponible_ = disponibles_[row].titre; }};
    MemoryRows colonnes_{*this, Colonnes, [this] { return int(colonnesDe(fiche).size()); },
                         [this](int row) { colonne_ = colonnesDe(fiche)[row].titre; }};

    std::vector<F_GHR> autres_;
    F_GHR nature_;
    F_GHR choisie_;
    MemoryRows natures_{*this, Natures, [this] { return int(autres_.size()); },
                        [this](int row) { nature_ = autres_[row]; }};
    MemoryRows choisies_{
        *this, NaturesChoisies, [this] { return int(chosenNatures().size()); },
        [this](int row) { choisie_ = readItsNature(chosenNatures()[row]).value_or(F_GHR()); }};

    std::array<TTAB_SEL_Critere_, GenreCritere::Etablissement + 1> bornes_;
    QString critere_;
    MemoryRows criteres_{*this, Criteres, [this] { return int(bornes_.size()); },
                         [this](int row) { critere_ = LibelleCodeTable(tableCriteres, row + 1); }};
};

} // namespace

void openGrilleDeSaisie(const OptionsFiche& options)
{
    openFiche<FicheGrille>(ecranGrille, options);
}

} // namespace ravo
