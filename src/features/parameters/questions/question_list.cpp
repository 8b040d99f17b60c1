// The list of the questions, beside a tree that filters them by nature, type of answer or group.
#include "core/runtime/standard_messages.h"
#include "features/parameters/questions/questions.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/forms/lists/tree_nodes.h"
#include "core/forms/marks/marked_set.h"
#include "core/forms/user_settings.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/platform/switches.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/run_mode.h"
#include "toolkit/common/record_use.h"
#include "toolkit/fields/lists/tree_field.h"
#include "toolkit/screens/lists/hidden_marks.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/tree_levels.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

constexpr int traitement = 379;
constexpr int listeArbre = 2;
constexpr int champArbre = 14;
enum Ecran { Liste = 939, ListeMarquee = 942 };
enum CommandeQuestion {
    MarquerNouvelles = 132,
    Volet = 143,
    Transfert = 232,
    Nouvelle = 233,
    Protegee = 236,
    OublierNouvelles = 237
};
enum Indicateur : Byte {
    Cachee = 0x01,
    Indestructible = 0x04,
    ATransferer = 0x08,
    Nouveaute = 0x20
};

constexpr std::pair<CommandeQuestion, Indicateur> bascules[] = {
    {Transfert, ATransferer}, {Nouvelle, Nouveaute}, {Protegee, Indestructible}};

using Filtre = std::function<bool(const F_QUESTION&)>;

struct Noeud {
    QString libelle;
    Filtre filtre;
    std::vector<Noeud> enfants = {};
};

Noeud noeudDeNature(int nature)
{
    Noeud noeud{LibelleCodeTable(tableNatures, nature + 1), [=](const F_QUESTION& question) {
                    return question.QUEST_NatureDeLaQuestion == nature;
                }};
    using namespace TypeReponse;
    for (const int type : {Choix, NonOui, Valeur, Date, Texte}) {
        if (type == Texte && nature == NatureQuestion::Bulletin)
            continue;
        noeud.enfants.push_back(
            {LibelleCodeTable(tableTypesReponse, type + 1), [=](const F_QUESTION& question) {
                 return question.QUEST_NatureDeLaQuestion == nature &&
                        question.QUEST_TypeDeLaQuestion == type;
             }});
    }
    return noeud;
}

std::vector<Noeud> QUEST_L_ConstruitArbre()
{
    Noeud natures{"Toutes les questions", {}};
    for (const int nature :
         {NatureQuestion::Societe, NatureQuestion::Salarie, NatureQuestion::Bulletin})
        natures.enfants.push_back(noeudDeNature(nature));
    Noeud groupes{"Tous les groupes",
                  [](const F_QUESTION& question) { return !question.QUEST_Groupe.isEmpty(); }};
    for (const F_GROUPE& groupe : records(openFile<F_GROUPE>(), 1)) {
        groupes.enfants.push_back(
            {groupe.GRP_Intitule.isBlank() ? groupe.GRP_Code.text() : groupe.GRP_Intitule.text(),
             [code = groupe.GRP_Code](const F_QUESTION& question) {
                 return question.QUEST_Groupe == code;
             }});
    }
    return {natures, groupes};
}

bool namedByAConstant(const QString& code)
{
    return anyRecord<F_CST>([&](const F_CST& constante) {
        return constante.CT_TypeCst == ConstanteReponse &&
               constante.CT_Constante1.code().text().trimmed() == code.trimmed();
    });
}

bool deleteAnswers(const QString& code)
{
    const auto reponses = openFile<F_REPONSE>();
    for (const F_REPONSE& reponse : records(reponses, 1)) {
        if (reponse.QUEST_Code == code && !written(SDETRUIRE(reponses)))
            return false;
    }
    return true;
}

// The choices carry the flags too, but for the mark of novelty.
bool setFlag(const File<F_QUESTION>& question, Indicateur indicateur, bool on)
{
    const auto set = [=](Byte& flags) { flags = on ? flags | indicateur : flags & ~indicateur; };
    set(question->ZR_QUEST_FlagInfosGenerales);
    const auto choix = openFile<F_CHOIX>();
    PrepareCleChoix(choix, question->QUEST_Code, 0);
    return written(SMODIFIER(question)) &&
           (indicateur == Nouveaute ||
            changeGroup(
                choix, 1,
                [&](const F_CHOIX& each) { return each.QUEST_CODE == question->QUEST_Code; },
                [&](F_CHOIX& each) {
                    set(each.ZR_CHOIX_FlagInfosGenerales);
                    return written(SMODIFIER(choix));
                }));
}

class ListeQuestions : public ContexteListe {
public:
    File<F_QUESTION> question = files().add<F_QUESTION>();

