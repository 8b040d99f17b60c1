// The record screen of a code. Each type has its own screen, and all share this context.
#include "core/runtime/standard_messages.h"
#include "features/company/tables/code_table_screens.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/lists/xml_list_document.h"
#include "core/forms/lists/xml_resources.h"
#include "core/runtime/interaction.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/screens/lists/xml_zoom.h"

#include <map>
#include <set>

namespace ravo {
namespace {

using namespace TypeTable;

constexpr int groupe = 200;
constexpr int questionReportFonction = 397;
constexpr int highestNumberedCode = 255;
constexpr int groupeLibelles = 201; // of the official codes, by the number of their field

enum Champ {
    CodeRetraite = 4,
    CodeMouvement = 5,
    AutreCodeOfficiel = 6,
    CerfaLie = 7,
    CodeDadsu = 8,
    PaysLie = 9,
    ComplementDadsu = 10,
    LibelleOfficiel = 20,
    Commune = 104,
    CscLie = 105,
};

QString organismeDe(int caisse)
{
    const std::optional<F_KES> fiche = readCaisse(caisse);
    return fiche ? fiche->KE_DUCS_.CodeOrganisme.text() : QString();
}

QString libelleOfficiel(const QString& liste, const QString& code)
{
    const TGenXmlDoc document(xmlResource(liste));
    for (const QStringList& ligne : document.Lignes()) {
        if (ligne[document.ColonneCle()] == code)
            return ligne.last();
    }
    return {};
}

// Gives those who hold a function its new label; a calculated payslip must be calculated again.
bool carryFonction(TBaseF& files, const F_TAB& fonction)
{
    Transaction transaction;
    const auto fiches = files.add<F_RENSSAL>();
    const auto salaries = files.add<F_SAL>();
    for (F_RENSSAL& fiche : records(fiches, 1)) {
        if (fiche.FP_CodeFctEntreprise != fonction.TA_Code)
            continue;
        fiche.FP_Affectation_.EmploiOccupe = fonction.TA_Intitule.text();
        if (fiche.FP_Salaire_.EtaPaie == EtatPaie::ACloturer) {
            if (!found(ChercheSalarie(salaries, fiche.SA_Matricule)))
                return false;
            setBackToCalculate(fiche);
            CopieFichePersonnelVersSalarie(salaries, fiche);
            if (!written(SMODIFIER(salaries)))
                return false;
        }
        if (!written(SMODIFIER(fiches)))
            return false;
    }
    return transaction.commit();
}

OptionsFiche withIndex(OptionsFiche options, const TableDeCodes& table)
{
    options.navigationIndex = table.index();
    options.searchIndex = table.parCaisse() ? 2 : 1;
    return options;
}

class FicheCode : public FicheCodee<F_TAB> {
public:
    FicheCode(const OptionsFiche& options, const TableDeCodes& table, const QString& code = {})
        : FicheCodee(
              withIndex(options, table), [](F_TAB& fiche) { return ValueRef(fiche.TA_Code); },
              code),
          table_(table)
    {
        table_.definitMasque();
        markStubsIn(fiche.ZR_TA_FlagInfosGenerales);
        declareZooms();
        bind(groupe, 11, libelleLie_);
        bind(groupe, 12, libelleCerfa_);
        declareLinkedCode(CerfaLie, CodeCerfa, libelleCerfa_);
        declareLinkedCode(PaysLie, Pays, libelleLie_);
        declareLinkedCode(fiche.TA_CodeTableBis, EmploiInsee, libelleLie_);
        declareLinkedCode(CscLie, CodeCSC, libelleLie_);
        enabledIf(fiche.TA_Caisse, [this] { return creating() && !table_.restreinte(); });
        declareFlags();
    }

    void init() override
    {
        FicheCodee::init();
        table_.definitMasque();
        showWhich();
    }

private:
    void newRecord() override
    {
        FicheCodee::newRecord();
        fiche.TA_TypeTable = Byte(table_.type);
        fiche.TA_Caisse = table_.restreinte() ? table_.caisse : 0;
        if (table_.type == CodeDUCS)
            fiche.TA_CodeASS = "  ";
        fiche.TA_TypeMotifPeriodeDASU = table_.type == MotifPeriode;
    }

    void recordLoaded() override
    {
        intitule_ = fiche.TA_Intitule;
        showWhich();
    }

    // One screen serves all the tables.
    void showWhich()
    {
        const QString table = auSingulier(titreTable(table_.type));
        if (isOpen())
            ecran().setTitle(intitule_.isBlank() ? table : table + " - " + intitule_);
    }

