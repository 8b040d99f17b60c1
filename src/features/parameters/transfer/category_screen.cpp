// What to copy: the categories, and the list in which each is marked.
#include "core/datamodel/records/F_CST.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/run_mode.h"
#include "features/funds/funds.h"
#include "features/parameters/constants/constant_list.h"
#include "features/parameters/constants/groups/constant_groups.h"
#include "features/parameters/items/items.h"
#include "features/parameters/models/models.h"
#include "features/parameters/questions/questions.h"
#include "features/parameters/transfer/transfer_screens.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_commands.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran {
    Categories = 8200,
    Elements = 8201,
    VersSocietes = 364,
    VersPlans = 861,
    DuPlan = 854
};
enum CommandeMain { Societes = 177, Plans = 279, SocietesDuPlan = 285 };

// The chooser of the categories that have no list of their own.
class ListeElements : public ContexteStandard {
public:
    ListeElements(const QString& titre, const std::vector<ElementTransfert>& elements,
                  EnsembleMarques& marques)
        : elements_(elements), marques_(marques)
    {
        setSubtitle(titre);
        bind("code", shown_.code);
        bind("titre", shown_.titre);
        bind("marque", marque_);
        onValidate(champCommandes, [this](FieldCall& call) { return mark(call.command); });
        rows_ = &MemoryRows::declare(*this, 1, elements_, [this](const ElementTransfert& element) {
            shown_ = element;
            marque_ = marques_.contains(element.numero) ? "*" : "";
        });
        for (const int commande : {Commande::MarquerLignes, Commande::DemarquerLignes}) {
            FIN_STD_DeclareCommande(commande, [this, commande] {
                // The search box hides some.
                const TList2* liste = TList2::find();
                for (std::size_t row = 0; row < elements_.size(); ++row) {
                    if (!liste || liste->neighbour(RowPosition(row + 1), 0) != 0)
                        marques_.set(elements_[row].numero, commande == Commande::MarquerLignes);
                }
                return ScreenAnswer::Redisplay;
            });
        }
    }

    void init() override
    {
        ContexteStandard::init();
        FIN_STD_DeclareRaccourci(Qt::Key_Plus, {Command::Field, Commande::Marquer});
        FIN_STD_DeclareRaccourci(Qt::Key_Minus, {Command::Field, Commande::Demarquer});
    }

private:
    Answer mark(int commande)
    {
        if (commande == 0 || !rows_->hasCurrent())
            return Answer::Yes;
        for (const std::size_t row : lignesChoisies(1)) {
            const RecordNumber numero = elements_[row].numero;
            marques_.set(numero, commande == Commande::Marquer || (commande == Commande::Modifier &&
                                                                   !marques_.contains(numero)));
        }
        return Answer::YesRedisplay;
    }

    const std::vector<ElementTransfert> elements_;
    EnsembleMarques& marques_;
    MemoryRows* rows_ = nullptr;
    ElementTransfert shown_;
    QString marque_;
};

// Opens the list of a category; its ticks go to the set.
void markCategorie(const CategorieTransfert& categorie, EnsembleMarques& marques)
{
    QString code;
    int numero = 0;
    switch (categorie.genre) {
    case GenreTransfert::Constantes:
        CST_L_ChoisitConstante(code, {.marques = &marques, .uneParUne = [](const F_CST& constante) {
                                          return estPropreALaSociete(constante.CT_Code.text());
                                      }});
        return;
    case GenreTransfert::Rubriques:
        ChoisitChamp({.marques = &marques, .parCode = true});
        return;
    case GenreTransfert::Caisses:
        KES_L_ChoisitCaisse(marques);
        return;
    case GenreTransfert::Modeles:
        BMOD_L_ChoisitModele(numero, 0, &marques);
        return;
    case GenreTransfert::Groupes:
        ChoisitElementParametre(code, {.selection = &marques});
        return;
    case GenreTransfert::Questions:
        QUEST_L_ChoisitQuestion(code, NatureQuestion::Toutes, &marques);
        return;
    default:
        markElements(titreCategorie(categorie), elementsTransfert(categorie), marques);
    }
}

