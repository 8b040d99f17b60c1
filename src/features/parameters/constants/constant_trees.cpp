#include "features/parameters/constants/constant_trees.h"

#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/parameters/constants/constant_list.h"
#include "features/parameters/constants/record/constant_entry.h"
#include "toolkit/fields/lists/tree_field.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/lists/tree_levels.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QTreeWidget>

namespace ravo {
namespace {

enum Ecran { Operandes = 1204, Dependances = 1360, Composition = 4201 };

constexpr int listeArbre = 4;
constexpr int listeUtilisations = 3;
constexpr int champArbre = 10;
constexpr int messageCirculaire = 184;

struct Noeud {
    QString code;       // empty for a number
    QStringList chemin; // the constants above it
    std::vector<Composant> enfants;

    bool circulaire() const { return !code.isEmpty() && chemin.contains(code); }
};

// Nodes are made as the user opens them. The definition of the selected one shows as 200/3.
class ArbreConstante : public ContexteStandard {
protected:
    explicit ArbreConstante(const QString& code) : racine_(code)
    {
        choisi_.code = code;
        const auto root = [this](int) { return describe({{}, Operand::ofCode(racine_)}, {}); };
        const auto child = [this](int rank) {
            const auto& parent = std::any_cast<const Noeud&>(CTLTREEV_LitNoeudParent()->infos);
            return describe(parent.enfants.at(rank), parent.chemin + QStringList(parent.code));
        };
        declareArbre(*this, listeArbre,
                     {{.nbLignes = 1, .procLigne = decritNoeuds(root)},
                      {.procLigne = decritNoeuds(child), .cle = 1}});
        onField(champArbre, [this](FieldCall& call) {
            const Noeud* noeud = call.event == noeudChoisi ? CTLTREEV_ObjetNoeud<Noeud>() : nullptr;
            if (!noeud)
                return Answer::Yes;
            choisi_ = *noeud;
            return Answer::YesRedisplay;
        });
        bind("definition", definition_);
        onField(definition_, [this](FieldCall&) {
            const std::optional<F_CST> c = readConstante(choisi_.code);
            definition_ =
                c ? RedigeConstante(*c, readDetail(*c), {.complete = true}).join('\n') : "";
            return Answer::Yes;
        });
    }

    virtual std::vector<Composant> enfantsDe(const F_CST& constante,
                                             const DetailConstante& detail) = 0;
    virtual QString libelleDe(const F_CST& constante)
    {
        return constante.CT_Code.text() + " – " + constante.CT_Intitule.text();
    }
    virtual QString libelleDuNombre(const Composant& composant)
    {
        return LibelleOperande(composant.operande);
    }

    QString racine_;
    Noeud choisi_;

private:
    DescriptionNoeud describe(const Composant& composant, const QStringList& chemin)
    {
        const bool isCode = composant.operande.isCode();
        Noeud noeud{isCode ? composant.operande.code().text() : QString(), chemin, {}};
        DescriptionNoeud node{.libelle = {}, .cleEnfants = 1};
        const std::optional<F_CST> constante = isCode ? readConstante(noeud.code) : std::nullopt;
        if (!isCode) {
            node.libelle = libelleDuNombre(composant);
        } else if (!constante || noeud.circulaire()) {
            node.libelle = programText(constante ? u"CSTCIR" : u"CSTINC").arg(noeud.code);
            node.image = "dialog-warning";
        } else {
            const DetailConstante detail = readDetail(*constante);
            noeud.enfants = enfantsDe(*constante, detail);
            node.libelle = libelleDe(*constante);
            node.image = iconeDuType(constante->CT_TypeCst);
            node.titreBulle = constante->CT_Intitule;
            node.bulle = RedigeConstante(*constante, detail).join('\n');
        }
        if (!composant.mot.isEmpty())
            node.libelle.prepend(composant.mot.trimmed() + "  ");
        node.nbEnfants = int(noeud.enfants.size());
        node.cleEnfants = node.nbEnfants > 0;
        node.developpe = node.ouvert = node.choisi = chemin.isEmpty();
        node.infos = std::move(noeud);
        return node;
    }

    QString definition_;
};

class ArbreDependances : public ArbreConstante {
public:
    explicit ArbreDependances(const QString& code) : ArbreConstante(code)
    {
        load();
        bind("racine", racine_);
        bind("intitule", intitule_);
        onValidate(racine_, [this](FieldCall& call) { return changeRacine(call); });
        for (int column = 0; column < int(shown_.size()); ++column)
            bind(201, column + 1, shown_[column]);
        MemoryRows::declare(
            *this, listeUtilisations, utilisations_, [this](const Dependance& user) {
                shown_ = {user.code.text(), user.intitule, nomDuType(user.type), user.memo};
            });
    }

private:
    void load()
    {
        intitule_ = intituleConstante(Operand::ofCode(racine_));
        utilisations_ = BSEL_D_ListeDependances(racine_);
        choisi_ = {racine_, {}, {}};
    }

