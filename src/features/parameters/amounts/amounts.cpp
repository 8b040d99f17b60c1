#include "features/parameters/amounts/amounts.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/modification_stamp.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/tables/user_amounts.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/parameters/declared_amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/parameters/constants/groups/cumul_chooser.h"
#include "features/parameters/constants/groups/cumul_rows.h"
#include "features/parameters/items/items.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/lists/xml_zoom.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int traitement = 523;
constexpr int reservationParametres = 2001;
enum CommandeMontant { NouveauMontant = 502, ModifierUnMontant = 524 };
enum Ecran { Liste = 6820, FicheMontant = 1287, LigneDeRubrique = 1293 };
enum CommandeFiche {
    ChoisirCumuls = 50,
    RetirerCumuls = 51,
    AjouterRubriques = 613,
    ModifierRubrique = 614,
    RetirerRubriques = 615
};
enum Message { SupprimerUne = 72, SupprimerPlusieurs = 471, Definis = 6823, NonDefinis = 6824 };
constexpr int tableElements = 524;
constexpr int tableAppartenances = 525;
constexpr int nombreElements = 11;
constexpr int libelleListe = 185;

// The rows that the user agrees to remove from a list, the last first.
std::vector<std::size_t> lignesARetirer(int liste)
{
    const std::vector<std::size_t> rows = lignesChoisies(liste);
    if (rows.empty())
        bip_erreur();
    const int question = rows.size() == 1 ? SupprimerUne : SupprimerPlusieurs;
    return !rows.empty() && MAIN_AfficheMessage(Boite::Confirmation, question) == Reponse::Oui
               ? rows
               : std::vector<std::size_t>();
}

struct Ligne {
    F_MONTANTDEF definition;
    F_RUB rubrique;
};

struct LigneAffichee {
    QString code;
    QString intitule;
    QString signe;
    QString element;
    int numero = 0; // of a cumul
};

// What the correspondence code says of an amount: how it is broken down, and the list of the codes
// that its items may be declared under.
struct Correspondance {
    QString intitule;
    Appartenance nature = Appartenance::Cumul;
    QString codes;

    // Nothing for an unknown code.
    static std::optional<Correspondance> de(const QString& code)
    {
        const auto row = ChercheValeurListeXML(listeDesCorrespondances(), code);
        if (!row)
            return std::nullopt;
        return Correspondance{row->value(1), CodeAppartenanceDepuisLibelle(row->value(2)),
                              row->value(3)};
    }

    static const DemandeZoom& listeDesCorrespondances()
    {
        static const DemandeZoom liste{LibelleCodeC(libelleListe),
                                       "Liste des codes de correspondance"};
        return liste;
    }
};

// The lines of items, one at a time. `lignes` changes when one is validated or left for another.
class SaisieLigne : public ContexteStandard {
public:
    SaisieLigne(std::vector<Ligne>& lignes, std::size_t courante, const Correspondance& amount,
                int appartenance, bool consultation = false)
        : ContexteStandard(consultation), lignes_(lignes), courante_(courante),
          ligne_(lignes.at(courante)),
          parts_(amount.nature != Appartenance::Cumul && appartenance != 0),
          codes_{amount.codes.isEmpty()
                     ? QString()
                     : "ZOOM/" + QString(amount.codes).replace('.', '_') + ".xml",
                 "Liste des codes " + LibelleCodeTable(tableAppartenances, appartenance + 1)}
    {
        bindRecord(ligne_.definition, "ligne");
        bind("intitule", ligne_.rubrique.RU_Intitule);
        bind("caisse", caisse_);
        bind("contrat", contrat_);
        onValidate(ligne_.definition.MDF_CodeRubrique,
                   [this](FieldCall& call) { return takeItem(call); });
        onField(ligne_.definition.MDF_Element, {.display = [this](FieldCall& call) {
                    for (int element = 0; element < nombreElements; ++element)
                        (offers(element) ? AjouteCodes : RetireCodes)(call.field, 1U << element);
                    return Answer::Yes;
                }});
        visibleIf(caisse_, [this] { return !caisse_.isEmpty(); });
        visibleIf(contrat_, [this] { return !contrat_.isEmpty(); });
        onField(ligne_.definition.MDF_CodeItem, [this](FieldCall& call) {
            if (!call.validating())
                return parts_ || !ligne_.definition.MDF_CodeItem.isBlank() ? Answer::Yes
                                                                           : Answer::Disabled;
            if (!call.zoom())
                return Answer::Yes;
            if (codes_.fichier.isEmpty())
                bip_erreur();
            else if (const auto chosen = ChoisitDansListeXML(codes_, call.value.text()))
                call.value.setText(chosen->value(0));
            return Answer::YesRedisplay;
        });
        declareSaving([this] { return ligne_.definition != lignes_[courante_].definition; },
                      [this] {
                          lignes_[courante_] = ligne_;
                          return true;
                      });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return step(-1); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return step(1); });
        describe();
    }