    void showRecord() override
    {
        local_ = fiche.TA_CodeBilanSocial == "L";
        forfait_ = fiche.TA_CodeDasCRC == "F";
        parCommune_ = fiche.TA_CodeASS.text().startsWith('D');
        figure_ = fiche.TA_CodeASS.text().mid(1) == "F";
    }

    Neighbour filter() override
    {
        return table_.contient(fichier) ? Neighbour::Take : Neighbour::Stop;
    }

    // A code whose commune, rate or owner can still change is only checked when it is saved.
    bool checkedLast() const
    {
        return table_.type == CodeDUCS || (table_.parCaisse() && !table_.restreinte());
    }

    Answer saisieDuCode(FieldCall& call) override
    {
        if (call.validating() && creating() && !normalise(call.value))
            return Answer::No;
        if (checkedLast())
            return creating() ? Answer::Yes : Answer::Disabled;
        return FicheCodee::saisieDuCode(call);
    }

    bool normalise(ValueRef value) const
    {
        const int type = table_.type;
        if (type != Nationalite && type != Langue && type != Commentaire)
            return true;
        QString code = value.text();
        if (type != Commentaire && code.trimmed().toInt() > highestNumberedCode)
            return false;
        for (int i = 0; i < 2 && i + 1 < code.size() && (code[i] == ' ' || code[i] == '0'); ++i)
            code[i] = ' ';
        return value.setText(code);
    }

    bool complete() override
    {
        if (!checkedLast())
            return true;
        const auto autres = openFile<F_TAB>();
        *autres = fiche;
        if (!found(SCHERCHER(autres, 2)) || autres.recordNumber() == position())
            return true;
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeUtilise);
        return false;
    }

    void beforeWrite() override
    {
        FicheCodee::beforeWrite();
        if (table_.type == CodeDUCS && creating())
            fiche.TA_MontantEDI =
                Byte(TObjetDUCS::TypeMontantEDI(organismeDe(fiche.TA_Caisse), fiche.TA_Code));
        renamed_ =
            table_.type == FonctionEntreprise && !creating() && fiche.TA_Intitule != intitule_;
    }

