// The list of a code table, its print and its chooser.
#include "screens/company/tables/code_table_screens.h"

#include "datamodel/records/F_RENSSAL.h"
#include "datamodel/tables/code_masks.h"
#include "datamodel/tables/code_tables.h"
#include "datamodel/tables/table_types.h"
#include "forms/input_masks.h"
#include "screens/company/range_print.h"
#include "session/choosers.h"
#include "session/commands.h"
#include "ui/screens/lists/list_context.h"
#include "ui/screens/screen_audit.h"
#include "ui/screens/standard/deletion.h"
#include "ui/screens/standard/record_context.h"

namespace ravo {
namespace {

using namespace TypeTable;

enum Ecran { Liste = 194, Edition = 196 };
constexpr int slotDuCode = 9;
constexpr int typeCount = BaseContratSocial + 1;

constexpr struct {
    int type;
    int commande;
} commandes[] = {
    {MotifAbsence, 125},
    {MotifDepart, 126},
    {NatureContrat, 123},
    {TypeEntree, 124},
    {Nationalite, 109},
    {Langue, 110},
    {ConditionTravailIrcantec, 49},
    {FonctionIrcantec, 48},
    {CodeCerfa, 494},
    {FonctionEntreprise, 337},
    {EmploiInsee, 393},
    {Pays, 409},
    {RegimeBase, 450},
    {StatutProfessionnel, 451},
    {PeriodeTravailBTP, 431},
    {QualificationBTP, 432},
    {OrganismeDestinataire, 435},
    {BaseBruteSpecifique, 436},
    {SommesIsolees, 437},
    {Exoneration, 438},
    {BaseBrutePlafonnee, 442},
    {Metier, 443},
    {MotifPeriode, 444},
    {CodeCSC, 488},
    {CodeUrssaf, 489},
    {FormeJuridique, 490},
    {NiveauFormation, 491},
    {Classification, 493},
    {RegimeChomage, 497},
    {BaseContratSocial, 517},
};

// The code of that table which a personnel record holds.
QString codeDuSalarie(const F_RENSSAL& fiche, int type)
{
    switch (type) {
    case MotifDepart:
        return fiche.FP_Societe_.MotifDepart;
    case NatureContrat:
        return fiche.FP_Contrat_.Nature;
    case TypeEntree:
        return fiche.FP_Etab_.TypeDEntree;
    case Nationalite:
        return QString::number(fiche.FP_.Nation);
    case FonctionEntreprise:
        return fiche.FP_CodeFctEntreprise;
    case EmploiInsee:
        return fiche.FP_CodeEmploi;
    case Pays:
        return fiche.FP_Adr_.Pays;
    case RegimeChomage:
        return fiche.FP_CodeRegimeAssuranceChomage;
    default:
        return {};
    }
}

class ListeCodes : public ContexteListe {
public:
    File<F_TAB> code = files().add<F_TAB>();

    ListeCodes(ModeListe mode, TableDeCodes table, const QString& courant = {}, QString depart = {},
               std::function<bool(const F_TAB&)> accepte = {})
        : table_(std::move(table)), depart_(std::move(depart)), accepte_(std::move(accepte))
    {
        table_.prepareCle(code, courant);
        FSS_L_InitContexteListe({.fichier = code, .index = table_.index(), .mode = mode});
        FSS_L_DeclareRecherche(code->TA_Code, code->TA_Intitule);
        onListCommand(Commande::Creer, [this] { ouvre(ModeFiche::Creation); });
        onListCommand(Commande::Modifier, [this] { ouvre(ModeFiche::Modification); });
        onListCommand(Commande::Imprimer, [this] { TAB_E_ImprimeTable(table_); });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, code, {.test = [this] { return !inUse(); }, .testFirst = true});
        });
    }

    void init() override
    {
        ContexteListe::init();
        ecran().setTitle(titreTable(table_.type));
    }

private:
    RowAnswer accepteLigne() override
    {
        if (!table_.contient(code) || codeBefore(code->TA_Code, depart_))
            return RowAnswer::Stop;
        return acceptIf(!(code->ZR_TA_FlagInfosGenerales & 1) && (!accepte_ || accepte_(code)));
    }

    bool prepareCle(Bord bord) override
    {
        table_.prepareCle(code, bord == Bord::Debut ? depart_ : "__________");
        return true;
    }

    void ouvre(ModeFiche mode)
    {
        TABLE_G_OuvreCode(table_, {.mode = mode, .serie = FSS_L_OptionSerie()});
    }

    bool inUse()
    {
        const QString removed = code->TA_Code.text().trimmed();
        for (const F_RENSSAL& fiche : records(files().add<F_RENSSAL>(), 1)) {
            if (codeDuSalarie(fiche, table_.type).trimmed() == removed)
                return true;
        }
        return false;
    }

    TableDeCodes table_;
    QString depart_;
    std::function<bool(const F_TAB&)> accepte_;
};

