#include "features/parameters/constants/constant_list.h"

#include "core/database/transaction.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/marks/shared_selection.h"
#include "core/forms/user_settings.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/parameters/constant_usage.h"
#include "core/payroll/parameters/cumul_sets.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/platform/switches.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"
#include "features/parameters/amounts/amounts.h"
#include "features/parameters/constants/constant_print.h"
#include "features/parameters/constants/constant_trees.h"
#include "features/parameters/constants/groups/constant_groups.h"
#include "features/parameters/constants/groups/cumul_chooser.h"
#include "features/parameters/constants/record/constant_entry.h"
#include "features/parameters/memo_tabs.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/fields/lists/tree_field.h"
#include "toolkit/screens/lists/hidden_marks.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/tree_levels.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/screen_services.h"

#include <QScopedValueRollback>

namespace ravo {
namespace {

enum Ecran { SansArbre = 265, AVentiler = 461, AvecArbre = 500 };

enum CommandeConstantes {
    CodesMemo = 120,
    MarquerNouvelles = 132,
    Controler = 200,
    Ventiler = 212,
    Composition = 213,
    Dependances = 214,
    IndicateurReport = 232,
    IndicateurNouvelle = 233,
    IndicateurProtegee = 236,
    EffacerNouvelles = 237,
    Operandes = 239,
    Arbre = 240,
};

struct Indicateur {
    int commande;
    Byte marque;
    QStringView texte;
};
constexpr Indicateur indicateurs[] = {{IndicateurReport, MarqueConstante::AReporter, u"CSTREP"},
                                      {IndicateurNouvelle, MarqueConstante::Nouvelle, u"CSTNOU"},
                                      {IndicateurProtegee, MarqueConstante::Protegee, u"CSTPRO"}};

constexpr int champArbre = 15;
constexpr int listeDesTypes = 3;
constexpr int libelleTousLesTypes = 367;
constexpr int messageCopieRefusee = 74;
constexpr int messageProtegee = 118;
constexpr int fonctionConstantes = 2251;
constexpr int fonctionSuppression = 2000;
constexpr int reservationVentilation = 2020;
constexpr int commandeVentilations = 198;

int ecranDeLaListe()
{
    return interfaceSettings().ArbreConstantes ? AvecArbre : SansArbre;
}

// The first few, so that no kind of user hides the others.
QStringList abridged(const QStringList& users, int mostNamed)
{
    return users.size() > mostNamed ? users.first(mostNamed) << "…" : users;
}

QStringList usersOf(const F_CST& constante)
{
    constexpr int mostFormulas = 8;
    constexpr int mostOthers = 3;
    const Sablier sablier;
    const QString code = constante.CT_Code.text();
    QStringList formules, modeles;
    for (const int rubrique : rubriquesQuiCitent(code))
        formules << programText(u"CSTPAR").arg(rubrique);
    for (const Dependance& user : BSEL_D_ListeDependances(constante.CT_Code))
        formules << user.code.text();
    for (const int modele : modelesQuiCitent(code))
        modeles << programText(u"CSTMOD").arg(modele);
    for (const QString& nature : naturesQuiCitent(constante))
        formules << programText(u"CSTNAT").arg(nature);
    for (const QString& compte : comptesQuiCitent(code))
        modeles << programText(u"CSTECR").arg(compte);
    formules << reglagesQuiCitent(code);
    if (constante.CT_TypeCst == ConstanteCumul)
        formules << ensemblesAvecCumul(constante.CT_Operande1);
    formules.removeDuplicates();

    QStringList users = abridged(formules, mostFormulas) + abridged(modeles, mostOthers);
    if (const QStringList salaries = salariesQuiCitent(constante); salaries.size() == 1)
        users << programText(u"CSTSAL").arg(salaries.first());
    else if (!salaries.isEmpty())
        users << programText(u"CSTSAS")
                     .arg(salaries.size())
                     .arg(abridged(salaries, mostOthers).join(", "));
    return users;
}

// A constant may be deleted while it is in use, so the question says what would then read a zero.
QString designationPourSuppression(const F_CST& constante)
{
    const QString code = constante.CT_Code.text();
    const QStringList users = usersOf(constante);
    const QString name = code + " - " + constante.CT_Intitule.text();
    return users.isEmpty() ? name : name + "\n\n" + programText(u"CSTZER").arg(users.join(", "));
}

class ListeConstantes : public ContexteListe {
public:
    const File<F_CST> constante = files().add<F_CST>();

