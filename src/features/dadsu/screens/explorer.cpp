// The declarations of a family, and all that can be done with one.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/platform/switches.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/establishments/fund_attachments.h"
#include "features/company/parameters/parameter_screens.h"
#include "features/dadsu/rules/declaration_tree.h"
#include "features/dadsu/rules/records/F_TDU_DECLARATION.h"
#include "features/dadsu/rules/records/F_TDU_ENTETE.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "features/documents/employee_prints.h"
#include "toolkit/screens/bars/explorer_bar.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

enum Message {
    NormeRemplacee = 43,
    Supprimer = 6800,
    SuppressionRefusee = 6801,
    BaseFermee = 6802,
    Purgees = 6803,
    TablesRelues = 6816,
};
enum Table { Natures = 399, Types = 400 };
const QString rectificative = "53";
const QString neant = "55";

// The actions of the explorer bar. The screen commands have the same numbers, from 600. From 100 on
// a link runs that command of the program.
enum Action {
    Actualiser = 50,
    ParametresDePaie = 52,
    Preparer = 53,
    Rectifier = 54,
    Completer = 55,
    EditerAnomalies = 56,
    EditerTotaux = 57,
    CompteRendu = 58,
    EditerPrudhommes = 59,
    SupprimerUne = 60,
    Purger = 61,
    Transferer = 62,
    Ouvrir = 63,
    VoirEnTete = 72,
    VoirSalaries = 73,
    VoirHonoraires = 74,
    VoirEtablissements = 75,
    EditerRetraite = 80,
    Societe = 83,
    Rattachements = 84,
    FichesSalaries = 85,
    EditerSalaries = 86,
    EditerEtablissements = 87,
    Controler = 88,
    EditerHonoraires = 89,
    Envoyer = 90,
    Exporter = 98,
    PremiereCommande = 100,
};
constexpr int premiereAction = 600;
constexpr int droitSociete = 12000;
constexpr int droitParametresDePaie = 12700;

// What writes in the declarations needs the right of the list's standard command.
int rightOf(int action)
{
    enum { Creer = 44101, Modifier = 44102, SupprimerDeclaration = 44103 };
    static const std::map<int, int> rights = {{Preparer, Creer},
                                              {Rectifier, Creer},
                                              {Completer, Modifier},
                                              {SupprimerUne, SupprimerDeclaration},
                                              {Purger, SupprimerDeclaration}};
    const auto right = rights.find(action);
    return right == rights.end() ? 0 : right->second;
}
constexpr int champFiltre = 1;

class PurgeDADSU : public ContexteStandard {
public:
    PurgeDADSU()
    {
        bind("avant", avant);
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            if (avant != 0)
                return ScreenAnswer::Close;
            MAIN_AfficheBoite(Boite::Information, programText(u"DUCLIM"));
            return ScreenAnswer::FirstField;
        });
    }
    Day avant;
};

class ExplorateurDADSU : public ContexteStandard {
public:
    explicit ExplorateurDADSU(FamilleDADSU famille)
        : famille_(famille),
          liste_(MemoryRows::declare(
              *this, 1, lignes_, [this](const ClasseTDU_Declaration& ligne) { montree_ = ligne; }))
    {
        bind("nature", montree_.nature);
        bind("type", montree_.type);
        bind("libelle", montree_.libelle);
        bind("debut", montree_.debut);
        bind("fin", montree_.fin);
        bind("creee", montree_.creee);
        bind("transferee", montree_.transferee);
        linkDetailDADSU(*this, choisie_);
        bind("annee", annee_);
        bind("partie", partie_);
        onValidate(champFiltre, [this](FieldCall& call) {
            if (!call.changed() || !call.field.donnee.setNumber(call.value.number()))
                return Answer::Yes;
            reload(0);
            return Answer::YesRedisplay;
        });
        liste_.onSelection = [this] {
            refreshLinks();
            const ClasseTDU_Declaration chosen = current() ? *current() : ClasseTDU_Declaration();
            if (std::exchange(choisie_, chosen).id != chosen.id)
                FIN_STD_EnvoieCommande(ecran(), {Command::Screen, premiereAction + Actualiser});
        };
        for (int action = Actualiser; action < PremiereCommande; ++action)
            FIN_STD_DeclareCommande(premiereAction + action,
                                    [this, action] { return act(action); });
        reload(0); // the one that was prepared last: it replaces the others
    }