class ChoixDesCategories : public ContexteStandard {
public:
    ChoixDesCategories(CiblesTransfert cibles, int ecranCibles)
    {
        enum { Suite = 150 };
        for (const CategorieTransfert& categorie : categoriesTransfert())
            categories_.push_back(categorie);
        bind("categorie", titre_);
        bind("nombre", nombre_);
        rows_ = &MemoryRows::declare(*this, 1, categories_, [this](const CategorieTransfert& each) {
            titre_ = titreCategorie(each);
            nombre_ = demande_.nombre(each);
        });
        onValidate(champCommandes, [this](FieldCall& call) {
            if (call.command != Commande::Modifier || !rows_->hasCurrent())
                return Answer::Yes;
            const CategorieTransfert categorie = categories_[rows_->current()];
            markCategorie(categorie, demande_.marques(categorie));
            return Answer::YesRedisplay;
        });
        // On the selected categories.
        FIN_STD_DeclareCommande(Commande::MarquerLignes, [this] { return markAll(true); });
        FIN_STD_DeclareCommande(Commande::DemarquerLignes, [this] { return markAll(false); });
        FIN_STD_DeclareCommande(Suite, [this, cibles, ecranCibles] {
            if (demande_.estVide()) {
                bip_erreur();
                MAIN_AfficheBoite(Boite::Information, programText(u"TRFRIE"));
            } else {
                TRANSFERT_ChoisitCibles(demande_, cibles, ecranCibles);
            }
            return ScreenAnswer::Redisplay;
        });
    }

private:
    ScreenAnswer markAll(bool marque)
    {
        for (const std::size_t row : lignesChoisies(1)) {
            EnsembleMarques& marques = demande_.marques(categories_[row]);
            const EnsembleMarques avant = std::exchange(marques, {});
            if (!marque)
                continue;
            for (const ElementTransfert& element : elementsTransfert(categories_[row]))
                marques.set(element.numero, !element.propre || avant.contains(element.numero));
        }
        return ScreenAnswer::Redisplay;
    }

    std::vector<CategorieTransfert> categories_;
    DemandeTransfert demande_;
    MemoryRows* rows_ = nullptr;
    QString titre_;
    int nombre_ = 0;
};

// A row of the menu that only shows in a plan, or only out of one.
std::function<QString()> libelleSiPlan(bool plan, const char* texte)
{
    return [plan, texte] {
        return (modeExecution() != ModeExecution::Normal) == plan
                   ? programText(QString::fromLatin1(texte))
                   : QString();
    };
}

} // namespace

void markElements(const QString& titre, const std::vector<ElementTransfert>& elements,
                  EnsembleMarques& marques)
{
    OuvreEcran(Elements, std::make_shared<ListeElements>(titre, elements, marques));
}

void EMS_D_LanceTraitementSocietes(CiblesTransfert cibles, int ecran)
{
    OuvreEcran(Categories, std::make_shared<ChoixDesCategories>(cibles, ecran));
}

void registerTransferCommands()
{
    const auto offre = [](CommandeMain numero, CiblesTransfert cibles, int ecran) {
        return MainCommand{.numero = numero,
                           .prealables = {Prealable::FermerTout, Prealable::Societe},
                           .besoin = Besoin::SocieteOuPlan,
                           .run = [=] { EMS_D_LanceTraitementSocietes(cibles, ecran); },
                           .droit = droitTransfert(cibles)};
    };
    MainCommand societes = offre(Societes, CiblesTransfert::Societes, VersSocietes);
    societes.libelle = libelleSiPlan(false, "TRFSOC");
    registerCommand(societes);
    MainCommand duPlan = offre(SocietesDuPlan, CiblesTransfert::Societes, DuPlan);
    duPlan.libelle = libelleSiPlan(true, "TRFPLA");
    registerCommand(duPlan);
    registerCommand(offre(Plans, CiblesTransfert::Plans, VersPlans));

    declareScreenSample(
        Categories, [] { EMS_D_LanceTraitementSocietes(CiblesTransfert::Societes, VersSocietes); });
    declareScreenSample(Elements, [] {
        EnsembleMarques marques;
        markCategorie({GenreTransfert::Conventions}, marques);
    });
}

} // namespace ravo