    Answer changeRacine(FieldCall& call)
    {
        QString code = call.value.text();
        if (call.zoom() ? !CST_L_ChoisitConstante(code) : !call.changed())
            return yesIf(!call.zoom());
        if (!readConstante(code)) {
            MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeInconnu);
            return Answer::No;
        }
        call.value.setText(code);
        racine_ = code;
        load();
        return Answer::YesRedisplay;
    }

    std::vector<Composant> enfantsDe(const F_CST& constante, const DetailConstante& detail) override
    {
        std::vector<Composant> enfants;
        QStringList seen;
        for (const Composant& composant : composantsDe(constante, detail)) {
            const QString code = composant.operande.code().text();
            if (composant.operande.isCode() && !seen.contains(code)) {
                seen << code;
                enfants.push_back({{}, composant.operande});
            }
        }
        return enfants;
    }

    QString intitule_;
    std::vector<Dependance> utilisations_;
    std::array<QString, 4> shown_;
};

class ArbreComposition : public ArbreConstante {
public:
    explicit ArbreComposition(const QString& code) : ArbreConstante(code)
    {
        FIN_STD_DeclareCommande(Commande::Modifier, [this] {
            if (choisi_.circulaire())
                MAIN_AfficheMessage(Boite::Information, messageCirculaire);
            const std::optional<F_CST> constante = readConstante(choisi_.code);
            if (!constante || !CST_CodeHorsEdition(*constante))
                bip_erreur();
            else if (requireRight(DroitConstante::Modifier))
                CST_G_GereConstante({.mode = ModeFiche::Modification, .constante = &*constante});
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Resserrer, [this] { return indente(-1); });
        FIN_STD_DeclareCommande(Elargir, [this] { return indente(1); });
    }

private:
    void init() override
    {
        ArbreConstante::init();
        indente(0);
    }

    enum Bouton { Resserrer = 5200, Elargir = 5201 };

    // In blanks.
    ScreenAnswer indente(int pas)
    {
        constexpr int retraitMaximal = 20;
        retrait_ = std::clamp(retrait_ + pas, 0, retraitMaximal);
        QTreeWidget& tree = TMyMDIChild::current()->find<TTreeVChamp>()->view();
        tree.setIndentation(retrait_ * tree.fontMetrics().horizontalAdvance(' '));
        return ScreenAnswer::Stay;
    }

    std::vector<Composant> enfantsDe(const F_CST& constante, const DetailConstante& detail) override
    {
        return composantsDe(constante, detail);
    }

    QString libelleDuNombre(const Composant& composant) override
    {
        const QString number = LibelleOperande(composant.operande);
        return composant.mot == "rub." ? number + " – " + intituleDeLaRubrique(number.toInt())
                                       : number;
    }

    int retrait_ = 6;
};

class ArbreOperandes : public ArbreConstante {
public:
    explicit ArbreOperandes(const QString& code) : ArbreConstante(code) {}

private:
    std::vector<Composant> enfantsDe(const F_CST& constante, const DetailConstante& detail) override
    {
        if (!hasOperands(constante) || constante.CT_TypeCst == ConstanteBareme)
            return {};
        std::vector<Composant> enfants = composantsDe(constante, detail);
        for (Composant& enfant : enfants)
            enfant.mot.clear();
        return enfants;
    }

    QString libelleDe(const F_CST& constante) override
    {
        return constante.CT_Code.text() + "  (" + nomDuType(constante.CT_TypeCst) + ")";
    }

    QString libelleDuNombre(const Composant& composant) override
    {
        constexpr int decimals = 3;
        const double number = composant.operande.value();
        return ArrondiDecimales(decimals, number) == number ? formatAmount(number, decimals)
                                                            : LibelleOperande(composant.operande);
    }
};

} // namespace

void CSTDEP_G_AfficheDependances(const QString& code)
{
    OuvreEcran(Dependances, std::make_shared<ArbreDependances>(code), {.workspace = true});
}

bool hasComposition(const F_CST& constante)
{
    const int type = constante.CT_TypeCst;
    return type != ConstantePredefinie && type != ConstanteCumul && type != ConstanteCumulBis &&
           type != ConstanteQuestion;
}

void CST_X_AfficheComposition(const QString& code)
{
    OuvreEcran(Composition, std::make_shared<ArbreComposition>(code));
}

bool hasOperands(const F_CST& constante)
{
    const int type = constante.CT_TypeCst;
    return (type >= ConstanteCalcul && type <= ConstanteValeur) || type == ConstanteDate;
}

void CSTARB_AfficheArbre(const QString& code)
{
    OuvreEcran(Operandes, std::make_shared<ArbreOperandes>(code));
}

void declareConstantTreeSamples()
{
    declareScreenSample(Dependances, [] { CSTDEP_G_AfficheDependances("JRS_PERIOD"); });
    declareScreenSample(Composition, [] { CST_X_AfficheComposition("CET_BASE"); });
    declareScreenSample(Operandes, [] { CSTARB_AfficheArbre("CSG_BASE"); });
}

} // namespace ravo