    void init() override
    {
        ContexteStandard::init();
        TQNExplorerBar* const barre = bar();
        if (!barre)
            return;
        barre->unSeulGroupeOuvert = false;
        constexpr int formerLayout = 810;
        if (famille_ != FamilleDADSU::Mensuelle &&
            ParametrePresent(u"/OLDDADSU", Qt::CaseInsensitive))
            barre->numero = formerLayout;
        barre->FiltreOption = [](int option) {
            return option == 0 || ParametrePresent(u"/DECLARE", Qt::CaseInsensitive);
        };
        barre->LienDisponible = [this](int action) { return isAvailable(action); };
        barre->ActiveLien = [this](const LienExplorateur& lien) {
            if (lien.command >= PremiereCommande)
                runCommand(lien.command);
            else
                FIN_STD_EnvoieCommande(ecran(), {Command::Screen, premiereAction + lien.command});
            return true;
        };
    }

private:
    TQNExplorerBar* bar() { return static_cast<TMyMDIChild&>(ecran()).find<TQNExplorerBar>(); }
    void refreshLinks()
    {
        if (TQNExplorerBar* const barre = bar())
            barre->MetAJourEtats();
    }

    const ClasseTDU_Declaration* current() const
    {
        return liste_.hasCurrent() ? &lignes_[liste_.current()] : nullptr;
    }

    bool isAvailable(int action) const
    {
        static const std::set<int> always = {Actualiser,    ParametresDePaie, Preparer,
                                             CompteRendu,   Societe,          Rattachements,
                                             FichesSalaries};
        static const std::set<int> notOfFees = {
            Rectifier,    Completer,      EditerAnomalies, EditerTotaux,        EditerPrudhommes,
            VoirSalaries, EditerRetraite, EditerSalaries,  EditerEtablissements};
        if (action >= PremiereCommande || always.contains(action))
            return true;
        const ClasseTDU_Declaration* const ligne = current();
        if (!ligne)
            return false;
        if (ligne->nature.startsWith(natureHonoraires) && notOfFees.contains(action))
            return false;
        return action != Completer ||
               (!ligne->type.startsWith(rectificative) && !ligne->type.startsWith(neant));
    }

    bool isShown(const Day& debut) const
    {
        enum { Toutes, Precedente };
        const CalendarDate date = DateDepuisJour(debut);
        const int monthsOfPart = famille_ == FamilleDADSU::Mensuelle ? 1 : 3;
        return (annee_ == Toutes ||
                date.annee == parametresPaie().PP_AnneeEnCours - (annee_ == Precedente)) &&
               (partie_ == 0 || (date.mois - 1) / monthsOfPart == partie_ - 1);
    }

    void read()
    {
        lignes_ = declarations();
        std::erase_if(lignes_, [this](const auto& ligne) { return !isShown(ligne.debut); });
    }