private:
    bool offers(int element) const
    {
        return hasElement(ligne_.rubrique.RU_type, ligne_.rubrique.RU_Formule, Element(element));
    }

    void describe()
    {
        const F_RUB& rubrique = ligne_.rubrique;
        const auto named = [](NatureCode nature, const QString& code) {
            return code.trimmed().isEmpty() || code == "0"
                       ? QString()
                       : code + "  " + libelleCode(nature, code);
        };
        caisse_ = named(NatureCode::Caisse, QString::number(rubrique.RU_Caisse));
        contrat_ = named(NatureCode::ContratPrevoyance, rubrique.RU_ContratPrevoyance);
    }

    Answer takeItem(FieldCall& call)
    {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        const auto rubriques = openFile<F_RUB>();
        if (!accepts(controlCode(call, NatureCode::Rubrique)))
            return Answer::No;
        PrepareCleRubrique(rubriques, int(call.value.integer()));
        if (!found(SCHERCHER(rubriques, 2)))
            return Answer::No;
        ligne_.rubrique = *rubriques;
        if (!offers(ligne_.definition.MDF_Element))
            ligne_.definition.MDF_Element = Byte(Element::MontantSalarial);
        describe();
        return Answer::YesRedisplay;
    }

    ScreenAnswer step(int forward)
    {
        if (!mayLeave())
            return ScreenAnswer::Stay;
        const std::size_t next = courante_ + forward;
        courante_ = next < lignes_.size() ? next : courante_;
        ligne_ = lignes_[courante_];
        describe();
        return ScreenAnswer::RedisplayFirstField;
    }

    std::vector<Ligne>& lignes_;
    std::size_t courante_;
    Ligne ligne_;
    const bool parts_; // the amount is declared in parts, by the codes of its items
    const DemandeZoom codes_;
    QString caisse_;
    QString contrat_;
};

class Montant : public FicheCodee<F_MONTANT> {
public:
    explicit Montant(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_MONTANT& montant) { return ValueRef(montant.MT_Code); }, code)
    {
        markStubsIn(fiche.ZR_MT_InfosGenerales);
        bindShown("cumul", cumul_);
        bindShown("rubrique", rubrique_);
        MemoryRows::declare(*this, 1, cumuls_, [this](const auto& row) { cumul_ = row; });
        rows_ = &MemoryRows::declare(
            *this, 3, [this] { return int(lignes_.size()); },
            [this](int row) { rubrique_ = describe(lignes_[row]); });
        bind("correspondance", correspondance_.intitule);
        // Both make the key. The amounts that came with the plan belong nowhere.
        onField(fiche.MT_CodeDAppartenance, {.display = [this](FieldCall&) {
                    if (fiche.MT_CodeDAppartenance == 0)
                        return Answer::Hidden;
                    return creating() && fiche.MT_Code.isBlank() ? Answer::Yes : Answer::Disabled;
                }});
        onField(fiche.MT_CodeCorrespondant, [this](FieldCall& call) {
            return call.validating() ? takeCorrespondence(call) : showCorrespondence();
        });
        declareCommands();
        whileSaving([this] { return writeDefinition(); });
        if (!creating())
            reserveForWriting([] { return ReserveTraitementListe(reservationParametres); });
    }