class EditionTable : public EditionIntervalle {
public:
    explicit EditionTable(const TableDeCodes& table) : titre_(titreTable(table.type))
    {
        std::vector<Borne> bornes;
        for (const F_TAB& code : records(codes_, table.index())) {
            if (table.contient(code))
                bornes.push_back({code.TA_Code, code.TA_Intitule});
        }
        declareRange(bornes, [table](QString& code, const QString& depart) {
            const std::optional<F_TAB> choisi = TAB_L_ChoisitCode(table, code, depart);
            if (choisi)
                code = choisi->TA_Code;
            return choisi.has_value();
        });
        bind(groupeOptions, 12, titre_);
        setSubtitle(titre_);
        InitEdition({.groupe = 4, .numeroMasque = 5, .fichier = codes_});
        onLevel(0, lectureDuFichier(codes_, table.index(), [=, this] {
                    return table.contient(codes_) && inRange(codes_->TA_Code);
                }));
    }

private:
    File<F_TAB> codes_ = files().add<F_TAB>();
    QString titre_;
};

// The test of a request looks at its owner's buffer.
bool choisit(const DemandeCode& demande)
{
    const auto tables = demande.owner.files().add<F_TAB>();
    const auto accepte = [&](const F_TAB& ligne) {
        *tables = ligne;
        return !demande.accepte || demande.accepte();
    };
    const auto choisi = TAB_L_ChoisitCode({demande.type}, demande.code.text(), {}, accepte);
    return choisi && demande.code.setText(choisi->TA_Code.text());
}

int droitCreation(int type)
{
    const bool imposed = type == RegimeBase || type == StatutProfessionnel || type == CodeUrssaf ||
                         type == FormeJuridique || type == NiveauFormation || type == RegimeChomage;
    if (imposed)
        return -1;
    const int traitement = TableDeCodes{type}.traitement();
    return traitement == 0 ? 0 : traitement * 100 + 1;
}

} // namespace

bool TableDeCodes::parCaisse() const
{
    return type == CodeDUCS || type == RuptureDUCS || type == Classification ||
           type == BaseContratSocial;
}

bool TableDeCodes::contient(const F_TAB& code) const
{
    return code.TA_TypeTable == type && (!parCaisse() || code.TA_Caisse == caisse);
}

void TableDeCodes::prepareCle(F_TAB& record, const QString& code) const
{
    TABLE_PrepareCle(record, Byte(type), code);
    record.TA_Caisse = parCaisse() ? caisse : 0;
}

void TableDeCodes::definitMasque() const
{
    if (!masque)
        return TABLE_DefinitMasqueCode(type);
    const auto fill = [this](char c) {
        return QChar::fromLatin1(type == RuptureDUCS ? '_' : c ? c : ' ');
    };
    MASQUE_Definit(slotDuCode, masque->Forme, fill(masque->_Alphanum), fill(masque->_Numerique),
                   fill(masque->_Alphabetique), masque->Justification);
}

int TableDeCodes::traitement() const
{
    const auto* entry = std::ranges::find_if(commandes, [this](auto e) { return e.type == type; });
    return entry == std::end(commandes) ? 0 : entry->commande;
}

void TAB_L_GereCodes(const TableDeCodes& table)
{
    // A fund's screen waits for its codes.
    if (table.masque) {
        choisitDansListe<ListeCodes>(table.traitement(), Liste, ModeListe::Gestion, table);
        return;
    }
    EXECUTE2_OuvreListe<ListeCodes>(table.traitement(), Liste, ModeListe::Gestion, table);
}

std::optional<F_TAB> TAB_L_ChoisitCode(const TableDeCodes& table, const QString& code,
                                       const QString& depart,
                                       std::function<bool(const F_TAB&)> accepte)
{
    const auto liste = choisitDansListe<ListeCodes>(table.traitement(), Liste, ModeListe::Choix,
                                                    table, code, depart, std::move(accepte));
    return liste ? std::optional(*liste->code) : std::nullopt;
}

void TAB_E_ImprimeTable(const TableDeCodes& table)
{
    OuvreEcran(Edition, std::make_shared<EditionTable>(table));
}

void registerCodeTables()
{
    for (const auto [type, commande] : commandes)
        registerCommand({.numero = commande, .run = [type = type] { TAB_L_GereCodes({type}); }});
    registerChooser(
        NatureCode::CodeTable,
        {.cherche =
             [](const DemandeCode& demande) {
                 return TABLE_ChercheCode(demande.owner.files().add<F_TAB>(), demande.type,
                                          demande.code.text());
             },
         .choisit = choisit,
         .cree = onTextCode([](QString& code, int type) { TABLE_G_GereCode({type}, code); }),
         .droitCreation = droitCreation});

    declareScreenSample(Liste, [] { TAB_L_GereCodes({MotifDepart}); });
    declareScreenSample(Edition, [] { TAB_E_ImprimeTable({MotifDepart}); });
    for (int type = 0; type < typeCount; ++type)
        declareScreenSample(ecranFicheTable(type), [=] {
            QString code;
            TABLE_G_GereCode({type}, code);
        });
}

} // namespace ravo
