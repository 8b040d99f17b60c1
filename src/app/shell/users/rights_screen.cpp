#include "app/shell/users/rights_screen.h"

#include "app/shell/commands/command_checks.h"
#include "app/shell/commands/dispatcher.h"
#include "core/forms/lists/tree_nodes.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/function_list.h"
#include "toolkit/fields/lists/tree_field.h"
#include "toolkit/screens/lists/tree_levels.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int levelCount = 16;
constexpr int tableNiveaux = 30;
constexpr int treeDepth = 5;
constexpr int groupeArbre = 200;
constexpr int handlerArbre = 10;

enum Commande {
    Fermer = 0,
    Valider = 1,
    Activer = 114,
    Terminer = 202,
    ToutAutoriser = 200,
    Autoriser = 204,
    Interdire = 205,
    Niveaux = 206,
    TousNiveaux = 207,
    AucunNiveau = 208,
};
enum Famille { FamilleDroits = 1, FamilleMenu = 2 };

std::uint16_t rightsOf(const RightsTable& table, const Fonction& function)
{
    const RightsTable::Entry* entry = table.find(function.number());
    return entry ? entry->rights : allRights;
}

void give(RightsTable& table, const Fonction& function, std::uint16_t rights)
{
    table.set(function.number(),
              rights != noRights && !function.hasDetailedRights() ? allRights : rights);
}

void giveDownwards(RightsTable& table, const Fonction& function, std::uint16_t rights)
{
    give(table, function, rights);
    for (const Fonction* child : functionsUnder(function.key))
        giveDownwards(table, *child, rights);
}

bool hasLevels(const Fonction& function)
{
    return function.hasDetailedRights() ||
           std::ranges::any_of(functionsUnder(function.key),
                               [](const Fonction* child) { return hasLevels(*child); });
}

// The functions there that are allowed, and for which levels.
std::vector<const Fonction*> levelledUnder(const RightsTable& table, const Fonction& function)
{
    std::vector<const Fonction*> levelled;
    if (function.hasDetailedRights() && rightsOf(table, function) != noRights)
        levelled.push_back(&function);
    for (const Fonction* child : functionsUnder(function.key))
        std::ranges::copy(levelledUnder(table, *child), std::back_inserter(levelled));
    return levelled;
}

// What is forbidden stays so.
void editLevelsUnder(RightsTable& table, const Fonction& function)
{
    const std::vector<const Fonction*> levelled = levelledUnder(table, function);
    if (levelled.empty()) {
        MAIN_AfficheBoite(Boite::Information, programText(u"DROINT").arg(function.label()));
        return;
    }
    std::uint16_t ofAll = allRights;
    std::uint16_t ofSome = noRights;
    for (const Fonction* each : levelled) {
        ofAll &= rightsOf(table, *each);
        ofSome |= rightsOf(table, *each);
    }
    std::uint16_t kept = ofSome & ~ofAll;
    if (!editNiveaux(function.label(), ofAll, &kept))
        return;
    for (const Fonction* each : levelled) {
        const std::uint16_t own = rightsOf(table, *each);
        if (const std::uint16_t wanted = (own & kept) | ofAll; wanted != own)
            table.set(each->number(), wanted);
    }
}

// Whether a function and all that it contains have exactly these rights.
bool holdsThroughout(const RightsTable& table, const Fonction& function, std::uint16_t rights)
{
    return rightsOf(table, function) == rights &&
           std::ranges::all_of(functionsUnder(function.key), [&](const Fonction* child) {
               return holdsThroughout(table, *child, rights);
           });
}

QString levelsText(std::uint16_t rights)
{
    QStringList levels;
    for (int level = 0; level < levelCount; ++level) {
        if (rights >> level & 1)
            levels << LibelleCodeTable(tableNiveaux, level + 1).trimmed();
    }
    return "Niveaux accordés : " + levels.join(", ");
}