    std::vector<ClasseTDU_Declaration> declarations() const
    {
        std::vector<ClasseTDU_Declaration> lignes;
        const BaseDADSU base(GSOC_CheminBase());
        if (!base) {
            MAIN_AfficheMessage(Boite::Information, BaseFermee);
            return lignes;
        }
        const auto entetes = base.fichier<F_TDU_ENTETE>();
        for (const F_TDU_DECLARATION& each : records(base.fichier<F_TDU_DECLARATION>(), 1)) {
            PrepareCleEnteteDADSU(entetes, each.IdDeclaration);
            if (each.Variante != Byte(famille_) || !found(SCHERCHER(entetes, 1)))
                continue;
            const F_TDU_ENTETE& entete = entetes;
            const auto identity = [](const auto& siren, const auto& nic, const auto& nom) {
                return QString("%1 %2   %3").arg(siren, nic, nom).trimmed();
            };
            lignes.push_back(
                {.id = each.IdDeclaration,
                 .nature = famille_ == FamilleDADSU::Annuelle
                               ? libelleDuCodeDADSU(Natures, entete.Nature)
                               : entete.Nature + " - " + titreDeLaNature(famille_, 0),
                 .type = entete.TypeDeclaration == rectificative
                             ? rectificative + " - Rectificative"
                             : libelleDuCodeDADSU(Types, entete.TypeDeclaration),
                 .libelle = each.Libelle,
                 .debut = entete.DebutPeriode,
                 .fin = entete.FinPeriode,
                 .creee = each.DateCreation,
                 .transferee = each.DateTransfert,
                 .entreprise = identity(entete.Siege_SIREN, entete.Siege_NIC, entete.Siege_Nom),
                 .emetteur =
                     identity(entete.Emetteur_SIREN, entete.Emetteur_NIC, entete.Emetteur_Nom),
                 .declarant = entete.Declarant_Nom.isBlank()
                                  ? "Le siège"
                                  : identity("", entete.Declarant_NIC, entete.Declarant_Nom),
                 .fraction = entete.Fraction,
                 .reference = entete.ReferenceEnvoi,
                 .note = entete.TypeDeclaration == rectificative
                             ? "Cette déclaration en rectifie une autre."
                             : ""});
        }
        return lignes;
    }

    // The row of that declaration, or else the last one.
    void reload(int id)
    {
        read();
        const auto row = std::ranges::find(lignes_, id, &ClasseTDU_Declaration::id);
        liste_.select(row != lignes_.end() ? int(row - lignes_.begin()) : int(lignes_.size()) - 1);
    }

    ScreenAnswer act(int action)
    {
        if (!isAvailable(action)) {
            interaction().beep();
            return ScreenAnswer::Stay;
        }
        if (const int right = rightOf(action); right != 0 && !requireRight(right))
            return ScreenAnswer::Stay;
        const int id = current() ? current()->id : 0;
        switch (action) {
        case Actualiser:
            break;
        case Ouvrir:
            open(id);
            break;
        // Their main commands would close this screen first.
        case ParametresDePaie:
            if (requireRight(droitParametresDePaie) && ControleEtatSociete())
                PAI_G_AfficheParametresPaie();
            break;
        case Societe:
            if (requireRight(droitSociete))
                PSC_G_AfficheParametresSociete();
            break;
        case Rattachements:
            ETA_L_RattachementsCaisses(parametresSociete().ET_Etablissement);
            break;
        case FichesSalaries:
            startFichesSalaries();
            break;
        case Preparer:
            LancePreparationDADSU(famille_);
            reload(0);
            break;
        case CompteRendu:
            LancePreparationDADSU(famille_, true);
            break;
        case Completer:
            LanceComplementDADSU(*current());
            break;
        case Rectifier:
            correct(id);
            break;
        case SupprimerUne:
            remove(id);
            break;
        case Purger:
            purge();
            break;
        case Controler:
            checkDADSU(id);
            break;
        case Transferer:
        case Envoyer:
            transferDADSU(id, action == Envoyer);
            reload(id);
            break;
        case Exporter:
            exporteDADSU(id);
            break;
        case VoirEnTete:
        case VoirSalaries:
        case VoirHonoraires:
        case VoirEtablissements:
            consulteDADSU(id, PartieDADSU(action - VoirEnTete));
            break;
        default:
            print(id, action);
        }
        return ScreenAnswer::Redisplay;
    }

    void open(int id)
    {
        if (ParametrePresent(u"/DAS", Qt::CaseInsensitive)) {
            MES_LibereTablesCodes();
            MES_ChargeTablesCodes();
            MAIN_AfficheMessage(Boite::Information, TablesRelues);
            return;
        }
        consulteDADSU(id, current()->nature.startsWith(natureHonoraires) ? PartieDADSU::Honoraires
                                                                         : PartieDADSU::Salaries);
    }