    ListeConstantes(ModeListe mode, const QString& code, ChoixConstante choix)
        : choix_(std::move(choix))
    {
        if (mode == ModeListe::Gestion)
            choix_.marques = &marques_;
        BSEL_D_PoseCleConstante(*constante, code, 0);
        FSS_L_InitContexteListe({.fichier = constante,
                                 .mode = mode,
                                 .marques = choix_.marques,
                                 .inverse = choix_.inverse,
                                 .choixCoche = true});
        FSS_L_DeclareRecherche(constante->CT_Code, constante->CT_Intitule);
        bind(212, 1, type_);
        bind(212, 2, definition_);
        bind(212, 3, indicateurs_);
        declareRecordCommands();
        declareViews();
        declareFlags();
        declareKinds();
        if (choix_.uneParUne) {
            for (const int commande : {Commande::ToutMarquer, Commande::MarquerLignes}) {
                ScreenHandler& action = FIN_STD_ChercheCommande(commande)->action;
                action = [this, markAll = action](ScreenCall& call) {
                    const QScopedValueRollback marking(markingAll_, true);
                    return markAll(call);
                };
            }
        }
    }

private:
    bool canMark() override { return !markingAll_ || !choix_.uneParUne(*constante); }

    void init() override
    {
        ContexteListe::init();
        onglets_.display();
    }

    RowAnswer acceptLigne() override
    {
        if (diagnosticMode())
            return RowAnswer::Accept;
        const bool ofKind = !hasTree() || typeChoisi_ == 0 ||
                            BSEL_D_TypeConstanteEffectif(*constante) == typeChoisi_;
        return acceptIf(estListee(*constante) && ofKind &&
                        !codeBefore(constante->CT_Code.text(), choix_.depart) &&
                        onglets_.accepte(constante->CT_CodeMemo) &&
                        (!choix_.filtre || choix_.filtre(*constante)));
    }

    bool hasTree() const { return isOpen() && ecran().NumeroEcran() == AvecArbre; }
    bool has(Byte marque) const { return constante->ZR_CT_FlagInfosGenerales & marque; }

    void loadLigne() override
    {
        type_ = nomDuType(BSEL_D_TypeConstanteEffectif(*constante));
        definition_.clear();
        if (constante->CT_TypeCst == ConstanteValeur)
            definition_ = LibelleOperande(constante->CT_Constante1);
        if (constante->CT_TypeCst == ConstanteBareme) {
            DonneesDePaie donnees;
            if (const Operand* given = valeurDonnee(donnees, *constante, figuresDuMois()))
                definition_ = LibelleOperande(*given);
        }
        QStringList etats;
        for (const Indicateur& indicateur : indicateurs) {
            if (has(indicateur.marque))
                etats << programText(indicateur.texte);
        }
        indicateurs_ = etats.join(", ");
    }

    void ligneChoisie() override
    {
        const bool any = nbLignes() > 0;
        for (const auto& [commande, marque, texte] : indicateurs) {
            MENU_RetireCommande(!choix_.marques, commande);
            MENU_CocheCommande(any && has(marque), commande);
        }
        MENU_CocheCommande(force_, Controler);
        MENU_CocheCommande(hasTree(), Arbre);
        MENU_ActiveCommande(choix_.marques && modeExecution() == ModeExecution::PlanStandard,
                            MarquerNouvelles);
        MENU_ActiveCommande(any && constante->CT_TypeCst == ConstanteCumul, Ventiler);
        MENU_ActiveCommande(any && hasComposition(*constante), Composition);
        MENU_ActiveCommande(any && hasOperands(*constante), Operandes);
    }

    void open(const OptionsFiche& options)
    {
        const bool creation = options.mode == ModeFiche::Creation;
        const F_CST current = *constante;
        CST_G_GereConstante({.mode = options.mode,
                             .constante = creation ? nullptr : &current,
                             .serie = creation && options.serie,
                             .force = force_,
                             .workspace = !MAIN_EcranEstModal(),
                             .consultation = options.consultation});
    }

    void declareRecordCommands()
    {
        onListCommand({Commande::Creer, Commande::Modifier},
                      [this](const OptionsFiche& options) { open(options); });
        onListCommand(Commande::Dupliquer, [this](const OptionsFiche& options) {
            const int type = BSEL_D_TypeConstanteEffectif(*constante);
            if (type == ConstantePredefinie || type == ConstanteCumul ||
                type == ConstanteCumulControle)
                MAIN_AfficheMessage(Boite::Information, messageCopieRefusee);
            else
                open(options);
        });
        onListCommand(Commande::Supprimer, [this] { CST_X_SupprimeConstante(); });
        onListCommand(Commande::Imprimer, [] { CST_E_ImprimeConstantes(); });
    }

