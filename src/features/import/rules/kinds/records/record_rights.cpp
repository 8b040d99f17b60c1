// The right that a line needs before it changes a record: that of the list where the user would
// change it himself.
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/datamodel/tables/table_commands.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/record_pages.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/pay/past_pay.h"
#include "features/import/rules/kinds/pay/payslip_lines.h"
#include "features/import/rules/kinds/records/record_kinds.h"

namespace ravo {
namespace {

constexpr int rightsPerCommand = 100;
constexpr int modifier = 2;
constexpr int importer = 5;
constexpr int salaries = 11700;

// Those not listed are free, as the numbers with the funds are.
int functionOfFile(std::string_view file)
{
    static const std::map<std::string_view, int> functions = {
        {"F_PSC", 12000},
        {"F_PAI", 12700},
        {"F_ETA", 11600},
        {"F_RIB", 11600},
        {"F_ETC", 11600},
        {"F_COL", 12200},
        {"F_CONTACT", 48700},
        {"F_CEMET", 44100},
        {"F_CST", 11800},
        {"F_CST_RUBRIQUE", 11800},
        {"F_CST_CUMUL", 11800},
        {"F_GROUPE", 49200},
        {"F_RUB", 11900},
        {"F_KES", 11500},
        {"F_BMOD", 13000},
        {"F_GROUPEBMOD", 13000},
        {"F_COTMOD", 13000},
        {"F_PREVOYANCE", 41000},
        {"F_MONTANT", 52300},
        {"F_MONTANTDEF", 52300},
        {"F_QUESTION", 37900},
        {"F_CHOIX", 37900},
        {"F_ACTION", 37900},
        {"F_ACTE", 37900},
        {"F_BIL", 21600},
        {"F_CPG", 18000},
        {"F_CPX", 18100},
        {"F_CPA", 18200},
        {"F_PLAN", 56100},
        {"F_JNL", 56200},
        {"F_ECR", 56300},
        {"F_ANA", 56300},
        {"F_MOD", 56300},
        {"F_BEN", 20700},
        {"F_HONO", 20800},
        {"F_GHR", 22200},
        {"F_ACUMULERGHR", 22200},
        {"F_GHRCAL", 35900},
        {"F_PARFOR_GHR_PGEN", 23400},
        {"F_PARFOR_GHR_TST", 23400},
        {"F_PARFOR_GHR_CCTRL", 23400},
        {"F_PARFOR_GHR_PHS", 38000},
        {"F_PARFOR_GHR_PSEM", 32800},
        {"F_PARFOR_GHR_TCOEF", 32900},
        {"F_PARFOR_GCC", 39900},
        {"F_PARFOR_PG", 26500},
        {"F_PARFOR_PER", 26400},
        {"F_PARCAL", 26400},
        {"F_ORGFOR", 26300},
        {"F_STAGE", 28100},
        {"F_STAGEEFFECTIFCATEGORIE", 28100},
        {"F_STAGENATURESCOUTS", 28100},
        {"F_SOUHAIT", 28600},
        {"F_FORMATION", 26100},
        {"F_EFFECTIFPARCATEGORIE", 26100},
        {"F_FORMDATESSESSIONS", 26100},
        {"F_FORMNATURESCOUTS", 26100},
        {"F_PARTICIPANT", 26100},
        {"F_PARTICCONVENTIONS", 26100},
        {"F_PARTICDATESSESSIONS", 26100},
        {"F_PARTICNATURESCOUTS", 26100},
        {"F_ABSENCE_PARTIC", 26100},
        {"F_ENF", droitDePage(PageSalarie::EtatCivil)},
        {"F_MUL", droitDePage(PageSalarie::Salaire)},
        {"F_PER", droitDePage(PageSalarie::Formation)},
        {"F_DIP", droitDePage(PageSalarie::Formation)},
        {"F_LANGUE_SALARIE", droitDePage(PageSalarie::Formation)},
        {"F_PREVOYANCESALARIE", droitDePage(PageSalarie::Prevoyance)},
        {"F_REPONSE", 11760},
        {"F_SALIV_A", 11752},
        {"F_SALIV_B", 11753},
        {"F_SALIV_D", 11755},
        {"F_SALIV_E", 11758},
        {"F_ENTREVAL", 40000},
    };
    const auto known = functions.find(file);
    return known == functions.end() ? 0 : known->second;
}

int functionOfTable(int type)
{
    constexpr int alerts = 1000;
    switch (type) {
    case TypeTable::CodeDUCS:
    case TypeTable::RuptureDUCS:
        return functionOfFile("F_KES");
    case TypeTable::Commentaire:
        return salaries;
    case TypeTable::ActionAlerte:
        return alerts;
    default:
        return commandeDeTable(type) * rightsPerCommand;
    }
}

int functionOfBreakdown(int genre)
{
    constexpr std::array functions{18200, 16300, 16400, 16500, 16600, 16700, 16800,
                                   11952, 11852, 22500, 22200, 16800, 16800};
    return genre < std::ssize(functions) ? functions[genre] : 0;
}

int functionOfWorkingTimeTable(int type)
{
    constexpr std::array functions{22500, 22600, 22700, 22800, 0, 15800, 35900};
    return type < std::ssize(functions) ? functions[type] : 0;
}

// What a post (1), a type of job (0), an employee (2) or a course (3) has or needs.
int functionOfSkills(int entite)
{
    constexpr std::array functions{39700, 39800, droitDePage(PageSalarie::Competences), 28100};
    return entite < std::ssize(functions) ? functions[entite] : 0;
}

// The files that hold several lists say in a field which one.
struct Lists {
    std::string_view file;
    std::string_view type;
    int (*function)(int type);
};
constexpr Lists files[] = {
    {"F_TAB", "TA_TypeTable", functionOfTable},
    {"F_TABGRH", "TG_TypeTable",
     [](int type) { return commandeDeTableGRH(type) * rightsPerCommand; }},
    {"F_ORG", "OR_Type", [](int type) { return 11100 + type * rightsPerCommand; }},
    {"F_VAN", "VA_Ventilation", functionOfBreakdown},
    {"F_GHRTAB", "GT_TypeAffectation", functionOfWorkingTimeTable},
    {"F_TABGCC", "TCC_Type", [](int type) { return type == 0 ? 39500 : 39600; }},
    {"F_POSTE", "PCC_Type", [](int type) { return type == 0 ? 39700 : 39800; }},
    {"F_DESCOMP", "CCC_TypeEntite", functionOfSkills},
};

} // namespace

bool importAutorise(const NatureFiche& nature, RecordBytes fiche, int niveau)
{
    const TableDescription& table = *nature.table;
    const auto* lists = std::ranges::find(files, table.name, &Lists::file);
    const int function =
        lists == std::end(files)
            ? functionOfFile(table.name)
            : lists->function(int(fieldValue(fiche, *table.field(lists->type)).integer()));
    const auto autorise = [niveau](int droit) { return UFILED_FonctionAutorisee(droit, niveau); };
    // What a page of the employee's record leads to is a part of it.
    if (isDroitDePage(function))
        return autorise(salaries + modifier) && autorise(function);
    const bool ofList =
        function % rightsPerCommand == 0 && UFILED_FonctionConnue(function + importer);
    return autorise(ofList ? function + importer : function);
}

bool importAutorise(const NatureFiche& nature)
{
    std::vector<Byte> fiche(nature.table->bufferSize);
    putValeurs(fiche, *nature.table, nature.valeurs);
    return importAutorise(nature, fiche, UnDroit);
}

bool importDePaieAutorise(int cle, int niveau)
{
    constexpr int bulletins = 13100, historiqueBulletins = 17100, historiqueCumuls = 17200;
    constexpr int acomptes = 14200, participation = 21200, arrets = 52900;
    constexpr int valeur = 26;
    struct Liste {
        int fonction;
        int propre = 0; // the right of the screen that has only this, if any
    };
    static const std::map<int, Liste> listes{
        {valeur, {bulletins}},
        {FicheDePaie::Ligne, {bulletins}},
        {FicheDePaie::Compteurs, {bulletins}},
        {FicheDePaie::Acompte, {bulletins, acomptes}},
        {FicheDePaie::Participation, {bulletins, participation}},
        {ReprisePaie::Ligne, {bulletins}},
        {ReprisePaie::Cumul, {bulletins}},
        {ReprisePaie::MoisRubrique, {historiqueBulletins}},
        {ReprisePaie::MoisCumul, {historiqueCumuls}},
        {ReprisePaie::Arret, {arrets}}};
    const auto autorise = [niveau](int droit) { return UFILED_FonctionAutorisee(droit, niveau); };
    if (const auto liste = listes.find(cle); liste != listes.end()) {
        const auto& [fonction, propre] = liste->second;
        return autorise(fonction + importer) && autorise(fonction + modifier) && autorise(propre);
    }
    // An absence or hours are entered on several screens: the payslip, the time sheet, those of the
    // planning and of the week's hours, the absence sheet.
    constexpr std::array evenements{27, 28, 165, 173};
    constexpr std::array saisies{13102, 22302, 22310, 22311, 37202};
    return std::ranges::count(evenements, cle) == 0 || std::ranges::any_of(saisies, autorise);
}

} // namespace ravo