// The tree itself; a subclass says what shows and what the commands do.
class ContexteFonctions : public ContexteEcran {
public:
    explicit ContexteFonctions(QString advice) : advice_(std::move(advice))
    {
        bind(groupeArbre, 1, advice_);
        onField(handlerArbre, [this](FieldCall& call) {
            if (call.displaying())
                return Answer::Refill;
            if (call.event == noeudChoisi)
                chosen(*std::any_cast<const Fonction*>(CTLTREEV_NoeudCourant()->infos));
            if (call.validating() && call.command == Activer)
                activate();
            return Answer::Yes;
        });
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

    void init() override
    {
        DescripteurListe tree;
        for (int depth = 0; depth < treeDepth; ++depth) {
            tree.niveaux.push_back(
                {.nbLignes = int(shownUnder({}).size()),
                 .procLigne = decritNoeuds([=, this](int rank) { return describe(depth, rank); }),
                 .cle = depth});
        }
        SAISVARS_DeclareListe(std::move(tree));
    }

protected:
    virtual bool shows(const Fonction&) const { return true; }
    virtual void dress(DescriptionNoeud& node, const Fonction& function) const = 0;
    virtual void chosen(const Fonction&) {}
    virtual void activate() = 0;
    virtual ScreenAnswer run(int request) = 0;

    const Fonction* selected() const
    {
        const DescriptionNoeud* node = TMyMDIChild::current()->find<TTreeVChamp>()->NoeudChoisi();
        return node ? std::any_cast<const Fonction*>(node->infos) : nullptr;
    }

private:
    std::vector<const Fonction*> shownUnder(const QString& key) const
    {
        std::vector<const Fonction*> children = functionsUnder(key);
        std::erase_if(children, [this](const Fonction* child) { return !shows(*child); });
        return children;
    }

    DescriptionNoeud describe(int depth, int rank) const
    {
        const DescriptionNoeud* parent = CTLTREEV_LitNoeudParent();
        const QString key = parent ? std::any_cast<const Fonction*>(parent->infos)->key : QString();
        const Fonction* function = shownUnder(key).at(rank);
        const int children = int(shownUnder(function->key).size());
        DescriptionNoeud node{.libelle = function->label(),
                              .cleEnfants = children > 0 ? depth + 1 : 0,
                              .nbEnfants = children,
                              .infos = function};
        dress(node, *function);
        return node;
    }

    QString advice_;
};

class ContexteConfidentialite : public ContexteFonctions {
public:
    RightsTable rights;

    ContexteConfidentialite(const RightsTable& stored, QString userName)
        : ContexteFonctions("Vert : autorisé. Orange : en partie. Rouge : interdit. Le choix fait "
                            "sur une ligne vaut pour tout ce qu'elle contient."),
          rights(stored), earlier_{stored}, userName_(std::move(userName))
    {
    }

    void init() override
    {
        ContexteFonctions::init();
        ecran().setTitle("Droits de " + userName_);
    }

private:
    void dress(DescriptionNoeud& node, const Fonction& function) const override
    {
        const std::uint16_t held = rightsOf(rights, function);
        node.image = holdsThroughout(rights, function, noRights)    ? "emblem-error"
                     : holdsThroughout(rights, function, allRights) ? "emblem-success"
                                                                    : "emblem-warning";
        if (held != noRights && held != allRights)
            node.bulle = levelsText(held);
    }

    void chosen(const Fonction& function) override
    {
        SUNT_ActiveBouton(hasLevels(function), Niveaux);
    }

    void activate() override
    {
        const Fonction* function = selected();
        if (function && functionsUnder(function->key).empty())
            ecran().postCommand(
                {Command::Screen, rightsOf(rights, *function) ? Interdire : Autoriser});
    }

    ScreenAnswer run(int request) override
    {
        if (request == Terminer)
            return ScreenAnswer::Close;
        if (request == Fermer)
            return close();
        if (rights != earlier_.back())
            earlier_.push_back(rights);
        if (request == ToutAutoriser) {
            for (const Fonction* heading : functionsUnder({}))
                giveDownwards(rights, *heading, allRights);
            return ScreenAnswer::Redisplay;
        }
        const Fonction* function = selected();
        if (!function || (request == Niveaux && !hasLevels(*function))) {
            bip_erreur();
            return ScreenAnswer::Stay;
        }
        if (request == Niveaux)
            editLevelsUnder(rights, *function);
        else if (request == Autoriser)
            allow(*function);
        else
            giveDownwards(rights, *function, noRights);
        return ScreenAnswer::Redisplay;
    }

    // What was forbidden by mistake is allowed again as it was; allowed once more, for all levels.
    void allow(const Fonction& function)
    {
        const RightsTable* before = nullptr;
        if (holdsThroughout(rights, function, noRights)) {
            before = lastWhere([&](const RightsTable& table) {
                return !holdsThroughout(table, function, noRights);
            });
        }
        if (before)
            giveBack(*before, function);
        else
            giveDownwards(rights, function, allRights);
        for (const Fonction* above = findFunction(function.parentKey());
             above && rightsOf(rights, *above) == noRights;
             above = findFunction(above->parentKey())) {
            before = lastWhere(
                [&](const RightsTable& table) { return rightsOf(table, *above) != noRights; });
            give(rights, *above, before ? rightsOf(*before, *above) : allRights);
        }
    }

