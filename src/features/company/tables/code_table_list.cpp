// The list of a code table, and its chooser.
#include "features/company/tables/code_table_screens.h"

#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_commands.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/input_masks.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {
namespace {

using namespace TypeTable;

enum Ecran { Liste = 194, CodesDucs = 405, Classifications = 971, Bases = 4890 };
constexpr int typeCount = BaseContratSocial + 1;

// What must be open for the list of that table.
Besoin besoinDe(int type)
{
    switch (type) {
    case Nationalite:
    case FonctionEntreprise:
        return Besoin::SocieteSeule;
    case Langue:
    case ConditionTravailIrcantec:
    case FonctionIrcantec:
        return Besoin::Societe;
    default:
        return Besoin::SocieteOuPlan;
    }
}

// The break codes of a fund are stored filled with underscores.
QString codeAffiche(const F_TAB& entree)
{
    QString code = entree.TA_Code;
    return entree.TA_TypeTable == RuptureDUCS ? code.replace('_', ' ') : code;
}

// Where a code is not enough to tell two rows apart, the list has more columns.
Ecran ecranListe(int type)
{
    switch (type) {
    case CodeDUCS:
        return CodesDucs;
    case Classification:
        return Classifications;
    case BaseContratSocial:
        return Bases;
    default:
        return Liste;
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
        bind(200, 1, affiche_);
        onListCommand({Commande::Creer, Commande::Modifier},
                      [this](const OptionsFiche& options) { TABLE_G_OuvreCode(table_, options); });
        onListCommand(Commande::Imprimer, [this] { TAB_E_ImprimeTable(table_); });
        onListCommand(Commande::Supprimer, [this] { deleteFiche(*this, code); });
    }

    void init() override
    {
        ContexteListe::init();
        ecran().setTitle(titreTable(table_.type));
    }

private:
    RowAnswer acceptLigne() override
    {
        if (!table_.contient(code) || codeBefore(code->TA_Code, depart_))
            return RowAnswer::Stop;
        return acceptIf(!isStub(code->ZR_TA_FlagInfosGenerales) && (!accepte_ || accepte_(code)));
    }

    void loadLigne() override { affiche_ = codeAffiche(code); }

    bool prepareCle(Bord bord) override
    {
        table_.prepareCle(code, bord == Bord::Debut ? depart_ : "__________");
        return true;
    }

    TableDeCodes table_;
    QString depart_;
    QString affiche_;
    std::function<bool(const F_TAB&)> accepte_;
};

// The test of a request looks at its owner's buffer.
bool chooseCode(const DemandeCode& demande)
{
    const auto tables = demande.owner.files().add<F_TAB>();
    const auto accepte = [&](const F_TAB& ligne) {
        *tables = ligne;
        return !demande.accepte || demande.accepte();
    };
    const auto choisi = TAB_L_ChoisitCode({demande.type}, demande.code.text(), {}, accepte);
    if (choisi)
        *tables = *choisi;
    return choisi && demande.code.setText(choisi->TA_Code.text());
}

// Several owners may have the same code: the one that was just chosen then stays in the buffer.
bool findCode(const DemandeCode& demande)
{
    const auto tables = demande.owner.files().add<F_TAB>();
    const bool chosen = demande.liste && TableDeCodes{demande.type}.parCaisse();
    return chosen ? found(SCHERCHER(tables, 2))
                  : TABLE_ChercheCode(tables, demande.type, demande.code.text()) &&
                        takeSpelling(demande, tables->TA_Code);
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
    return code.TA_TypeTable == type && (!restreinte() || code.TA_Caisse == caisse);
}

void TableDeCodes::prepareCle(F_TAB& record, const QString& code) const
{
    TABLE_PrepareCle(record, Byte(type), code);
    record.TA_Caisse = restreinte() ? caisse : 0;
    record.TA_CodeCommune.clear();
    record.TA_TauxNominal = 0;
}

void TableDeCodes::definitMasque() const
{
    if (!masque)
        return TABLE_DefinitMasqueCode(type);
    const auto fill = [this](char c) {
        return QChar::fromLatin1(type == RuptureDUCS ? '_' : c ? c : ' ');
    };
    MASQUE_Definit(masqueDesCodes, masque->Forme, fill(masque->_Alphanum), fill(masque->_Numerique),
                   fill(masque->_Alphabetique), masque->Justification);
}

int TableDeCodes::traitement() const
{
    return commandeDeTable(type);
}

void TAB_L_GereCodes(const TableDeCodes& table)
{
    // A fund's screen waits for its codes.
    if (table.masque) {
        chooseInList<ListeCodes>(table.traitement(), ecranListe(table.type), ModeListe::Gestion,
                                 table);
        return;
    }
    EXECUTE2_OuvreListe<ListeCodes>(table.traitement(), ecranListe(table.type), ModeListe::Gestion,
                                    table);
}

std::optional<F_TAB> TAB_L_ChoisitCode(const TableDeCodes& table, const QString& code,
                                       const QString& depart,
                                       std::function<bool(const F_TAB&)> accepte)
{
    const auto liste =
        chooseInList<ListeCodes>(table.traitement(), ecranListe(table.type), ModeListe::Choix,
                                 table, code, depart, std::move(accepte));
    return liste ? std::optional(*liste->code) : std::nullopt;
}

void registerCodeTables()
{
    for (int type = 0; type < typeCount; ++type) {
        if (const int commande = commandeDeTable(type); commande != 0)
            registerCommand({.numero = commande, .besoin = besoinDe(type), .run = [type] {
                                 TAB_L_GereCodes({type});
                             }});
    }
    registerChooser(
        NatureCode::CodeTable,
        {.complet =
             [](const QString& code, int type) {
                 return TableDeCodes{type}.parCaisse() ? code : codeDeTableComplet(type, code);
             },
         .cherche = findCode,
         .choisit = chooseCode,
         .cree = onTextCode([](QString& code, int type) { TABLE_G_GereCode({type}, code); }),
         .droitCreation = droitCreation});

    for (const int type : {MotifDepart, CodeDUCS, Classification, BaseContratSocial})
        declareScreenSample(ecranListe(type), [=] { TAB_L_GereCodes({type}); });
    declareScreenSample(EcranEditionTable, [] { TAB_E_ImprimeTable({MotifDepart}); });
    for (int type = 0; type < typeCount; ++type)
        declareScreenSample(ecranFicheTable(type), [=] {
            QString code;
            TABLE_G_GereCode({type}, code);
        });
}

} // namespace ravo
