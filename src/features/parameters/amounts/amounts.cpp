#include "features/parameters/amounts/amounts.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/payroll/calculation/formulas.h"
#include "core/payroll/parameters/declared_amounts.h"
#include "core/runtime/code_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "features/parameters/constants/groups/cumul_chooser.h"
#include "features/parameters/constants/groups/cumul_rows.h"
#include "features/parameters/items/items.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/lists/xml_zoom.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"

namespace ravo {
namespace {

constexpr int traitement = 523;
constexpr int reservationParametres = 2001;
enum CommandeMontant { NouveauMontant = 502, ModifierUnMontant = 524 };
enum Ecran { Liste = 6820, FicheMontant = 1287, LigneDeRubrique = 1293 };
enum CommandeFiche {
    ChoisirCumuls = 50,
    AjouterRubriques = 613,
    ModifierRubrique = 614,
    RetirerRubriques = 615
};
enum Message { Definis = 6823, NonDefinis = 6824 };
constexpr int tableElements = 524;
constexpr int nombreElements = 11;
constexpr int libelleListe = 185;

struct Ligne {
    F_MONTANTDEF definition;
    F_RUB rubrique;
};

struct LigneAffichee {
    QString code;
    QString intitule;
    QString signe;
    QString element;
};

class SaisieLigne : public ContexteStandard {
public:
    explicit SaisieLigne(const Ligne& ligne)
        : definition(ligne.definition), rubrique_(ligne.rubrique)
    {
        enum { ChampElement = 16 };
        bindRecord(definition, "ligne");
        bind("rubrique", titre_);
        onField(ChampElement, {.display = [this](FieldCall& call) {
                    std::uint32_t missing = 0;
                    for (int element = 0; element < nombreElements; ++element)
                        missing |= std::uint32_t(!hasElement(
                                       rubrique_.RU_type, rubrique_.RU_Formule, Element(element)))
                                   << element;
                    RetireCodes(call.field, missing);
                    return Answer::Yes;
                }});
        titre_ = QString("%1 %2").arg(rubrique_.RU_Rubrique).arg(rubrique_.RU_Intitule);
        FIN_STD_DeclareCommande(Commande::Valider, [] { return ScreenAnswer::Close; });
    }

    F_MONTANTDEF definition;

private:
    const F_RUB rubrique_;
    QString titre_;
};

class Montant : public FicheCodee<F_MONTANT> {
public:
    explicit Montant(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_MONTANT& montant) { return ValueRef(montant.MT_Code); }, code)
    {
        enum { Correspondance = 20 };
        markStubsIn(fiche.ZR_MT_InfosGenerales);
        bindShown("cumul", cumul_);
        bindShown("rubrique", rubrique_);
        MemoryRows::declare(*this, 1, cumuls_, [this](const auto& row) { cumul_ = row; });
        rows_ = &MemoryRows::declare(
            *this, 3, [this] { return int(lignes_.size()); },
            [this](int row) { rubrique_ = describe(lignes_[row]); });
        bind("correspondance", correspondance_);
        onField(Correspondance, [this](FieldCall& call) {
            static const DemandeZoom zoom{LibelleCodeC(libelleListe),
                                          "Liste des codes de correspondance"};
            if (call.zoom())
                return ZoomCodeLibelleXML(call, zoom, correspondance_);
            const auto row = ChercheValeurListeXML(zoom, call.value.text());
            correspondance_ = row ? row->value(1) : QString();
            return Answer::Yes;
        });
        declareCommands();
        whileSaving([this] { return writeDefinition(); });
        if (!creating())
            reserveForWriting([] { return ReserveTraitementListe(reservationParametres); });
    }

private:
    void bindShown(const QString& name, LigneAffichee& row)
    {
        bind(name + "Code", row.code);
        bind(name + "Intitule", row.intitule);
        bind(name + "Signe", row.signe);
        bind(name + "Element", row.element);
    }

