#include "features/import/rules/kinds/records/links.h"

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_ORGFOR.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "features/import/rules/report.h"

namespace ravo {
namespace {

using namespace ErreurImportation;

// Ours
constexpr int codeBareme = 1503;
constexpr int codeModele = 1504;
constexpr int codeRegroupement = 1518;
constexpr int codeContact = 1519;

Recherche grh(int type)
{
    return {&F_TABGRH::table(), "TG_Table", 1, {{"TG_TypeTable", type}}, codeGRH(type)};
}

// `type`: a TableCompetences.
Recherche competence(int type)
{
    return {&F_TABGCC::table(), "TCC_Code", 1, {{"TCC_Type", type}}, codeDeCompetence(type)};
}

Recherche session()
{
    return {&F_FORMATION::table(), "FO_Code", 2, {}, codeDeSession()};
}

} // namespace

const std::vector<Lien>& liens()
{
    static const std::vector<Lien> all = [] {
        const auto table = [](int type) {
            return Recherche{
                &F_TAB::table(), "TA_Code", 1, {{"TA_TypeTable", type}}, codeDeTable(type)};
        };
        const auto unite = [](int type) {
            return Recherche{&F_ORG::table(),
                             "OR_Code",
                             1,
                             {{"OR_Type", type}},
                             sousMasque(UTILGA_ConvertitTypeUnite(type))};
        };
        const auto poste = [](int type) {
            return Recherche{
                &F_POSTE::table(), "PCC_Poste", 1, {{"PCC_Type", type}}, codeDePoste(type)};
        };
        const Recherche salarie{&F_SAL::table(), "SA_Matricule", 1, {}, codeDeSalarie()};
        const Recherche etablissement{
            &F_ETA::table(), "ET_Code", 1, {}, sousMasque(NumeroMasque::Etablissement)};
        const Recherche general{
            &F_CPG::table(), "CG_Compte", 1, {}, sousMasque(NumeroMasque::CompteGeneral)};
        using namespace TypeTable;
        using namespace TypeTableGRH;
        return std::vector<Lien>{
            {{1198}, table(CodeCerfa), CerfaInconnu},
            {{1272}, table(Pays), PaysInconnu},
            {{1280}, table(OrganismeDestinataire), DestinataireInconnu},
            {{1281}, table(BaseBruteSpecifique), BaseSpecifiqueInconnue},
            {{1282}, table(SommesIsolees), SommeIsoleeInconnue},
            {{1283}, table(Exoneration), ExonerationInconnue},
            {{1284}, table(BaseBrutePlafonnee), BasePlafonneeInconnue},
            {{1387}, table(EmploiInsee), EmploiInseeInconnu},
            {{1190}, grh(Domaine), DomaineInconnu},
            {{1191}, grh(Theme), ThemeInconnu},
            {{1192}, grh(Objectif), ObjectifInconnu},
            {{1310}, grh(TypeAction), CibleDAction},
            {{1330}, grh(RegroupementNatures), CodeGRH},
            {{1331}, grh(TypeFinancement), CodeGRH},
            {{1332}, grh(OrganismeFinancement), CodeGRH},
            {{1334}, grh(ActionFormation), CodeGRH},
            {{1335}, grh(TypeTableGRH::CadreFonctionnement), CodeGRH},
            {{1336}, grh(TypeConvention), CodeGRH},
            {{80}, unite(0), Departement},
            {{76}, unite(1), Service},
            {{77}, unite(2), UniteInconnue},
            {{78}, unite(3), Categorie},
            {{1193}, {&F_ORGFOR::table(), "OF_Organisme"}, OrganismeFormationInconnu, true},
            {{1194, 1300, 1357, 1370, 1371, 1372, 1373}, salarie, SalarieInconnu, true},
            {{1199}, etablissement, Etablissement},
            {{1358}, etablissement, Etablissement, true},
            {{1213, 1231}, general, CompteGeneralInconnu},
            {{1232},
             {&F_CPX::table(), "CX_Compte", 1, {}, sousMasque(NumeroMasque::CompteAuxiliaire)},
             CompteAuxiliaireInconnu,
             true},
            {{1324},
             {&F_CPA::table(), "CA_Compte", 1, {{"CA_Plan", 0}}, codeDeSection(0)},
             SectionInconnue},
            {{1254}, {&F_KES::table(), "KE_Code"}, CaisseInconnue},
            {{1380}, {&F_RUB::table(), "RU_Rubrique", 2}, RubriqueInconnue},
            {{1362}, {&F_GROUPE::table(), "GRP_Code"}, GroupeInconnu},
            {{1268}, {&F_PREVOYANCE::table(), "CP_Code"}, ContratInconnu},
            {{1295}, {&F_STAGE::table(), "ST_Code", 1, {}, codeDeStage()}, StageInconnu},
            {{1320}, session(), SessionInconnue},
            {{codeBareme}, grh(Bareme), BaremeInconnu},
            {{codeModele}, {&F_BMOD::table(), "BM_Code"}, Modele},
            {{1312}, poste(0), PosteInconnu},
            {{1301, 1313}, poste(1), PosteInconnu},
            {{1298}, {&F_GHR::table(), "NE_Code", 1, {}, codeDeNature()}, NatureEvenement},
            {{1306, 1311},
             {&F_PARFOR_PER::table(), "FT_IndiceFiche", 1, {{"FT_TypeFiche", 2}}},
             PeriodeFormationInconnue},
            {{codeContact}, {&F_CONTACT::table(), "CNT_CodeContact"}, ContactInconnu, true},
            {{codeRegroupement},
             {&F_GHRTAB::table(), "GT_Code", 1, {{"GT_TypeAffectation", 5}}, codeDeTemps(5)},
             GroupeInconnu},
            {{1208},
             {&F_PARFOR_GHR_PSEM::table(), "GS_IndiceFiche", 1, {{"GS_TypeFiche", 9}}},
             ModeleSemaineInconnu},
            {{1220},
             {&F_PARFOR_GHR_PHS::table(), "GH_IndiceFiche", 1, {{"GH_TypeFiche", 5}}},
             HeuresSupInconnues},
            {{1314}, competence(0), CompetenceInconnue},
        };
    }();
    return all;
}

bool estUnLien(int controle)
{
    return std::ranges::any_of(liens(), [controle](const Lien& lien) {
        return std::ranges::count(lien.controles, controle) != 0;
    });
}

bool estUnSalarie(int controle)
{
    return std::ranges::count(salarieDUneFiche, controle) != 0;
}

bool estUnNumeroDAnnexe(int controle)
{
    constexpr int premier = 1505, dernier = 1509;
    return controle >= premier && controle <= dernier;
}

const Recherche* ficheNommee(int controle)
{
    static const std::vector<std::pair<std::vector<int>, Recherche>> cles{
        {{1114, 1117, 1131, 1327}, competence(0)},
        {{1115, 1118}, competence(1)},
        {{1321}, session()},
        {{1146, 1148, 1341}, grh(TypeTableGRH::NatureCout)},
        {{1133, 1145}, {&F_ORG::table(), "OR_Code", 1, {{"OR_Type", 3}}}},
        {{1134}, {&F_GHR::table(), "NE_Code"}},
        {{1403}, {&F_PREVOYANCE::table(), "CP_Code"}}};
    for (const Lien& lien : liens()) {
        if (std::ranges::count(lien.controles, controle) != 0)
            return &lien.recherche;
    }
    for (const auto& [controles, recherche] : cles) {
        if (std::ranges::count(controles, controle) != 0)
            return &recherche;
    }
    return nullptr;
}

} // namespace ravo