    void written() override
    {
        if (std::exchange(renamed_, false) &&
            MAIN_AfficheMessage(Boite::Question, questionReportFonction) == Reponse::Oui &&
            !carryFonction(files(), fiche))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    // A field that only some types have, with the list of official codes for each.
    void declareZoom(int handler, std::map<int, QString> lists, const QString& titre = {})
    {
        onField(handler, [=, this, list = lists[table_.type]](FieldCall& call) {
            return officialCode(call, {list, titre});
        });
    }

    Answer officialCode(FieldCall& call, const DemandeZoom& liste)
    {
        if (liste.fichier.isEmpty())
            return Answer::Hidden;
        if (call.displaying()) {
            shownCodes_.insert(call.field.CodeChamp);
            libelles_[call.field.CodeChamp] = libelleOfficiel(liste.fichier, call.value.text());
        }
        if (call.validating() && !call.zoom())
            return checkCode(
                call, [&] { return ChercheValeurListeXML(liste, call.value.text()).has_value(); });
        return ZoomListeXML(call, liste);
    }

    void declareZooms()
    {
        const QString crc = "ZLstDadsCrc.xml";
        const QString mouvements = "ZLstMouvement.xml";
        bindGroup(groupeLibelles, [this](int champ) { return ValueRef(libelles_[champ]); });
        onField(LibelleOfficiel, [this](FieldCall& call) {
            return shownCodes_.contains(call.field.CodeChamp) ? Answer::Yes : Answer::Hidden;
        });
        declareZoom(CodeRetraite, {{MotifDepart, crc}, {TypeEntree, crc}});
        declareZoom(CodeMouvement, {{MotifDepart, mouvements}, {NatureContrat, mouvements}});
        declareZoom(CodeDadsu,
                    {{MotifAbsence, "ZOOM\\S60_G05_00_001.xml"},
                     {MotifDepart, "ZOOM\\S40_G01_00_004_001.xml"},
                     {NatureContrat, "ZOOM\\S40_G10_05_012_001.xml"},
                     {TypeEntree, "ZOOM\\S40_G01_00_002_001.xml"}},
                    "Liste des Codes Dadsu");
        declareZoom(ComplementDadsu,
                    {{MotifDepart, "ZOOM\\S48_G55_00_001.xml"},
                     {NatureContrat, "ZOOM\\S40_G10_05_012_003.xml"}},
                    "Liste des Codes DADSU Spécifique");
        onField(AutreCodeOfficiel, [this](FieldCall& call) {
            enum { BilanSocial = 4, Chomage = 6, Formation = 10 };
            const int champ = call.field.CodeChamp;
            // Constants may read codes of the company's own there.
            if (champ == BilanSocial && call.validating() && !call.zoom())
                return redisplayIfChanged(call);
            if (champ == BilanSocial || champ == Chomage)
                return officialCode(call,
                                    {champ == Chomage ? "ZLstAssedic.xml" : "ZLstBilanSoc.xml"});
            if (table_.type != NatureContrat)
                return Answer::Hidden;
            return champ == Formation ? officialCode(call, {"ZLstCerfa.xml"}) : Answer::Yes;
        });
    }

    void declareLinkedCode(const FieldKey& champ, int type, QString& libelle)
    {
        onField(champ, [=, this, &libelle](FieldCall& call) {
            if (call.displaying())
                libelle = libelleCode(NatureCode::CodeTable, call.value.text(), type);
            const Answer answer = controlCode(call, NatureCode::CodeTable, type);
            table_.definitMasque();
            return answer;
        });
    }

    // Check boxes that are stored as letters.
    void declareFlags()
    {
        bind("unionEuropeenne", local_);
        bind("forfait", forfait_);
        bind("parCommune", parCommune_);
        bind("toujoursPorte", figure_);
        onValidate(local_, [this](FieldCall& call) {
            fiche.TA_CodeBilanSocial = call.value.integer() ? "L" : "";
            return Answer::Yes;
        });
        onValidate(forfait_, [this](FieldCall& call) {
            fiche.TA_CodeDasCRC = call.value.integer() ? "F" : "";
            return Answer::Yes;
        });
        onValidate(parCommune_, [this](FieldCall& call) {
            return storeDucsFlags(call.value.integer(), figure_);
        });
        onValidate(figure_, [this](FieldCall& call) {
            return storeDucsFlags(parCommune_, call.value.integer());
        });
        enabledIf(Commune, [this] {
            // Only an URSSAF details its codes by commune.
            return creating() && parCommune_ && TObjetDUCS::EstURSSAF(organismeDe(fiche.TA_Caisse));
        });
    }

    Answer storeDucsFlags(bool parCommune, bool figure)
    {
        fiche.TA_CodeASS = QString(parCommune ? "D" : " ") + (figure ? "F" : " ");
        if (!parCommune && creating()) {
            fiche.TA_CodeCommune.clear();
            fiche.TA_TauxNominal = 0;
        }
        return Answer::YesRedisplay;
    }

    TableDeCodes table_;
    QString libelleLie_;
    QString libelleCerfa_; // a function has both
    std::map<int, QString> libelles_;
    std::set<int> shownCodes_;
    ShortString<60> intitule_;
    bool local_ = false;
    bool forfait_ = false;
    bool parCommune_ = false;
    bool figure_ = false;
    bool renamed_ = false;
};

} // namespace

int ecranFicheTable(int type)
{
    static const std::map<int, int> screens = {
        {Nationalite, 406},        {Langue, 407},
        {CodeDUCS, 724},           {ConditionTravailIrcantec, 706},
        {RuptureDUCS, 407},        {Commentaire, 1064},
        {CodeCerfa, 1013},         {FonctionEntreprise, 1009},
        {EmploiInsee, 1097},       {Pays, 1206},
        {RegimeBase, 1304},        {OrganismeDestinataire, 1264},
        {MotifPeriode, 1249},      {CodeCSC, 407},
        {CodeUrssaf, 1341},        {FormeJuridique, 1342},
        {NiveauFormation, 407},    {Classification, 1350},
        {BaseContratSocial, 1391},
    };
    if (screens.contains(type))
        return screens.at(type);
    return type <= TypeEntree || type > BaseContratSocial ? 195 : 707;
}

QString auSingulier(const QString& titre)
{
    // The word after one of these keeps its number: "Nature de coûts".
    static const QStringList links{"de", "des", "du", "dans", "à", "aux"};
    QStringList words = titre.split(u' ');
    bool linked = false;
    for (QString& word : words) {
        if (std::exchange(linked, links.contains(word)) || linked)
            continue;
        if ((word.endsWith(u's') && word != "Pays") || word.endsWith("eaux"))
            word.chop(1);
    }
    return words.join(u' ');
}

void TABLE_G_OuvreCode(const TableDeCodes& table, const OptionsFiche& options)
{
    openFiche<FicheCode>(ecranFicheTable(table.type), options, table);
}

void TABLE_G_GereCode(const TableDeCodes& table, QString& code)
{
    manageFiche<FicheCode>(ecranFicheTable(table.type), code,
                           OptionsFiche{.mode = ModeFiche::Creation}, table, code);
}

} // namespace ravo