    void declareCommands()
    {
        FIN_STD_DeclareCommande(ChoisirCumuls, [this] {
            CUMCST_ModifieEnsembles(plus_, &moins_);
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
            Ligne& ligne = lignes_[rows_->current()];
            const auto saisie = std::make_shared<SaisieLigne>(ligne);
            if (OuvreEcran(LigneDeRubrique, saisie, {.alwaysModal = true}) == Commande::Valider)
                ligne.definition = saisie->definition;
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(RetirerRubriques, [this] {
            for (const std::size_t row : lignesChoisies(3))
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
                cumuls_.push_back({cumul.code, cumul.intitule, added ? "+" : "-", {}});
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
        for (const F_MONTANTDEF& each : storedLines()) {
            if (!found(readRecord(files, each.NoEnreg)) || !ravo::written(SDETRUIRE(files)))
                return false;
        }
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
    QString correspondance_;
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
        onListCommand(Commande::Creer, [this] { creeMontant(FSS_L_OptionSerie()); });
        onListCommand(Commande::Modifier,
                      [] { ouvreFiche<Montant>(FicheMontant, OptionsFiche{}); });
        onListCommand(Commande::Supprimer, [this] {
            const int montant = montant_->IdMontant;
            FSS_S_OuvreFiche(
                *this, montant_,
                {.after = [montant] { return deleteLines(montant); },
                 .designation = montant_->MT_Code.text() + " - " + montant_->MT_Intitule.text()});
        });
        FIN_STD_DeclareCommande(600 + Definir, [] {
            const Sablier wait;
            const QString failure = TCreationDesVariables();
            MAIN_AfficheMessage(Boite::Information, failure.isEmpty() ? Definis : NonDefinis,
                                failure);
            return ScreenAnswer::Redisplay;
        });
    }

    static void creeMontant(bool serie)
    {
        ouvreFiche<Montant>(FicheMontant,
                            OptionsFiche{.mode = ModeFiche::Creation, .serie = serie});
    }

    RecordNumber courant() const { return montant_.recordNumber(); }

private:
    static bool deleteLines(int montant)
    {
        const auto lines = openFile<F_MONTANTDEF>();
        for (;;) {
            PrepareCleMontantDef(lines, montant, 0, 0);
            if (!hasRecord(SCHERCHER(lines, 3)) || lines->MDF_IdMontant != montant)
                return lines.status() != Status::Failed;
            if (!written(SDETRUIRE(lines)))
                return false;
        }
    }

    const File<F_MONTANT> montant_ = files().add<F_MONTANT>();
};

void modifieUnMontant()
{
    const auto liste = choisitDansListe<ListeMontants>(traitement, Liste, ModeListe::Choix);
    if (liste)
        ouvreFiche<Montant>(FicheMontant, OptionsFiche{.record = liste->courant()});
}

} // namespace

void MONTANT_L_GereMontants()
{
    EXECUTE2_OuvreListe<ListeMontants>(traitement, Liste, ModeListe::Gestion);
}

void MONTANT_G_GereMontant(QString& code)
{
    gereFiche<Montant>(FicheMontant, code, OptionsFiche{.mode = ModeFiche::Creation}, code);
}

void registerAmounts()
{
    registerCommand({.numero = traitement, .run = MONTANT_L_GereMontants});
    registerCommand({.numero = NouveauMontant,
                     .prealables = {Prealable::FermerTout},
                     .run = [] { ListeMontants::creeMontant(false); },
                     .droit = 100 * NouveauMontant});
    registerCommand({.numero = ModifierUnMontant,
                     .prealables = {Prealable::FermerTout},
                     .run = modifieUnMontant});
    declareScreenSample(Liste, MONTANT_L_GereMontants);
    declareScreenSample(FicheMontant, [] {
        ouvreFiche<Montant>(FicheMontant, OptionsFiche{.mode = ModeFiche::Creation});
    });
    declareScreenSample(LigneDeRubrique, [] {
        OuvreEcran(LigneDeRubrique, std::make_shared<SaisieLigne>(Ligne()));
    });
}

} // namespace ravo