    void CST_X_SupprimeConstante()
    {
        if (has(MarqueConstante::Protegee) && !diagnosticMode()) {
            MAIN_AfficheMessage(Boite::Information, messageProtegee);
            return;
        }
        const F_CST deleted = *constante;
        const Reservation reservation = ReserveTraitementListe(fonctionConstantes);
        if (!reservation || !requirePlanModifiable())
            return GBITMAP_VideSelection(*this);
        FSS_S_OuvreFiche(*this, constante,
                         {.after =
                              [&] {
                                  return deleteDetail(deleted) &&
                                         (deleted.CT_TypeCst != ConstanteCumul ||
                                          (retireCumulDesEnsembles(deleted.CT_Operande1) &&
                                           deleteVentilations(files(), GenreVentilation::Cumul, {},
                                                              deleted.CT_Operande1)));
                              },
                          .end = [&] { SELECT_RetireMarque(choix_.marques, deleted.NoEnreg); },
                          .reserve = [] { return ReserveTraitementListe(fonctionSuppression); },
                          .designation = designationPourSuppression(deleted)});
    }

    void declareViews()
    {
        onListCommand(Ventiler, [this] {
            if (constante->CT_TypeCst != ConstanteCumul)
                return bip_erreur();
            if (const Reservation reservation = ReserveFiche(*this, reservationVentilation))
                ANA_VentilationEntite(GenreVentilation::Cumul, {}, constante->CT_Operande1);
        });
        onListCommand(Composition, [this] { CST_X_AfficheComposition(constante->CT_Code.text()); });
        onListCommand(Operandes, [this] { CSTARB_AfficheArbre(constante->CT_Code.text()); });
        onListCommand(Dependances, [this] {
            if (requireRight(DroitConstante::Dependances))
                CSTDEP_G_AfficheDependances(constante->CT_Code.text());
        });
        onListCommand(CodesMemo, Needs::Nothing, [this] { onglets_.modify(); });
        FIN_STD_DeclareCommande(Controler, [this] {
            force_ = !force_;
            MENU_CocheCommande(force_, Controler);
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Arbre, [this] {
            FSS_L_GardePosition();
            interfaceSettings().ArbreConstantes = !hasTree();
            typeChoisi_ = 0;
            SUNT_ChangeEcranActif(ecranDeLaListe());
            init();
            return ScreenAnswer::Redisplay;
        });
    }

    // All the records that `wanted` accepts change, or none.
    void setMarque(Byte marque, bool posee, const std::function<bool(const F_CST&)>& wanted)
    {
        if (!requireRight(DroitConstante::Modifier) || !requirePlanModifiable())
            return;
        const auto change = [&] {
            Transaction transaction;
            for (const F_CST& record : records(constante, 1)) {
                if (wanted(record) && !markConstante(constante, marque, posee))
                    return false;
            }
            return transaction.commit();
        };
        if (!change())
            reportFlagNotWritten();
    }

    void declareFlags()
    {
        for (const auto& [commande, marque, texte] : indicateurs) {
            onListCommand(commande, Needs::Marks, [this, marque = marque] {
                const EnsembleMarques chosen = marquesOuSelection(*this, choix_.marques);
                setMarque(marque, !has(marque),
                          [&](const F_CST& record) { return chosen.contains(record.NoEnreg); });
            });
        }
        onListCommand(EffacerNouvelles, [this] {
            setMarque(MarqueConstante::Nouvelle, false,
                      [this](const F_CST&) { return has(MarqueConstante::Nouvelle); });
        });
        onListCommand(MarquerNouvelles, [this] {
            for (const F_CST& record : records(constante, 1)) {
                if (record.CT_NoOrdre == 0 && has(MarqueConstante::Nouvelle))
                    markLigne(true);
            }
        });
    }

    void declareKinds()
    {
        std::vector<int> types;
        for (const CodeTable::Entry& entry : codeTable(TableConstante::Types).entries) {
            if (BSEL_D_TypeConstanteOffert(entry.code - 1))
                types.push_back(entry.code - 1);
        }
        const auto root = [count = int(types.size())](int) {
            return DescriptionNoeud{.libelle = LibelleCodeC(libelleTousLesTypes),
                                    .cleEnfants = 1,
                                    .nbEnfants = count,
                                    .developpe = true,
                                    .ouvert = true,
                                    .choisi = true,
                                    .infos = 0};
        };
        const auto kind = [types](int rank) {
            const int type = types.at(rank);
            return DescriptionNoeud{
                .libelle = nomDuType(type), .image = iconeDuType(type), .infos = type};
        };
        declareArbre(*this, listeDesTypes,
                     {{.nbLignes = 1, .procLigne = decritNoeuds(root)},
                      {.procLigne = decritNoeuds(kind), .cle = 1}});
        onField(champArbre, [this](FieldCall& call) {
            const int* type = call.event == noeudChoisi ? CTLTREEV_ObjetNoeud<int>() : nullptr;
            return type && std::exchange(typeChoisi_, *type) != *type ? Answer::YesRedisplay
                                                                      : Answer::Yes;
        });
    }

    ChoixConstante choix_;
    EnsembleMarques marques_;
    OngletsMemo onglets_{*this, OngletsMemo::De::Constantes};
    int typeChoisi_ = 0;
    bool force_ = true;
    bool markingAll_ = false;
    QString type_;
    QString definition_;
    QString indicateurs_;
};

bool findConstante(const DemandeCode& demande)
{
    const auto constantes = demande.owner.files().add<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, demande.code.text(), 0);
    return found(SCHERCHER(constantes, 1));
}

bool chooseConstante(const DemandeCode& demande)
{
    // The caller's test looks at its own buffer.
    const auto accepte = [&demande](const F_CST& constante) {
        *demande.owner.files().add<F_CST>() = constante;
        return CST_CodeHorsEdition(constante) && (!demande.accepte || demande.accepte());
    };
    QString code = demande.code.text();
    return CST_L_ChoisitConstante(code, {.filtre = accepte}) && demande.code.setText(code);
}

} // namespace

bool CST_L_ChoisitConstante(QString& code, const ChoixConstante& choix)
{
    const auto liste = chooseInList<ListeConstantes>(DroitConstante::Liste, ecranDeLaListe(),
                                                     ModeListe::Choix, code, choix);
    if (liste)
        code = liste->constante->CT_Code.text();
    return bool(liste);
}

void CST_L_GereConstantes()
{
    EXECUTE2_OuvreListe<ListeConstantes>(DroitConstante::Liste, ecranDeLaListe(),
                                         ModeListe::Gestion, QString(), ChoixConstante());
}

namespace {

void ventileCumuls()
{
    EXECUTE2_OuvreListe<ListeConstantes>(DroitConstante::Liste, AVentiler, ModeListe::Gestion,
                                         QString(),
                                         ChoixConstante{.filtre = [](const F_CST& constante) {
                                             return constante.CT_TypeCst == ConstanteCumul;
                                         }});
}

} // namespace

void registerConstantScreens()
{
    registerCommand({.numero = DroitConstante::Liste,
                     .besoin = Besoin::SocieteOuPlan,
                     .run = CST_L_GereConstantes});
    registerCommand({.numero = commandeVentilations,
                     .travaux = {Travail::Ventilation},
                     .run = ventileCumuls,
                     .droit = commandeVentilations * 100});
    registerCommand({.numero = DroitConstante::Creer,
                     .besoin = Besoin::SocieteOuPlan,
                     .run = [] { CST_G_GereConstante({.workspace = true}); },
                     .droit = DroitConstante::Creer});
    registerChooser(NatureCode::Constante,
                    {.cherche = findConstante,
                     .choisit = chooseConstante,
                     .cree =
                         [](const DemandeCode& demande) {
                             if (QString code = demande.code.text(); createConstante(code))
                                 demande.code.setText(code);
                         },
                     .droitCreation = [](int) { return DroitConstante::Creer; },
                     .messageInconnu = MessageStandard::ConstanteInconnue});
    registerConstantGroups();
    registerAmounts();
    registerCumulChooser();

    for (const int ecran : {SansArbre, AvecArbre}) {
        declareScreenSample(ecran, [ecran] {
            EXECUTE2_OuvreListe<ListeConstantes>(DroitConstante::Liste, ecran, ModeListe::Gestion,
                                                 QString(), ChoixConstante());
        });
    }
    declareScreenSample(AVentiler, ventileCumuls);
    declareConstantSamples();
    declareConstantTreeSamples();
    declareScreenSample(ecranEditionConstantes, [] { CST_E_ImprimeConstantes(); });
}

} // namespace ravo
