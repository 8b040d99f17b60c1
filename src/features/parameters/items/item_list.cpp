// The list of the payroll items, flat or beside a tree of their types and funds; and their chooser.
#include "core/database/company/bases.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_KES.h"
#include "core/forms/marks/shared_selection.h"
#include "core/forms/user_settings.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/run_mode.h"
#include "features/parameters/items/item_record.h"
#include "features/parameters/items/items.h"
#include "features/parameters/memo_tabs.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/plan_flags_column.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/tree_field.h"
#include "toolkit/screens/lists/hidden_marks.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/tree_levels.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int traitement = 119;
constexpr int commandeVentilations = 197;
constexpr int commandeListeSeule = 204;
constexpr int droitCreation = 11901;
constexpr int reservationSuppression = 2210;
constexpr int reservationVentilation = 2019;
constexpr int listeArbre = 3;
constexpr int libelleRacine = 366;
constexpr int libellePremierType = 363;
constexpr int typeApresLesAutres = 10;

enum Ecran {
    Liste = 281,
    Ordre = 328,
    MarquesEtArbre = 386,
    AVentiler = 460,
    Seule = 488,
    Arbre = 958,
    Marques = 978
};
enum Champ { Aspect = 12, ChampArbre = 15 };
enum CommandeRubriques {
    CodesMemo = 120,
    Parametrer = 131,
    MarquerStandard = 132,
    Presentation = 143,
    Ventiler = 212,
    EffacerStandard = 215
};

// For those who maintain the plan.
constexpr struct {
    int commande;
    Byte bit;
    char lettre;
} indicateurs[] = {{232, IndicateurPlan::Transmis, 'T'},
                   {233, IndicateurPlan::Standard, 'N'},
                   {234, IndicateurPlan::DeBase, 'B'},
                   {236, IndicateurPlan::Retire, '!'}};

// What a node of the tree keeps of the list; 0 is any.
struct Branche {
    int type = 0;
    int caisse = 0;
};

int screenFor(const ChoixRubrique& choix)
{
    if (interfaceSettings().ArbreRubriques)
        return choix.marques ? MarquesEtArbre : Arbre;
    return choix.marques ? Marques : Liste;
}

class ListeRubriques : public ContexteListe {
public:
    File<F_RUB> rubrique = files().add<F_RUB>();

    ListeRubriques(ModeListe mode, ChoixRubrique choix, bool sansCreation = false)
        : choix_(std::move(choix))
    {
        PrepareCleRubrique(*rubrique, choix_.code);
        if (!found(SCHERCHER(rubrique, 2)))
            prepareCle(Bord::Debut);
        FSS_L_InitContexteListe({.fichier = rubrique,
                                 .index = DonneIndexParcours(!choix_.parCode),
                                 .mode = mode,
                                 .marques = choix_.marques,
                                 .inverse = choix_.inverse,
                                 .choixCoche = true,
                                 .sansCreation = sansCreation});
        FSS_L_DeclareRecherche(rubrique->RU_Rubrique, rubrique->RU_Intitule);
        bind(groupeDuPlan, champDuPlan, indicateurs_);
        onField(Aspect, {.display = [this](FieldCall& call) {
                    if (!rubrique->RU_activite)
                        TList2::FixeAspect(call.field, {.text = Qt::gray}, true);
                    return Answer::Yes;
                }});
        declareCommands();
        declarePlanCommands();
        declareTree();
    }

    void init() override
    {
        ContexteListe::init();
        onglets_.display();
        if (maintenanceDuPlan())
            addColonneDuPlan(*this);
        const bool plan = modeExecution() == ModeExecution::PlanStandard;
        MENU_CocheCommande(interfaceSettings().ArbreRubriques, Presentation);
        MENU_RetireCommande(!plan, Parametrer);
        MENU_RetireCommande(!plan || !choix_.marques, MarquerStandard);
        MENU_RetireCommande(!maintenanceDuPlan(), EffacerStandard);
        for (const auto& indicateur : indicateurs)
            MENU_RetireCommande(!maintenanceDuPlan(), indicateur.commande);
    }

private:
    bool has(Byte bit) const { return rubrique->ZR_RU_FlagInfosGenerales & bit; }

    bool inRange() const
    {
        const PositionRubrique& depart = choix_.depart;
        if (depart.type != 0 && depart.numeroOrdre == 0)
            return rubrique->RU_type == depart.type;
        return std::pair<int, int>(rubrique->RU_type, rubrique->RU_NoDOrdre) >=
               std::pair(depart.type, depart.numeroOrdre);
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(
            inRange() && !has(IndicateurPlan::CodeReserve) &&
            onglets_.accepte(rubrique->RU_CodeMemo) &&
            (branche_.type == 0 || rubrique->RU_type == branche_.type) &&
            (branche_.caisse == 0 || rubrique->RU_Caisse == branche_.caisse) &&
            (!choix_.marqueesSeules || SELECT_EstMarque(choix_.marques, rubrique.recordNumber())) &&
            (!choix_.filtre || choix_.filtre(*rubrique)));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleRubriqueOrdre(*rubrique, bord == Bord::Debut ? 0 : typeApresLesAutres, 0);
        return true;
    }