    explicit ListeQuestions(ModeListe mode, const QString& code = {},
                            int nature = NatureQuestion::Toutes, EnsembleMarques* marques = nullptr)
        : nature_(nature > NatureQuestion::Salarie ? NatureQuestion::Toutes : nature),
          marques_(marques)
    {
        PrepareCleQuestion(question, code);
        if (!found(SCHERCHER(question, 2)))
            SPREMIERE(question, 1);
        FSS_L_InitContexteListe({.fichier = question,
                                 .mode = mode,
                                 .marques = marques,
                                 .choixCoche = true,
                                 .requete = 804});
        FSS_L_DeclareRecherche(question->QUEST_Code, question->QUEST_Intitule);
        bind(211, 1, indicateurs_);
        bind("groupe", groupe_);
        onListCommand({Commande::Creer, Commande::Modifier}, QUEST_G_GereQuestion);
        onListCommand(Commande::Imprimer, QUEST_E_ImprimeQuestionnaire);
        onListCommand(Commande::Supprimer, [this] { remove(); });
        declareTree();
        if (marques)
            declareFlags();
    }

    void init() override
    {
        ContexteListe::init();
        DescripteurListe arbre{.numero = listeArbre};
        for (int niveau = 0; niveau < 3; ++niveau) {
            arbre.niveaux.push_back(
                {.nbLignes = int(arbre_.size()),
                 .procLigne = decritNoeuds([=, this](int rank) { return describe(niveau, rank); }),
                 .cle = niveau});
        }
        SAISVARS_DeclareListe(std::move(arbre));
        MENU_CocheCommande(interfaceSettings().ArbreQuestions, Volet);
    }

private:
    // What a guided assistant noted is no question to anybody; whoever copies companies sees it.
    RowAnswer acceptLigne() override
    {
        return acceptIf(
            (marques_ || question->QUEST_NatureDeLaQuestion != NatureQuestion::Assistant) &&
            !(question->ZR_QUEST_FlagInfosGenerales & Cachee) &&
            (nature_ == NatureQuestion::Toutes || question->QUEST_NatureDeLaQuestion == nature_) &&
            (!filtre_ || filtre_(question)));
    }

    void loadLigne() override
    {
        const Byte flags = question->ZR_QUEST_FlagInfosGenerales;
        QStringList etats;
        if (!question->QUEST_EnActivite)
            etats << "Inactive";
        if (flags & Nouveaute)
            etats << "Nouvelle";
        if (flags & Indestructible)
            etats << "Protégée";
        indicateurs_ = etats.join(", ");
        PrepareCleGroupe(*groupes_, question->QUEST_Groupe);
        groupe_ = found(SCHERCHER(groupes_, 1)) ? groupes_->GRP_Intitule.text()
                                                : question->QUEST_Groupe.text();
    }

    void ligneChoisie() override
    {
        if (!marques_)
            return;
        for (const auto& [commande, indicateur] : bascules)
            MENU_CocheCommande(question->ZR_QUEST_FlagInfosGenerales & indicateur, commande);
        MENU_ActiveCommande(modeExecution() == ModeExecution::PlanStandard, MarquerNouvelles);
    }

    DescriptionNoeud describe(int niveau, int rank) const
    {
        const DescriptionNoeud* parent = CTLTREEV_LitNoeudParent();
        const Noeud& noeud =
            (parent ? std::any_cast<const Noeud*>(parent->infos)->enfants : arbre_).at(rank);
        DescriptionNoeud description{.libelle = noeud.libelle,
                                     .cleEnfants = noeud.enfants.empty() ? 0 : niveau + 1,
                                     .nbEnfants = int(noeud.enfants.size()),
                                     .infos = &noeud};
        description.developpe = description.ouvert = &noeud == &arbre_.front();
        return description;
    }

    void declareTree()
    {
        onField(champArbre, [this](FieldCall& call) {
            if (call.displaying())
                return interfaceSettings().ArbreQuestions ? Answer::Yes : Answer::Hidden;
            const DescriptionNoeud* noeud =
                call.event == noeudChoisi ? CTLTREEV_NoeudCourant() : nullptr;
            if (!noeud)
                return Answer::Yes;
            filtre_ = std::any_cast<const Noeud*>(noeud->infos)->filtre;
            return Answer::YesRedisplay;
        });
        FIN_STD_DeclareCommande(Volet, [this] {
            interfaceSettings().ArbreQuestions = !interfaceSettings().ArbreQuestions;
            filtre_ = {};
            MENU_CocheCommande(interfaceSettings().ArbreQuestions, Volet);
            return ScreenAnswer::Redisplay;
        });
    }

