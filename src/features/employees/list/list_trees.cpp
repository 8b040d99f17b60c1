#include "features/employees/list/list_trees.h"

#include "core/forms/screen_context.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/lists/tree_field.h"

#include <algorithm>
#include <set>

namespace ravo {
namespace {

constexpr int champArbre = 14;
// The NoListe of a tree is this plus its Volet.
constexpr int avantPremierArbre = 2;
constexpr int niveauInferieur = 1;
constexpr int tableCriteres = 38;
constexpr int tableNiveaux = 527;

constexpr int listeDe(Volet volet)
{
    return avantPremierArbre + int(volet);
}

QString libelleDe(const Affectation& affectation)
{
    if (affectation.code.isBlank())
        return programText(u"SLNAFF").arg(
            LibelleCodeTable(tableCriteres, affectation.genre + 1).toLower());
    const QString code = affectation.code.text().trimmed();
    const QString intitule = affectation.libelle();
    return intitule.isEmpty() ? code : code + " - " + intitule;
}

QString iconOf(int genre)
{
    switch (genre) {
    case GenreCritere::Etablissement:
        return "go-home";
    case GenreCritere::Departement:
        return "folder";
    case GenreCritere::Categorie:
        return "tag";
    default:
        return "group";
    }
}

} // namespace

ArbresSalaries::ArbresSalaries(ContexteEcran& liste, std::function<bool(const F_SAL&)> concerne)
    : liste_(liste), concerne_(std::move(concerne))
{
    SAL_L_ConstruitNiveaux();
    declareOrganisation();
    declareFlatTree(listeDe(Volet::Niveaux), Volet::Niveaux, niveaux_);
    declareFlatTree(listeDe(Volet::Superieurs), Volet::Superieurs, superieurs_);

    liste.onField(champArbre, [this](FieldCall& call) {
        if (call.event == noeudChoisi) {
            choose();
            return Answer::YesRedisplay;
        }
        if (call.field.NoListe != listeDe(volet))
            return call.displaying() ? Answer::Hidden : Answer::No;
        if (call.displaying())
            actualise();
        return Answer::Yes;
    });
}

void ArbresSalaries::setNiveaux(std::vector<int> genres)
{
    genres_ = std::move(genres);
    perime();
}

bool ArbresSalaries::accepte(const F_SAL& salarie) const
{
    switch (volet) {
    case Volet::Organisation:
        return std::ranges::all_of(
            chemin_, [&](const Affectation& level) { return level.contient(salarie); });
    case Volet::Niveaux:
        return !niveau_ || salarie.SA_NiveauHierarchique == *niveau_;
    case Volet::Superieurs:
        return !superieur_ || salarie.SA_MatriculeSuperieurHie == *superieur_;
    default:
        return true;
    }
}

bool ArbresSalaries::choisitUneEquipe() const
{
    return (volet == Volet::Niveaux && niveau_) || (volet == Volet::Superieurs && superieur_);
}

// --- Showing

// Nodes carry their path, not their address: the tree may be built again behind them.
DescriptionNoeud ArbresSalaries::decritNoeud(const Noeud& noeud) const
{
    const bool racine = noeud.chemin.empty();
    const bool auDessusDuChoix =
        noeud.chemin.size() < chemin_.size() &&
        std::equal(noeud.chemin.begin(), noeud.chemin.end(), chemin_.begin());
    const bool ouvert = noeud.chemin.size() <= 1 || auDessusDuChoix;
    return {.libelle = noeud.libelle,
            .image = racine ? "system-users" : iconOf(noeud.chemin.back().genre),
            .cleEnfants = noeud.enfants.empty() ? 0 : niveauInferieur,
            .nbEnfants = int(noeud.enfants.size()),
            .developpe = ouvert,
            .ouvert = ouvert,
            .choisi = noeud.chemin == chemin_,
            .infos = noeud.chemin};
}

void ArbresSalaries::declareOrganisation()
{
    const auto root = [this](int) { return decritNoeud(racine_); };
    const auto child = [this](int rank) -> std::optional<DescriptionNoeud> {
        const Noeud* parent = find(std::any_cast<Chemin>(CTLTREEV_LitNoeudParent()->infos));
        if (!parent || rank >= std::ssize(parent->enfants))
            return std::nullopt;
        return decritNoeud(parent->enfants[rank]);
    };
    declareArbre(liste_, listeDe(Volet::Organisation),
                 {{.nbLignes = 1, .procLigne = decritNoeuds(root)},
                  {.procLigne = decritNoeuds(child), .cle = niveauInferieur}});
}

void ArbresSalaries::declareFlatTree(int numero, Volet tree, std::vector<Choix>& rows)
{
    const auto describe = [this, tree, &rows](int rank) -> std::optional<DescriptionNoeud> {
        if (rank >= std::ssize(rows))
            return std::nullopt;
        const Choix& row = rows[rank];
        const bool byLevel = tree == Volet::Niveaux;
        return DescriptionNoeud{.libelle = row.libelle,
                                .image = byLevel ? "group" : "user-identity",
                                .choisi =
                                    byLevel ? row.niveau == niveau_ : row.superieur == superieur_,
                                .infos = row};
    };
    liste_.handlers().addList(
        numero,
        std::make_shared<DescripteurListe>(DescripteurListe{
            .numero = numero, .nbLignes = int(rows.size()), .procLigne = decritNoeuds(describe)}));
}

void ArbresSalaries::choose()
{
    if (const auto* chemin = CTLTREEV_ObjetNoeud<Chemin>())
        chemin_ = *chemin;
    else if (const auto* row = CTLTREEV_ObjetNoeud<Choix>(); row && volet == Volet::Niveaux)
        niveau_ = row->niveau;
    else if (row)
        superieur_ = row->superieur;
}

// --- Building

void ArbresSalaries::actualise()
{
    if (volet == Volet::Organisation && !std::exchange(organisationAJour_, true))
        SAL_L_ConstruitArbre();
    if (volet == Volet::Superieurs && !std::exchange(superieursAJour_, true)) {
        SAL_L_ConstruitSuperieurs();
        SAISVARS_FixeNbLignesListe(listeDe(volet), int(superieurs_.size()));
    }
}

void ArbresSalaries::SAL_L_ConstruitArbre()
{
    racine_ = {.chemin = {}, .libelle = programText(u"SLTOUT"), .enfants = {}};
    FileOwner owner;
    for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 0)) {
        if (concerne_(salarie))
            SAL_L_AjouteSalarieArbre(salarie);
    }
    if (!find(chemin_))
        chemin_.clear();
}

