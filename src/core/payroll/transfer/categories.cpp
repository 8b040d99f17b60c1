// What a transfer may take, and in which order.
#include "core/database/company/bases.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_ACTION.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/plan_flags.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/transfer/transfer.h"
#include "core/runtime/choice_tables.h"

namespace ravo {
namespace {

constexpr int titresDesCategories = 8200;

constexpr CategorieTransfert table(int type)
{
    return {GenreTransfert::Table, type};
}

constexpr CategorieTransfert tableGRH(int type)
{
    return {GenreTransfert::TableGRH, type};
}

// A record comes after those that its checks look for.
using enum GenreTransfert;
constexpr CategorieTransfert ordre[] = {
    {Caisses},    {Rubriques},   {Constantes}, {Groupes},    {Modeles},    table(0),
    table(1),     table(2),      table(14),    table(15),    table(3),     {Natures},
    {Questions},  {Actions},     table(18),    table(16),    table(17),    table(19),
    table(20),    table(21),     table(22),    table(23),    table(24),    table(25),
    table(26),    {Conventions}, tableGRH(14), tableGRH(11), tableGRH(13), tableGRH(22),
    tableGRH(23), tableGRH(15),  tableGRH(25), tableGRH(24), tableGRH(26), tableGRH(27),
    table(27),    table(28),     table(29),    table(30),    table(12),    table(31),
    table(32),    {TableGCC},    table(33),    {Montants}};

template <DictionaryRecord R, typename Decrit>
std::vector<ElementTransfert> elements(Byte R::*indicateurs, Decrit decrit, int index = 1)
{
    std::vector<ElementTransfert> trouves;
    for (const R& record : records(openFile<R>(), index)) {
        const std::optional<ElementTransfert> element = decrit(record);
        if (element && !(record.*indicateurs & IndicateurPlan::CodeReserve))
            trouves.push_back({record.NoEnreg, element->code, element->titre, element->propre});
    }
    return trouves;
}

template <DictionaryRecord R, typename Code, typename Titre>
std::vector<ElementTransfert> elements(Byte R::*indicateurs, Code R::*code, Titre R::*titre,
                                       Byte R::*type = nullptr, int voulu = 0)
{
    return elements<R>(indicateurs, [=](const R& record) -> std::optional<ElementTransfert> {
        if (type && record.*type != voulu)
            return std::nullopt;
        if constexpr (requires { (record.*code).text(); })
            return ElementTransfert{0, (record.*code).text(), (record.*titre).text()};
        else
            return ElementTransfert{0, QString::number(record.*code), (record.*titre).text()};
    });
}

} // namespace

std::span<const CategorieTransfert> categoriesTransfert()
{
    return ordre;
}

QString titreCategorie(const CategorieTransfert& categorie)
{
    switch (categorie.genre) {
    case Table:
        return titreTable(categorie.type);
    case TableGRH:
        return titreTableGRH(categorie.type);
    case TableGCC:
        return LibelleCodeTable(DonneNumeroTexteTypeGCC(categorie.type), categorie.type + 1);
    default:
        return LibelleCodeTable(titresDesCategories, int(categorie.genre) + 1);
    }
}

bool decritLaSociete(const QString& constante)
{
    static const QStringList faits{"EFFECTIF", "TP_AT", "TP_MOBILIT", "MS_MUTUEL", "MP_MUTUEL"};
    return faits.contains(constante);
}

bool estPropreALaSociete(const QString& constante)
{
    // With what its agreement gives above the law
    static const QStringList choix{
        "HORAISOC",   "CONGE1",     "TX_DIMANCH", "TX_FERIE",  "TX_NUIT",    "TX_PRECAR",
        "PRIX_TITRE", "TS_TITRE",   "PRIX_KM",    "TP_PREVOY", "DIM_COMPTE", "FER_COMPTE",
        "NUI_COMPTE", "TIT_COMPTE", "REP_PAR_JR", "HS_A_10",   "HC_SEMAINE", "PAN_PRIX",
        "PAN_NUIT",   "DIM_PRIX",   "FER_PRIX"};
    return decritLaSociete(constante) || choix.contains(constante);
}

std::vector<ElementTransfert> elementsTransfert(const CategorieTransfert& categorie)
{
    switch (categorie.genre) {
    case Caisses:
        return elements(&F_KES::ZR_KE_FlagInfosGenerales, &F_KES::KE_Code, &F_KES::KE_Intitule1);
    case Rubriques:
        return elements<F_RUB>(
            &F_RUB::ZR_RU_FlagInfosGenerales,
            [](const F_RUB& rubrique) {
                return std::optional(ElementTransfert{0, QString::number(rubrique.RU_Rubrique),
                                                      rubrique.RU_Intitule});
            },
            2);
    case Constantes:
        return elements<F_CST>(&F_CST::ZR_CT_FlagInfosGenerales, [](const F_CST& constante) {
            const QString code = constante.CT_Code.text();
            return estListee(constante)
                       ? std::optional(ElementTransfert{0, code, constante.CT_Intitule,
                                                        estPropreALaSociete(code)})
                       : std::nullopt;
        });
    case Groupes:
        return elements(&F_GROUPE::ZR_GRP_FlagInfosGenerales, &F_GROUPE::GRP_Code,
                        &F_GROUPE::GRP_Intitule);
    case Modeles:
        return elements(&F_BMOD::ZR_BM_FlagInfosGenerales, &F_BMOD::BM_Code, &F_BMOD::BM_Intitule);
    case Natures:
        return elements(&F_GHR::ZR_NE_FlagInfosGenerales, &F_GHR::NE_Code, &F_GHR::NE_Intitule);
    case Questions:
        return elements(&F_QUESTION::ZR_QUEST_FlagInfosGenerales, &F_QUESTION::QUEST_Code,
                        &F_QUESTION::QUEST_Intitule);
    case Actions:
        return elements(&F_ACTION::ZR_ACTION_FlagInfosGenerales, &F_ACTION::ACTION_Code,
                        &F_ACTION::ACTION_Intitule);
    case Conventions:
        return elements(&F_COL::ZR_HC_FlagInfosgeneral, &F_COL::CO_Code, &F_COL::CO_Intitule);
    case Montants:
        return elements(&F_MONTANT::ZR_MT_InfosGenerales, &F_MONTANT::MT_Code,
                        &F_MONTANT::MT_Intitule);
    case Table:
        return elements(&F_TAB::ZR_TA_FlagInfosGenerales, &F_TAB::TA_Code, &F_TAB::TA_Intitule,
                        &F_TAB::TA_TypeTable, categorie.type);
    case TableGRH:
        return elements(&F_TABGRH::ZR_TG_FlagInfosGenerales, &F_TABGRH::TG_Table,
                        &F_TABGRH::TG_Intitule, &F_TABGRH::TG_TypeTable, categorie.type);
    case TableGCC:
        return elements(&F_TABGCC::ZR_TCC_InfosGenerales, &F_TABGCC::TCC_Code,
                        &F_TABGCC::TCC_Intitule, &F_TABGCC::TCC_Type, categorie.type);
    }
    return {};
}

} // namespace ravo