    void loadLigne() override
    {
        indicateurs_.clear();
        for (const auto& indicateur : indicateurs) {
            if (has(indicateur.bit) && maintenanceDuPlan())
                indicateurs_ += QChar::fromLatin1(indicateur.lettre);
        }
    }

    void ligneChoisie() override
    {
        for (const auto& indicateur : indicateurs)
            MENU_CocheCommande(has(indicateur.bit), indicateur.commande);
    }

    void declareCommands()
    {
        const auto ouvre = [](const OptionsFiche& options) { RUB_G_GereRubrique(options); };
        onListCommand(Commande::Modifier, ouvre);
        onListCommand(Commande::Imprimer, RUB_E_EditeRubriques);
        onListCommand(CodesMemo, Needs::Nothing, [this] { onglets_.modify(); });
        onListCommand(Ventiler, [this] {
            if (const Reservation reservation = ReserveFiche(*this, reservationVentilation))
                ANA_VentilationEntite(GenreVentilation::Rubrique, {}, rubrique->RU_Rubrique);
        });
        FIN_STD_DeclareCommande(Presentation, [this] {
            interfaceSettings().ArbreRubriques = !interfaceSettings().ArbreRubriques;
            branche_ = {};
            FSS_L_GardePosition();
            SUNT_ChangeEcranActif(screenFor(choix_));
            init();
            return ScreenAnswer::Redisplay;
        });
        if (planEnLectureSeule())
            return;
        onListCommand({Commande::Creer, Commande::Dupliquer}, ouvre);
        onListCommand(Commande::Supprimer, [this] { remove(); });
    }

    void remove()
    {
        const Reservation reservation = ReserveTraitement(reservationSuppression);
        if (!reservation)
            return GBITMAP_VideSelection(*this);
        const F_RUB supprimee = *rubrique;
        const RecordNumber position = rubrique.recordNumber();
        if (!RUB_VerifieSuppression(supprimee))
            return;
        FSS_S_OuvreFiche(
            *this, rubrique,
            {.after = [&] { return deleteDependances(supprimee); },
             .end = [&] { SELECT_RetireMarque(choix_.marques, position); },
             .reserve = [] { return ReserveTraitementListe(2000); },
             .designation =
                 QString("%1 - %2").arg(supprimee.RU_Rubrique).arg(supprimee.RU_Intitule.text())});
    }

    void declarePlanCommands()
    {
        constexpr auto flags = &F_RUB::ZR_RU_FlagInfosGenerales;
        onListCommand(Parametrer, [](const OptionsFiche& options) {
            RUB_G_GereRubrique(options, false, true);
        });
        onListCommand(MarquerStandard, [this] {
            for (const F_RUB& each : records(rubrique, 1)) {
                if (each.*flags & IndicateurPlan::Standard)
                    markLigne(true);
            }
        });
        onListCommand(EffacerStandard, [=, this] {
            setIndicateur(rubrique, flags, IndicateurPlan::Standard, false,
                          [this] { return isLigne(); });
        });
        for (const auto& indicateur : indicateurs)
            onListCommand(indicateur.commande, Needs::Marks, [=, this] {
                const EnsembleMarques chosen = marquesOuSelection(*this, choix_.marques);
                basculeIndicateur(rubrique, flags, indicateur.bit, &chosen);
            });
        needRightOf(Commande::Modifier, {Parametrer, EffacerStandard});
        for (const auto& indicateur : indicateurs)
            needRightOf(Commande::Modifier, {indicateur.commande});
    }

    void declareTree()
    {
        enum Niveau { Types = 1, Caisses };
        const auto caisse = files().add<F_KES>();
        const auto root = [](int) {
            return DescriptionNoeud{.libelle = LibelleCodeC(libelleRacine),
                                    .cleEnfants = Types,
                                    .nbEnfants = RubriqueNet,
                                    .developpe = true,
                                    .ouvert = true,
                                    .choisi = true,
                                    .infos = Branche()};
        };
        const auto type = [](int rank) {
            const int numero = rank + 1;
            const bool cotisations = numero == RubriqueCotisation;
            return DescriptionNoeud{.libelle = LibelleCodeC(libellePremierType + numero - 1),
                                    .image = "folder",
                                    .cleEnfants = cotisations ? Caisses : 0,
                                    .developpe = cotisations,
                                    .ouvert = cotisations,
                                    .infos = Branche{numero}};
        };
        const auto fund = [caisse](int) {
            return DescriptionNoeud{
                .libelle = QString("%1 %2").arg(caisse->KE_Code).arg(caisse->KE_Intitule1.text()),
                .image = "view-financial-account-savings",
                .infos = Branche{RubriqueCotisation, caisse->KE_Code}};
        };
        declareArbre(*this, listeArbre,
                     {{.nbLignes = 1, .procLigne = decritNoeuds(root)},
                      {.procLigne = decritNoeuds(type), .cle = Types},
                      {.fichier = caisse, .procLigne = decritNoeuds(fund), .cle = Caisses}});
        onField(ChampArbre, [this](FieldCall& call) {
            const Branche* branche =
                call.event == noeudChoisi ? CTLTREEV_ObjetNoeud<Branche>() : nullptr;
            if (!branche)
                return Answer::Yes;
            branche_ = *branche;
            return Answer::YesRedisplay;
        });
    }