    static void print(int id, int action)
    {
        static const std::map<int, EtatDADSU> reports = {
            {EditerAnomalies, EtatDADSU::Anomalies},
            {EditerTotaux, EtatDADSU::Globale},
            {EditerPrudhommes, EtatDADSU::Prudhommes},
            {EditerRetraite, EtatDADSU::RetraitePrevoyance},
            {EditerSalaries, EtatDADSU::Salaries},
            {EditerHonoraires, EtatDADSU::Honoraires},
            {EditerEtablissements, EtatDADSU::Etablissements}};
        if (reports.contains(action))
            editDADSU(id, reports.at(action));
    }

    void correct(int id)
    {
        if (!rectifieDeclaration(BaseDADSU(GSOC_CheminBase()), id))
            MAIN_AfficheMessage(Boite::Information, SuppressionRefusee);
        reload(0);
    }

    void remove(int id)
    {
        if (MAIN_AfficheMessage(Boite::Question, Supprimer, current()->libelle) != Reponse::Oui)
            return;
        if (!deleteDeclaration(BaseDADSU(GSOC_CheminBase()), id))
            MAIN_AfficheMessage(Boite::Information, SuppressionRefusee);
        reload(0);
    }

    void purge()
    {
        const auto demande = std::make_shared<PurgeDADSU>();
        if (OuvreEcran(EcranDADSU::Purge, demande, {.alwaysModal = true}) != Commande::Valider)
            return;
        const BaseDADSU base(GSOC_CheminBase());
        int removed = 0;
        bool whole = true;
        for (const ClasseTDU_Declaration& ligne : declarations()) {
            if (whole && ligne.fin < demande->avant) {
                whole = deleteDeclaration(base, ligne.id);
                removed += whole;
            }
        }
        MAIN_AfficheMessage(Boite::Information, whole ? Purgees : SuppressionRefusee,
                            QString::number(removed));
        reload(0);
    }

    const FamilleDADSU famille_;
    Byte annee_ = 0;  // shown; 0 for all of them
    Byte partie_ = 0; // its month, or its quarter
    std::vector<ClasseTDU_Declaration> lignes_;
    ClasseTDU_Declaration montree_; // on each row in turn
    ClasseTDU_Declaration choisie_;
    MemoryRows& liste_;
};

constexpr int ecrans[] = {EcranDADSU::Explorateur, EcranDADSU::ExplorateurMensuel,
                          EcranDADSU::ExplorateurAssurances};

void openExplorer(FamilleDADSU famille)
{
    OuvreEcran(ecrans[int(famille)], std::make_shared<ExplorateurDADSU>(famille),
               {.workspace = true});
}

} // namespace

QString libelleDuCodeDADSU(int table, const QString& code)
{
    constexpr int letters = 26;
    for (int rank = 1; rank <= letters; ++rank) {
        if (const QString text = LibelleCodeTable(table, rank); text.startsWith(code + " - "))
            return text;
    }
    return code;
}

QString titreDuCodeDADSU(int type, const QString& code)
{
    const auto tables = openFile<F_TAB>();
    return TABLE_ChercheCode(tables, type, code) ? tables->TA_Intitule.text() : QString();
}

void linkDetailDADSU(ContexteStandard& ecran, ClasseTDU_Declaration& declaration)
{
    ecran.bind("entreprise", declaration.entreprise);
    ecran.bind("emetteur", declaration.emetteur);
    ecran.bind("declarant", declaration.declarant);
    ecran.bind("fraction", declaration.fraction);
    ecran.bind("reference", declaration.reference);
    ecran.bind("note", declaration.note);
}

void LanceExplorateurDADSU(FamilleDADSU famille)
{
    MAIN_AfficheMessage(Boite::Fiche, NormeRemplacee);
    openExplorer(famille);
}

void declareExplorerSamples()
{
    for (const auto famille :
         {FamilleDADSU::Annuelle, FamilleDADSU::Mensuelle, FamilleDADSU::Assurances})
        declareScreenSample(ecrans[int(famille)], [famille] { openExplorer(famille); });
    declareScreenSample(EcranDADSU::Consultation, [] { consulteDADSU(1, PartieDADSU::Salaries); });
    declareControlSample();
    declareScreenSample(EcranDADSU::Purge,
                        [] { OuvreEcran(EcranDADSU::Purge, std::make_shared<PurgeDADSU>()); });
}

} // namespace ravo
