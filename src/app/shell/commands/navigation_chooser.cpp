#include "app/shell/commands/navigation_chooser.h"

#include "app/shell/commands/navigation_defaults.h"
#include "core/forms/lists/list_descriptor.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupe = 200;
constexpr int handlerListe = 10;
enum Commande { Valider = 1, Activer = 114 };

class ContexteElementsBarre : public ContexteEcran {
public:
    std::optional<NavigationItem> current;

    ContexteElementsBarre()
    {
        for (const NavigationGroup& group : PRGROOT_RemplitBarreNavigation(ListeGroupes::Choix)) {
            for (const NavigationItem& item : group.items)
                rows_.emplace_back(group.name, item);
        }
        bind(groupe, 1, groupName_);
        bind(groupe, 2, itemName_);
        onValidate(handlerListe, [this](FieldCall& call) {
            if (call.command == Activer)
                ecran().postCommand({Command::Screen, Valider});
            return Answer::Yes;
        });
    }

    void init() override
    {
        MemoryRows::declare(*this, 1, rows_, [this](const Row& row) { load(row); });
    }

private:
    using Row = std::pair<QString, NavigationItem>;

    void load(const Row& row)
    {
        groupName_ = row.first;
        itemName_ = row.second.name;
        current = row.second;
    }

    std::vector<Row> rows_;
    QString groupName_;
    QString itemName_;
};

} // namespace

std::optional<NavigationItem> PRGROOT_EcranElementsBarre()
{
    const auto contexte = std::make_shared<ContexteElementsBarre>();
    return OuvreEcran(EcranElementsBarre, contexte) == Valider ? contexte->current : std::nullopt;
}

} // namespace ravo