    ChoixRubrique choix_;
    OngletsMemo onglets_{*this, OngletsMemo::De::Rubriques};
    Branche branche_;
    QString indicateurs_;
};

void manageListAlone()
{
    EXECUTE2_OuvreListe<ListeRubriques>(traitement, Seule, ModeListe::Gestion, ChoixRubrique());
}

void ventileRubriques()
{
    EXECUTE2_OuvreListe<ListeRubriques>(traitement, AVentiler, ModeListe::Gestion, ChoixRubrique());
}

void declareSamples()
{
    declareScreenSample(AVentiler, ventileRubriques);
    declareScreenSample(Seule, manageListAlone);
    for (const Ecran ecran : {Liste, Arbre})
        declareScreenSample(ecran, [=] {
            EXECUTE2_OuvreListe<ListeRubriques>(traitement, ecran, ModeListe::Gestion,
                                                ChoixRubrique());
        });
    declareScreenSample(OngletsMemo::ecranDesCodes, Liste, {Command::Field, CodesMemo});
    for (const Ecran ecran : {Marques, MarquesEtArbre})
        declareScreenSample(ecran, [=] {
            EnsembleMarques marques;
            chooseInList<ListeRubriques>(traitement, ecran, ModeListe::Choix,
                                         ChoixRubrique{.marques = &marques});
        });
    declareScreenSample(Ordre, [] { RUB_ChoisitPositionOrdre(RubriqueBrut, 0); });
    declareScreenSample(FicheRubrique::numeroEcran, [] {
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubriqueType(*rubriques, RubriqueCotisation, 0);
        SCHERCHER(rubriques, 1);
        RUB_G_GereRubrique({.record = rubriques.recordNumber()});
    });
    declareScreenSample(ecranEditionRubriques, RUB_E_EditeRubriques);
}

} // namespace

void RUB_L_GereRubriques()
{
    EXECUTE2_OuvreListe<ListeRubriques>(traitement, screenFor({}), ModeListe::Gestion,
                                        ChoixRubrique());
}

std::optional<F_RUB> ChoisitChamp(const ChoixRubrique& choix)
{
    const auto liste =
        chooseInList<ListeRubriques>(traitement, screenFor(choix), ModeListe::Choix, choix);
    return liste ? std::optional(*liste->rubrique) : std::nullopt;
}

int RUB_ChoisitPositionOrdre(int type, int numeroOrdre)
{
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubriqueOrdre(*rubriques, type, numeroOrdre);
    SCHERCHER(rubriques, DonneIndexParcours(true));
    const ChoixRubrique choix{.code = rubriques->RU_Rubrique, .depart = {.type = type}};
    const auto liste =
        chooseInList<ListeRubriques>(traitement, Ordre, ModeListe::Choix, choix, true);
    return liste ? numeroOrdreApres(type, liste->rubrique->RU_NoDOrdre) : 0;
}

void registerItems()
{
    registerCommand(
        {.numero = traitement, .besoin = Besoin::SocieteOuPlan, .run = RUB_L_GereRubriques});
    registerCommand({.numero = commandeVentilations,
                     .travaux = {Travail::Ventilation},
                     .run = ventileRubriques,
                     .droit = commandeVentilations * 100});
    registerCommand({.numero = commandeListeSeule,
                     .prealables = {Prealable::FermerTout},
                     .run = manageListAlone});
    registerCommand({.numero = droitCreation,
                     .besoin = Besoin::SocieteOuPlan,
                     .run =
                         [] {
                             if (requirePlanModifiable())
                                 RUB_G_GereRubrique({.mode = ModeFiche::Creation});
                         },
                     .droit = droitCreation});

    // The type of a request, unless it is 0, is the only type of item that it takes.
    const auto cherche = [](const DemandeCode& demande) {
        const auto rubriques = demande.owner.files().add<F_RUB>();
        PrepareCleRubrique(*rubriques, int(demande.code.integer()));
        return found(SCHERCHER(rubriques, 2)) &&
               (demande.type == 0 || rubriques->RU_type == demande.type);
    };
    const auto choisit = [](const DemandeCode& demande) {
        const auto accepte = [&,
                              rubriques = demande.owner.files().add<F_RUB>()](const F_RUB& ligne) {
            *rubriques = ligne;
            return !demande.accepte || demande.accepte();
        };
        const auto choisie = ChoisitChamp({.code = int(demande.code.integer()),
                                           .depart = {.type = demande.type},
                                           .filtre = accepte});
        return choisie && demande.code.setNumber(choisie->RU_Rubrique);
    };
    registerChooser(
        NatureCode::Rubrique,
        {.cherche = cherche,
         .choisit = choisit,
         .cree = onNumberCode([](int& code, int) { RUB_G_CreeRubrique(code); }),
         .droitCreation = [](int) { return planEnLectureSeule() ? -1 : droitCreation; }});
    declareSamples();
}

} // namespace ravo