    const RightsTable* lastWhere(const std::function<bool(const RightsTable&)>& holds) const
    {
        const auto last = std::find_if(earlier_.rbegin(), earlier_.rend(), holds);
        return last == earlier_.rend() ? nullptr : &*last;
    }

    void giveBack(const RightsTable& before, const Fonction& function)
    {
        give(rights, function, rightsOf(before, function));
        for (const Fonction* child : functionsUnder(function.key))
            giveBack(before, *child);
    }

    ScreenAnswer close()
    {
        const RightsTable& stored = earlier_.front();
        const int answer =
            rights == stored ? Reponse::Abandonner : MAIN_AfficheBoite(Boite::Enregistrer);
        if (answer == Reponse::Abandonner)
            rights = stored;
        return answer == Reponse::Annuler ? ScreenAnswer::Stay : ScreenAnswer::Close;
    }

    std::vector<RightsTable> earlier_; // before each change; the first is the stored one
    QString userName_;
};

class ContexteMenuFonctions : public ContexteFonctions {
public:
    int commande = 0;

    ContexteMenuFonctions()
        : ContexteFonctions("Les fonctions que vous pouvez lancer en ce moment.")
    {
    }

private:
    static bool runs(const Fonction& function)
    {
        return etatCommande(commandOfRightCode(function.number())) == EtatCommande::Active &&
               UFILED_FonctionAutorisee(function.number());
    }

    bool shows(const Fonction& function) const override
    {
        return runs(function) || std::ranges::any_of(functionsUnder(function.key),
                                                     [this](auto* child) { return shows(*child); });
    }

    void dress(DescriptionNoeud& node, const Fonction& function) const override
    {
        node.image = function.marker('I').value_or("");
        node.developpe = node.ouvert = function.parentKey().isEmpty();
    }

    void activate() override { ecran().postCommand({Command::Screen, Terminer}); }

    ScreenAnswer run(int request) override
    {
        if (request != Terminer)
            return ScreenAnswer::Close;
        const Fonction* function = selected();
        if (!function || !runs(*function))
            return ScreenAnswer::Stay;
        commande = commandOfRightCode(function->number());
        return ScreenAnswer::Close;
    }

    void init() override
    {
        ContexteFonctions::init();
        ecran().setTitle("Toutes les fonctions");
    }
};

} // namespace

bool editNiveaux(const QString& title, std::uint16_t& rights, std::uint16_t* partly)
{
    constexpr int groupe = 203;
    QString shownTitle = title;
    QString advice = "L'utilisateur n'accède qu'aux fiches dont le niveau est coché.";
    if (partly && *partly != noRights)
        advice += " Un niveau marqué d'un trait n'est accordé que pour une partie des fonctions.";
    std::uint32_t edited = rights | (partly ? *partly : 0u) << levelCount;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(groupe, 3, edited);
    contexte->bind(groupe, 4, shownTitle);
    contexte->bind(groupe, 5, advice);
    contexte->onRequest(1, [&](ScreenCall& call) {
        if (call.request != TousNiveaux && call.request != AucunNiveau)
            return ScreenAnswer::Close;
        edited = call.request == TousNiveaux ? allRights : noRights;
        return ScreenAnswer::Redisplay;
    });
    if (OuvreEcran(EcranNiveaux, contexte) != Valider)
        return false;
    rights = std::uint16_t(edited);
    if (partly)
        *partly = std::uint16_t(edited >> levelCount);
    return true;
}

bool EcranConfidentialite(RightsTable& rights, const QString& userName)
{
    const auto contexte = std::make_shared<ContexteConfidentialite>(rights, userName);
    OuvreEcran(EcranDroits, contexte, {.modes = {0, FamilleDroits}});
    return std::exchange(rights, contexte->rights) != contexte->rights;
}

int chooseCommande()
{
    const auto contexte = std::make_shared<ContexteMenuFonctions>();
    OuvreEcran(EcranDroits, contexte, {.modes = {0, FamilleMenu}});
    return contexte->commande;
}

} // namespace ravo