    // The upkeep of a plan, where questions are ticked.
    void declareFlags()
    {
        for (const auto& [commande, indicateur] : bascules) {
            onListCommand(commande, Needs::Marks, [this, indicateur = indicateur] {
                const EnsembleMarques chosen = marquesOuSelection(*this, marques_);
                changeFlag(indicateur, !(question->ZR_QUEST_FlagInfosGenerales & indicateur),
                           [&](RecordNumber each) { return chosen.contains(each); });
            });
        }
        for (const auto& [commande, indicateur] : bascules)
            needRightOf(Commande::Modifier, {commande, OublierNouvelles});
        onListCommand(OublierNouvelles,
                      [this] { changeFlag(Nouveaute, false, [](RecordNumber) { return true; }); });
        onListCommand(MarquerNouvelles, [this] {
            for (const F_QUESTION& each : records(openFile<F_QUESTION>(), 2)) {
                if (each.ZR_QUEST_FlagInfosGenerales & Nouveaute)
                    marques_->add(each.NoEnreg);
            }
            FSS_L_AfficheCompteurs();
        });
    }

    static void changeFlag(Indicateur indicateur, bool on,
                           const std::function<bool(RecordNumber)>& concerned)
    {
        const auto change = [&] {
            Transaction transaction;
            const auto questions = openFile<F_QUESTION>();
            for (const F_QUESTION& each : records(questions, 1)) {
                if (concerned(each.NoEnreg) && !setFlag(questions, indicateur, on))
                    return false;
            }
            return transaction.commit();
        };
        if (!change())
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    void remove()
    {
        const F_QUESTION removed = *question;
        const bool protegee =
            (removed.ZR_QUEST_FlagInfosGenerales & Indestructible) && !diagnosticMode();
        FSS_S_OuvreFiche(
            *this, question,
            {.test = [&] { return !protegee && !namedByAConstant(removed.QUEST_Code); },
             .after =
                 [&] {
                     return QUEST_SupprimeChoix(removed.QUEST_Code) &&
                            deleteAnswers(removed.QUEST_Code);
                 },
             .end = [&] { SELECT_RetireMarque(marques_, removed.NoEnreg); },
             .reserve = reserveDeletion,
             .testFirst = true});
    }

    const std::vector<Noeud> arbre_ = QUEST_L_ConstruitArbre();
    const int nature_;
    EnsembleMarques* marques_;
    Filtre filtre_;
    const File<F_GROUPE> groupes_ = files().add<F_GROUPE>();
    QString indicateurs_;
    QString groupe_; // its title
};

} // namespace

void QUEST_L_GereQuestions()
{
    EXECUTE2_OuvreListe<ListeQuestions>(traitement, Liste, ModeListe::Gestion);
}

bool QUEST_L_ChoisitQuestion(QString& code, int nature, EnsembleMarques* marques)
{
    const auto liste = chooseInList<ListeQuestions>(traitement, marques ? ListeMarquee : Liste,
                                                    ModeListe::Choix, code, nature, marques);
    if (liste)
        code = liste->question->QUEST_Code;
    return bool(liste);
}

void registerQuestions()
{
    registerCommand({.numero = traitement,
                     .besoin = Besoin::SocieteOuPlan,
                     .travaux = {Travail::Questionnaires},
                     .run = QUEST_L_GereQuestions});
    registerChooser(
        NatureCode::Question,
        {.cherche =
             [](const DemandeCode& demande) {
                 const auto questions = demande.owner.files().add<F_QUESTION>();
                 PrepareCleQuestion(questions, demande.code.text());
                 return found(SCHERCHER(questions, 2)) &&
                        takeSpelling(demande, questions->QUEST_Code);
             },
         .choisit = onTextCode([](QString& code, int) { return QUEST_L_ChoisitQuestion(code); }),
         .cree = onTextCode([](QString& code, int) { QUEST_G_CreeQuestion(code); }),
         .droitCreation = [](int) { return 37901; }});

    declareChoiceSample();
    declareScreenSample(Liste, QUEST_L_GereQuestions);
    declareScreenSample(ListeMarquee, [] {
        EnsembleMarques marques;
        QString code;
        QUEST_L_ChoisitQuestion(code, NatureQuestion::Toutes, &marques);
    });
    declareScreenSample(EcranQuestion, [] { QUEST_G_GereQuestion({.mode = ModeFiche::Creation}); });
    declareScreenSample(EcranEditionQuestionnaire, QUEST_E_ImprimeQuestionnaire);
    declareScreenSample(EcranEditionReponses,
                        [] { QUEST_E_ImprimeReponses(NatureQuestion::Societe, nullptr); });
}

} // namespace ravo
