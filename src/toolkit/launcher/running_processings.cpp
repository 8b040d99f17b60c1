#include "toolkit/launcher/running_processings.h"

#include "core/forms/lists/list_descriptor.h"
#include "core/session/processings.h"
#include "core/session/records/F_INSTANCE.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int EcranTraitements = 19;
constexpr int GroupeEntree = 98, GroupeDescription = 100;

// It lists a copy of the entries: the file's one cursor belongs to the reservations.
class TraitementsEnCours : public ContexteEcran {
public:
    explicit TraitementsEnCours(const File<F_INSTANCE>& file)
    {
        // A session alone does nothing that has a name.
        for (const F_INSTANCE& entry : records(file, 1)) {
            if (!PRG_X_LibelleTraitement(entry).isEmpty())
                entries_.push_back(entry);
        }
        bind(GroupeEntree, 1, shown_.IN_Proprietaire);
        bind(GroupeEntree, 2, shown_.IN_Utilisateur);
        bind(GroupeEntree, 3, shown_.IN_Numero);
        bind(GroupeDescription, 1, description_);
        const HandlerScope own(handlers());
        SAISVARS_DeclareListe(
            {.nbLignes = int(entries_.size()), .procLigne = [this](RowRequest request) {
                 if (request == RowRequest::Load)
                     load(LigneCouranteMemoire);
                 return RowAnswer::Accept;
             }});
    }

private:
    void load(int row)
    {
        if (row < 1 || row > int(entries_.size()))
            return;
        shown_ = entries_[row - 1];
        description_ = PRG_X_LibelleTraitement(shown_);
    }

    std::vector<F_INSTANCE> entries_;
    F_INSTANCE shown_;
    ShortString<50> description_;
};

} // namespace

void AfficheTraitementsEnCours()
{
    const RecordFile file =
        fichierTraitementsSociete() ? fichierTraitementsSociete() : fichierTraitements();
    if (file)
        OuvreEcran(EcranTraitements, std::make_shared<TraitementsEnCours>(file.as<F_INSTANCE>()),
                   {.alwaysModal = true});
}

} // namespace ravo