private:
    void beforeWrite() override
    {
        FicheCodee::beforeWrite();
        fiche.MT_ModiFiche_ = modificationActuelle();
    }

    void bindShown(const QString& name, LigneAffichee& row)
    {
        bind(name + "Code", row.code);
        bind(name + "Intitule", row.intitule);
        bind(name + "Signe", row.signe);
        bind(name + "Element", row.element);
    }

    // An amount that is declared in parts has no cumuls, and lines that are made for one
    // correspondence would not suit another.
    Answer showCorrespondence()
    {
        correspondance_ = Correspondance::de(fiche.MT_CodeCorrespondant).value_or(Correspondance());
        SUNT_ActiveBouton(correspondance_.nature == Appartenance::Cumul, ChoisirCumuls);
        SUNT_ActiveBouton(!cumuls_.empty(), RetirerCumuls);
        SUNT_ActiveBouton(!lignes_.empty(), ModifierRubrique);
        SUNT_ActiveBouton(!lignes_.empty(), RetirerRubriques);
        return fiche.MT_CodeDAppartenance != 0 && cumuls_.empty() && lignes_.empty()
                   ? Answer::Yes
                   : Answer::Disabled;
    }

    static Answer takeCorrespondence(FieldCall& call)
    {
        QString code = call.value.text();
        if (call.zoom()) {
            const auto row = ChoisitDansListeXML(Correspondance::listeDesCorrespondances(), code);
            code = row ? row->value(0) : code;
        }
        if (!code.isEmpty() && !Correspondance::de(code)) {
            MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeInconnu);
            return Answer::No;
        }
        call.value.setText(code);
        return Answer::YesRedisplay;
    }

    void declareCommands()
    {
        declareChanging({ChoisirCumuls, RetirerCumuls, AjouterRubriques, RetirerRubriques});
        FIN_STD_DeclareCommande(ChoisirCumuls, [this] {
            CUMCST_ModifieEnsembles(plus_, &moins_);
            listCumuls();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(RetirerCumuls, [this] {
            for (const std::size_t row : lignesARetirer(1)) {
                BSEL_D_RetireCumulEnsemble(plus_, cumuls_[row].numero);
                BSEL_D_RetireCumulEnsemble(moins_, cumuls_[row].numero);
            }
            listCumuls();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(AjouterRubriques, [this] {
            EnsembleMarques marques;
            ChoixRubrique choix;
            choix.marques = &marques;
            const auto courante = ChoisitChamp(choix);
            if (courante && marques.isEmpty())
                marques.add(courante->NoEnreg);
            const auto rubriques = openFile<F_RUB>();
            for (const PositionMarque position : marques.positions()) {
                if (!found(readRecord(rubriques, position)))
                    continue;
                Ligne& ligne = lignes_.emplace_back(Ligne{{}, *rubriques});
                ligne.definition.MDF_TypeDeDonnee = 1;
                ligne.definition.MDF_CodeRubrique = rubriques->RU_Rubrique;
                ligne.definition.MDF_Operation = 1;
                ligne.definition.MDF_Element = 3;
            }
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(ModifierRubrique, [this] {
            if (!rows_->hasCurrent())
                return ScreenAnswer::Stay;
            OuvreEcran(LigneDeRubrique,
                       std::make_shared<SaisieLigne>(lignes_, rows_->current(), correspondance_,
                                                     fiche.MT_CodeDAppartenance, readOnly()),
                       {.alwaysModal = true});
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(RetirerRubriques, [this] {
            for (const std::size_t row : lignesARetirer(3))
                lignes_.erase(lignes_.begin() + std::ptrdiff_t(row));
            return ScreenAnswer::Redisplay;
        });
    }

    static LigneAffichee describe(const Ligne& ligne)
    {
        const F_MONTANTDEF& d = ligne.definition;
        return {QString::number(d.MDF_CodeRubrique), ligne.rubrique.RU_Intitule,
                d.MDF_Operation ? "+" : "-", LibelleCodeTable(tableElements, d.MDF_Element + 1)};
    }

    void listCumuls()
    {
        cumuls_.clear();
        for (const LigneCumul& cumul : constantesDeCumul()) {
            const bool added = BSEL_D_CumulDansEnsemble(plus_, cumul.numero);
            if (added || BSEL_D_CumulDansEnsemble(moins_, cumul.numero))
                cumuls_.push_back(
                    {cumul.code, cumul.intitule, added ? "+" : "-", {}, cumul.numero});
        }
    }

    void newRecord() override
    {
        FicheCodee::newRecord();
        fiche.MT_CodeDAppartenance = 1;
    }

    void recordLoaded() override
    {
        setSubtitle(fiche.MT_Code);
        plus_ = moins_ = {};
        lignes_.clear();
        const auto rubriques = openFile<F_RUB>();
        for (const F_MONTANTDEF& each : storedLines()) {
            if (each.MDF_TypeDeDonnee == 0) {
                plus_ = each.MDF_EnsConstantesPlus.Ensembles;
                moins_ = each.MDF_EnsConstantesMoins.Ensembles;
                continue;
            }
            PrepareCleRubrique(rubriques, each.MDF_CodeRubrique);
            const bool known = found(SCHERCHER(rubriques, 2));
            lignes_.push_back({each, known ? F_RUB(*rubriques) : F_RUB()});
        }
        listCumuls();
        read_ = definition();
    }

    std::vector<F_MONTANTDEF> storedLines() const
    {
        std::vector<F_MONTANTDEF> lines;
        const auto files = openFile<F_MONTANTDEF>();
        PrepareCleMontantDef(files, fiche.IdMontant, 0, 0);
        for (const F_MONTANTDEF& each : recordsFromKey(files, 3)) {
            if (each.MDF_IdMontant != fiche.IdMontant || fiche.IdMontant == 0)
                break;
            lines.push_back(each);
        }
        return lines;
    }

    // All its lines, as they are to be stored.
    std::vector<F_MONTANTDEF> definition() const
    {
        std::vector<F_MONTANTDEF> lines;
        if (plus_ != EnsembleCumuls() || moins_ != EnsembleCumuls()) {
            F_MONTANTDEF& cumuls = lines.emplace_back();
            cumuls.MDF_EnsConstantesPlus.Ensembles = plus_;
            cumuls.MDF_EnsConstantesMoins.Ensembles = moins_;
        }
        for (const Ligne& ligne : lignes_)
            lines.push_back(ligne.definition);
        return lines;
    }

    bool otherChanges() override { return definition() != read_; }

    bool writeDefinition()
    {
        const auto files = openFile<F_MONTANTDEF>();
        if (!SupprimeLignesMontantDef(files, fiche.IdMontant))
            return false;
        for (const F_MONTANTDEF& each : definition()) {
            *files = each;
            files->NoEnreg = {};
            files->IdMontantDef = 0;
            files->MDF_IdMontant = fiche.IdMontant;
            files->MDF_CodeDAppartenance = fiche.MT_CodeDAppartenance;
            files->MDF_CodeMontant = fiche.MT_Code;
            if (!ravo::written(SCREER(files)))
                return false;
        }
        read_ = definition();
        return true;
    }

    EnsembleCumuls plus_{};
    EnsembleCumuls moins_{};
    std::vector<LigneAffichee> cumuls_;
    std::vector<Ligne> lignes_;
    std::vector<F_MONTANTDEF> read_;
    Correspondance correspondance_;
    LigneAffichee cumul_;
    LigneAffichee rubrique_;
    MemoryRows* rows_ = nullptr;
};

class ListeMontants : public ContexteListe {
public:
    explicit ListeMontants(ModeListe mode)
    {
        enum { Definir = 131 };
        FSS_L_InitContexteListe({.fichier = montant_, .mode = mode});
        FSS_L_DeclareRecherche(montant_->MT_Code, montant_->MT_Intitule);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            openFiche<Montant>(FicheMontant, options);
        });
        onListCommand(Commande::Supprimer, [this] {
            const int montant = montant_->IdMontant;
            FSS_S_OuvreFiche(
                *this, montant_,
                {.after =
                     [montant] {
                         return SupprimeLignesMontantDef(openFile<F_MONTANTDEF>(), montant);
                     },
                 .designation = montant_->MT_Code.text() + " - " + montant_->MT_Intitule.text()});
        });
        needRightOf(Commande::Modifier, {600 + Definir});
        FIN_STD_DeclareCommande(600 + Definir, [] {
            const Sablier wait;
            const QString failure = TCreationDesVariables();
            MAIN_AfficheMessage(Boite::Information, failure.isEmpty() ? Definis : NonDefinis,
                                failure);
            return ScreenAnswer::Redisplay;
        });
    }

    static void createMontant(bool serie)
    {
        openFiche<Montant>(FicheMontant, OptionsFiche{.mode = ModeFiche::Creation, .serie = serie});
    }

    RecordNumber courant() const { return montant_.recordNumber(); }

private:
    const File<F_MONTANT> montant_ = files().add<F_MONTANT>();
};

void editMontant()
{
    const auto liste = chooseInList<ListeMontants>(traitement, Liste, ModeListe::Choix);
    if (liste)
        openFiche<Montant>(FicheMontant, OptionsFiche{.record = liste->courant()});
}

} // namespace

void MONTANT_L_GereMontants()
{
    EXECUTE2_OuvreListe<ListeMontants>(traitement, Liste, ModeListe::Gestion);
}

void MONTANT_G_GereMontant(QString& code)
{
    manageFiche<Montant>(FicheMontant, code, OptionsFiche{.mode = ModeFiche::Creation}, code);
}

void registerAmounts()
{
    registerCommand(
        {.numero = traitement, .besoin = Besoin::SocieteOuPlan, .run = MONTANT_L_GereMontants});
    registerCommand({.numero = NouveauMontant,
                     .prealables = {Prealable::FermerTout},
                     .run = [] { ListeMontants::createMontant(false); },
                     .droit = 100 * NouveauMontant});
    registerCommand({.numero = ModifierUnMontant,
                     .prealables = {Prealable::FermerTout},
                     .besoin = Besoin::SocieteOuPlan,
                     .portee = Portee::ToutesLesSocietes,
                     .run = editMontant,
                     .etat = [] { return retireeSauf(isAdministrator()); }});
    declareScreenSample(Liste, MONTANT_L_GereMontants);
    declareScreenSample(FicheMontant, [] {
        openFiche<Montant>(FicheMontant, OptionsFiche{.mode = ModeFiche::Creation});
    });
    declareScreenSample(LigneDeRubrique, [] {
        std::vector<Ligne> lignes(1);
        OuvreEcran(LigneDeRubrique, std::make_shared<SaisieLigne>(lignes, 0, Correspondance(), 1));
    });
}

} // namespace ravo