void ArbresSalaries::SAL_L_AjouteSalarieArbre(const F_SAL& salarie)
{
    const auto codeOf = [](const Noeud& noeud) { return noeud.chemin.back().code.bytes(); };
    Noeud* noeud = &racine_;
    for (const int genre : genres_) {
        const Affectation affectation{genre, codeDAffectation(salarie, genre)};
        auto child = std::ranges::lower_bound(noeud->enfants, affectation.code.bytes(), {}, codeOf);
        if (child == noeud->enfants.end() || child->chemin.back() != affectation) {
            child = noeud->enfants.insert(child, {noeud->chemin, libelleDe(affectation), {}});
            child->chemin.push_back(affectation);
        }
        noeud = &*child;
    }
}

const ArbresSalaries::Noeud* ArbresSalaries::find(const Chemin& chemin) const
{
    const Noeud* noeud = &racine_;
    for (const Affectation& level : chemin) {
        const auto child = std::ranges::find(noeud->enfants, level,
                                             [](const Noeud& each) { return each.chemin.back(); });
        if (child == noeud->enfants.end())
            return nullptr;
        noeud = &*child;
    }
    return noeud;
}

void ArbresSalaries::SAL_L_ConstruitNiveaux()
{
    niveaux_.push_back({programText(u"SLTOUT")});
    for (const CodeTable::Entry& entry : codeTable(tableNiveaux).entries) {
        const QString libelle = LibelleCodeTable(tableNiveaux, entry.code);
        if (!libelle.isEmpty())
            niveaux_.push_back({.libelle = libelle, .niveau = entry.code - 1});
    }
}

void ArbresSalaries::SAL_L_ConstruitSuperieurs()
{
    FileOwner owner;
    const File<F_SAL> salaries = owner.files().add<F_SAL>();
    std::set<std::string, std::less<>> codes;
    for (const F_SAL& salarie : records(salaries, 0)) {
        const std::string_view code = salarie.SA_MatriculeSuperieurHie.bytes();
        if (!code.empty() && !codes.contains(code))
            codes.emplace(code);
    }

    superieurs_.clear();
    for (const std::string& code : codes) {
        salaries->SA_Matricule.assignBytes(code);
        // The matricule tells two namesakes apart.
        if (found(SCHERCHER(salaries, 1)))
            superieurs_.push_back(
                {.libelle = QString("%1 %2 (%3)")
                                .arg(salaries->SA_Nom.text(), salaries->SA_Prenom.text(),
                                     salaries->SA_Matricule.text().trimmed()),
                 .superieur = salaries->SA_Matricule});
    }
    std::ranges::sort(superieurs_, [](const Choix& a, const Choix& b) {
        return foldText(a.libelle) < foldText(b.libelle);
    });
    superieurs_.insert(superieurs_.begin(),
                       {{.libelle = programText(u"SLTOUT")},
                        {.libelle = programText(u"SLAUCU"), .superieur = ShortString<10>()}});
    if (superieur_ && !superieur_->isEmpty() && !codes.contains(superieur_->bytes()))
        superieur_.reset();
}

} // namespace ravo
