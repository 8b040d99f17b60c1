#include "features/import/rules/kinds/records/record_kinds.h"

#include "core/datamodel/company/company_parameters.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_ABSENCE_PARTIC.h"
#include "core/datamodel/records/F_ACTE.h"
#include "core/datamodel/records/F_ACTION.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_BIL.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_COTMOD.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_EFFECTIFPARCATEGORIE.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_FORMDATESSESSIONS.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_ORGFOR.h"
#include "core/datamodel/records/F_PARCAL.h"
#include "core/datamodel/records/F_PARFOR_GCC.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_PARFOR_PG.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_STAGEEFFECTIFCATEGORIE.h"
#include "core/datamodel/records/F_STAGENATURESCOUTS.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/staff/sub_files.h"
#include "features/import/rules/kinds/records/entry_import.h"
#include "features/import/rules/kinds/records/record_rules.h"

namespace ravo {
namespace {

template <typename R>
const TableDescription* fichier()
{
    return &R::table();
}

// The only sheet of its file, which a company may not have stored yet.
template <typename R>
NatureFiche feuille(int numero, int (*verifie)(FicheLue&),
                    bool (*complete)(FicheLue&) = completeParametres)
{
    return {.numero = numero,
            .table = fichier<R>(),
            .prepare = [](RecordBytes fiche) { Get_PARFOR(ficheDe<R>(fiche)); },
            .verifie = verifie,
            .complete = complete,
            .unique = true};
}

// The tables of F_TAB, from kind 105 on, then those that came later.
std::vector<NatureFiche> tablesDeCodes()
{
    using namespace TypeTable;
    std::vector<NatureFiche> natures;
    const auto add = [&](int numero, int type) {
        const bool ofFund = type == CodeDUCS || type == RuptureDUCS;
        NatureFiche nature{numero, fichier<F_TAB>(), ofFund ? 2 : 1, {{"TA_TypeTable", type}}};
        if (ofFund) {
            nature.prepareCle = cleDeCaisse;
            nature.verifie = verifyCodeDeCaisse;
        } else {
            nature.forme = codeDeTable(type);
        }
        natures.push_back(std::move(nature));
    };
    for (int type = MotifAbsence; type <= RuptureDUCS; ++type)
        add(105 + type, type);
    add(126, FonctionEntreprise);
    add(207, EmploiInsee);
    add(208, Pays);
    // Any other table: the line says which.
    natures.push_back({.numero = 209,
                       .table = fichier<F_TAB>(),
                       .prepareCle = cleAutreTable,
                       .verifie = verifyOtherTable});
    natures.push_back({.numero = 163,
                       .table = fichier<F_TAB>(),
                       .index = 2,
                       .valeurs = {{"TA_TypeTable", Classification}},
                       .prepareCle = cleAutreTable,
                       .verifie = verifyClassification});
    return natures;
}

// The tables of F_TABGRH: their type follows from the kind, but for the last nine.
std::vector<NatureFiche> tablesGRH()
{
    using namespace TypeTableGRH;
    std::vector<NatureFiche> natures;
    const auto add = [&](int numero, int type) {
        natures.push_back({.numero = numero,
                           .table = fichier<F_TABGRH>(),
                           .valeurs = {{"TG_TypeTable", type}},
                           .forme = codeGRH(type)});
    };
    constexpr int premiere = 118;
    for (const int type :
         {int(TypeDePret), int(Palier), int(Bareme), int(AffectationBareme), int(ObjetDuPret),
          int(MotifArretPret), int(EtablissementPreteur), int(Garantie), int(Domaine), int(Theme),
          int(Objectif), int(TypeAction), 17, 18, 19, 20, 21})
        add(premiere + type, type);
    int numero = 236;
    for (const int type : {int(ActionFormation), int(TypeConvention), int(TypeFinancement),
                           int(OrganismeFinancement), int(RegroupementNatures), int(StatutSouhait),
                           int(CadreFonctionnement), int(NatureCout), int(MotifRefusReport)})
        add(numero++, type);
    return natures;
}

std::vector<NatureFiche> organisation()
{
    const auto unite = [](int numero, int type) {
        return NatureFiche{.numero = numero,
                           .table = fichier<F_ORG>(),
                           .valeurs = {{"OR_Type", type}},
                           .forme = sousMasque(UTILGA_ConvertitTypeUnite(type)),
                           .verifie = verifyUnite};
    };
    return {
        {.numero = 166,
         .table = fichier<F_PSC>(),
         .verifie = verifySociete,
         .complete = completeParametres,
         .unique = true},
        {.numero = 167,
         .table = fichier<F_PAI>(),
         .verifie = verifySuiteDesParametres,
         .complete = completeParametres,
         .unique = true},
        {.numero = 256,
         .table = fichier<F_PAI>(),
         .verifie = verifyDefinitionDHeures,
         .complete = completeParametres,
         .unique = true},
        {.numero = 188,
         .table = fichier<F_PAI>(),
         .verifie = verifyParametresDePaie,
         .complete = completeParametres,
         .unique = true},
        unite(101, 0),
        unite(102, 1),
        unite(103, 2),
        unite(104, 3),
        {.numero = 168,
         .table = fichier<F_ETA>(),
         .forme = sousMasque(NumeroMasque::Etablissement),
         .prepare = [](RecordBytes fiche) { setDefautsEtablissement(ficheDe<F_ETA>(fiche)); },
         .verifie = verifyEtablissement,
         .complete = completeEtablissement},
        {.numero = 169, .table = fichier<F_RIB>(), .verifie = verifyBanque},
        {.numero = 170,
         .table = fichier<F_ETC>(),
         .index = 2,
         .verifie = verifyCaisseEtablissement},
        {.numero = 171, .table = fichier<F_ETC>(), .verifie = verifyOrganisme},
        {.numero = 172, .table = fichier<F_COL>(), .forme = codeEnCapitales()},
        {.numero = 255,
         .table = fichier<F_CONTACT>(),
         .verifie = verifyContact,
         .complete = completeContact},
        {.numero = 235, .table = fichier<F_CEMET>(), .verifie = verifyEmetteur},
    };
}

std::vector<NatureFiche> parametresDePaie()
{
    return {
        {.numero = 115,
         .table = fichier<F_CST>(),
         .prepareCle = cleConstante,
         .verifie = verifyConstante,
         .complete = completeConstante},
        {.numero = 116,
         .table = fichier<F_RUB>(),
         .index = 2,
         .verifie = verifyRubrique,
         .complete = completeRubrique},
        {.numero = 117,
         .table = fichier<F_KES>(),
         .prepare = prepareCaisse,
         .verifie = verifyCaisse,
         .complete = completeCaisse},
        {.numero = 144,
         .table = fichier<F_GROUPEBMOD>(),
         .parent = fichier<F_BMOD>(),
         .verifie = verifyGroupeDeModele,
         .complete = completeGroupeDeModele},
        {.numero = 173,
         .table = fichier<F_BMOD>(),
         .prepare = prepareModele,
         .verifie = verifyModele,
         .complete = completeModele},
        {.numero = 174,
         .table = fichier<F_COTMOD>(),
         .verifie = verifyLigneModele,
         .complete = completeLigneModele,
         .toujoursNouvelle = true,
         .sansFichier = true},
        {.numero = 175, .table = fichier<F_RATTACHEMENTCAISSE>()},
        {.numero = 210,
         .table = fichier<F_PREVOYANCE>(),
         .prepare = [](RecordBytes fiche) { ficheDe<F_PREVOYANCE>(fiche).CP_AdherentALaDADSU = 1; },
         .verifie = verifyPrevoyance},
        {.numero = 252, .table = fichier<F_CST_RUBRIQUE>(), .verifie = verifyLigneRubriques},
        {.numero = 253, .table = fichier<F_CST_CUMUL>(), .verifie = verifyLigneCumuls},
        {.numero = 254, .table = fichier<F_GROUPE>(), .verifie = verifyGroupe},
        {.numero = 257, .table = fichier<F_MONTANT>(), .complete = completeMontant},
        {.numero = 258,
         .table = fichier<F_MONTANTDEF>(),
         .valeurs = {{"MDF_TypeDeDonnee", 0}},
         .verifie = verifyCumulDeMontant},
        {.numero = 259,
         .table = fichier<F_MONTANTDEF>(),
         .valeurs = {{"MDF_TypeDeDonnee", 1}},
         .verifie = verifyRubriqueDeMontant},
        {.numero = 190, .table = fichier<F_ACTION>(), .index = 2, .verifie = verifyAction},
        {.numero = 191,
         .table = fichier<F_ACTE>(),
         .verifie = verifyDetailDAction,
         .complete = completeDetailDAction},
        {.numero = 192,
         .table = fichier<F_QUESTION>(),
         .index = 2,
         .prepare = prepareQuestion,
         .verifie = verifyQuestion,
         .complete = completeQuestion},
        {.numero = 193, .table = fichier<F_CHOIX>(), .verifie = verifyChoix},
        {.numero = 189,
         .table = fichier<F_REPONSE>(),
         .verifie = verifyReponse,
         .toujoursNouvelle = true,
         .sansFichier = true},
        {.numero = 201, .table = fichier<F_BIL>(), .forme = codeEnChiffres()},
    };
}

std::vector<NatureFiche> comptabilite()
{
    return {
        {.numero = 162,
         .table = fichier<F_CPA>(),
         .prepareCle = cleSection,
         .verifie = verifyCompteAnalytique},
        {.numero = 176, .table = fichier<F_JNL>(), .prepare = prepareJournal},
        {.numero = 177,
         .table = fichier<F_CPG>(),
         .forme = sousMasque(NumeroMasque::CompteGeneral),
         .verifie = verifyCompteGeneral},
        {.numero = 178,
         .table = fichier<F_CPX>(),
         .forme = sousMasque(NumeroMasque::CompteAuxiliaire),
         .verifie = verifyCompteAuxiliaire},
        {.numero = 230, .table = fichier<F_PLAN>(), .verifie = verifyPlan},
        {.numero = 195,
         .table = fichier<F_ECR>(),
         .verifie = [](FicheLue& l) { return l.ecritures.ligne(l); },
         .toujoursNouvelle = true,
         .sansFichier = true},
        {.numero = 196,
         .table = fichier<F_ANA>(),
         .forme = codeDeSection(0),
         .verifie = [](FicheLue& l) { return l.ecritures.section(l); },
         .toujoursNouvelle = true,
         .sansFichier = true,
         .suite = true},
        {.numero = 197,
         .table = fichier<F_MOD>(),
         .verifie = [](FicheLue& l) { return l.ecritures.montant(l); },
         .toujoursNouvelle = true,
         .sansFichier = true,
         .suite = true},
        {.numero = 164,
         .table = fichier<F_BEN>(),
         .forme = codeDeBeneficiaire(),
         .verifie = verifyBeneficiaire},
        {.numero = 165,
         .table = fichier<F_HONO>(),
         .forme = codeDeBeneficiaire(),
         .verifie = verifyHonoraire,
         .toujoursNouvelle = true},
    };
}

// What is shared out over the analytic sections, by VA_Ventilation.
std::vector<NatureFiche> ventilations()
{
    constexpr int premiere = 149;
    std::vector<NatureFiche> natures;
    constexpr int dernierGenre = 12;
    for (int genre = 0; genre <= dernierGenre; ++genre) {
        natures.push_back({.numero = premiere + genre,
                           .table = fichier<F_VAN>(),
                           .valeurs = {{"VA_Ventilation", genre}},
                           .verifie = verifyVentilation,
                           .toujoursNouvelle = true,
                           .sansFichier = true});
    }
    return natures;
}

std::vector<NatureFiche> temps()
{
    const auto table = [](int numero, int type) {
        return NatureFiche{.numero = numero,
                           .table = fichier<F_GHRTAB>(),
                           .valeurs = {{"GT_TypeAffectation", type}},
                           .forme = codeDeTemps(type)};
    };
    const auto affectation = [table](int numero, int rang) {
        NatureFiche nature = table(numero, rang);
        nature.forme = codeDAffectation(rang);
        nature.prepareCle = cleAffectation;
        return nature;
    };
    NatureFiche planning = table(183, TableTemps::Plannings);
    planning.complete = completePlanning;
    constexpr int heuresSupplementaires = 5;
    constexpr int semaine = 9;
    constexpr int ponderation = 10;
    constexpr int typeDEvenement = 4;
    constexpr int controle = 11;
    return {
        feuille<F_PARFOR_GHR_PGEN>(228, verifyParametresTemps, completeParametresTemps),
        {.numero = 141,
         .table = fichier<F_GHR>(),
         .forme = codeDeNature(),
         .verifie = verifyNature},
        affectation(145, 0),
        affectation(146, 1),
        affectation(147, 2),
        affectation(148, 3),
        table(182, 5),
        planning,
        {.numero = 184,
         .table = fichier<F_GHRCAL>(),
         .rattache = attachPlanning,
         .verifie = verifySemaineDePlanning,
         .complete = completeSemaineDePlanning,
         .toujoursNouvelle = true,
         .sansFichier = true},
        {.numero = 222,
         .table = fichier<F_PARFOR_GHR_PHS>(),
         .valeurs = {{"GH_TypeFiche", heuresSupplementaires}},
         .prepare = prepareHeuresSup,
         .verifie = verifyHeuresSup,
         .complete = completeHeuresSup},
        {.numero = 185,
         .table = fichier<F_PARFOR_GHR_PSEM>(),
         .valeurs = {{"GS_TypeFiche", semaine}},
         .prepare = prepareSemaine,
         .verifie = totalSemaine,
         .complete = completeSemaine},
        {.numero = 187,
         .table = fichier<F_PARFOR_GHR_TCOEF>(),
         .valeurs = {{"GP_TypeFiche", ponderation}}},
        {.numero = 219, .table = fichier<F_ACUMULERGHR>()},
        // The other sheets of working time. These two kinds are ours.
        {.numero = 906,
         .table = fichier<F_PARFOR_GHR_TST>(),
         .valeurs = {{"TT_TypeFiche", typeDEvenement}}},
        {.numero = 907,
         .table = fichier<F_PARFOR_GHR_CCTRL>(),
         .valeurs = {{"GC_TypeFiche", controle}}},
    };
}

std::vector<NatureFiche> competences()
{
    // What an employee, a type of job, a post or a course has (0) or needs (1, and 2 for profiles).
    const auto description = [](int numero, int fiche, int entite) {
        constexpr int profils = 2;
        return NatureFiche{.numero = numero,
                           .table = fichier<F_DESCOMP>(),
                           .valeurs = {{"CCC_TypeFiche", fiche}, {"CCC_TypeEntite", entite}},
                           .forme = codeDeCompetence(fiche == profils),
                           .verifie = verifyCompetence};
    };
    return {
        feuille<F_PARFOR_GCC>(227, verifyParametresCarrieres, completeParametresCarrieres),
        description(18, 0, 2),
        description(214, 1, 0),
        description(215, 2, 0),
        description(217, 1, 1),
        description(218, 2, 1),
        description(231, 0, 3),
        {.numero = 211,
         .table = fichier<F_TABGCC>(),
         .valeurs = {{"TCC_Type", 0}},
         .forme = codeDeCompetence(0)},
        {.numero = 212,
         .table = fichier<F_TABGCC>(),
         .valeurs = {{"TCC_Type", 1}},
         .forme = codeDeCompetence(1)},
        {.numero = 213,
         .table = fichier<F_POSTE>(),
         .valeurs = {{"PCC_Type", 0}},
         .forme = codeDePoste(0)},
        {.numero = 216,
         .table = fichier<F_POSTE>(),
         .valeurs = {{"PCC_Type", 1}},
         .forme = codeDePoste(1)},
        {.numero = 223,
         .table = fichier<F_ENTREVAL>(),
         .verifie = verifyEntretien,
         .complete = completeEntretien},
        {.numero = 19,
         .table = fichier<F_PREVOYANCESALARIE>(),
         .verifie = verifyContratSalarie,
         .complete = completeContratSalarie},
    };
}

// What hangs on an employee, numbered from 1. These kinds are ours.
std::vector<NatureFiche> annexes()
{
    const auto annexe = [](int numero, const TableDescription* table, int genre) {
        return NatureFiche{.numero = numero,
                           .table = table,
                           .verifie = std::bind_front(verifyAnnexe, genre),
                           .complete = std::bind_front(completeAnnexe, genre)};
    };
    return {annexe(901, fichier<F_ENF>(), Annexe::Enfants),
            annexe(902, fichier<F_MUL>(), Annexe::Employeurs),
            annexe(903, fichier<F_PER>(), Annexe::Permis),
            annexe(904, fichier<F_DIP>(), Annexe::Diplomes),
            annexe(905, fichier<F_LANGUE_SALARIE>(), Annexe::Langues)};
}

std::vector<NatureFiche> formation()
{
    constexpr int periode = 2;
    const auto ofParticipant = [](int numero, const TableDescription* table) {
        return NatureFiche{.numero = numero,
                           .table = table,
                           .cles = 2,
                           .rattache = attachParticipant,
                           .parent = fichier<F_PARTICIPANT>()};
    };
    NatureFiche couts = ofParticipant(251, fichier<F_PARTICNATURESCOUTS>());
    couts.forme = codeGRH(TypeTableGRH::NatureCout);
    NatureFiche annees = ofParticipant(249, fichier<F_PARTICCONVENTIONS>());
    annees.verifie = verifyAnneeDeParticipant;
    annees.complete = completeAnneeDeParticipant;
    NatureFiche dates = ofParticipant(250, fichier<F_PARTICDATESSESSIONS>());
    dates.verifie = verifyDateDeParticipant;
    dates.complete = completeDateDeParticipant;
    couts.verifie = verifyCoutDeParticipant;
    couts.complete = completeCoutDeParticipant;
    return {
        feuille<F_PARFOR_PG>(226, verifyParametresFormation),
        {.numero = 140, .table = fichier<F_STAGE>(), .forme = codeDeStage()},
        {.numero = 220, .table = fichier<F_ORGFOR>()},
        {.numero = 221,
         .table = fichier<F_SOUHAIT>(),
         .complete = completeSouhait,
         .toujoursNouvelle = true},
        {.numero = 224,
         .table = fichier<F_PARFOR_PER>(),
         .valeurs = {{"FT_TypeFiche", periode}},
         .verifie = verifyPeriode},
        {.numero = 225,
         .table = fichier<F_PARCAL>(),
         .forme = sousMasque(NumeroMasque::Categorie),
         .verifie = verifyTauxDePeriode},
        {.numero = 229,
         .table = fichier<F_FORMATION>(),
         .index = 2,
         .forme = codeDeSession(),
         .verifie = verifySession,
         .complete = completeSession},
        {.numero = 232,
         .table = fichier<F_PARTICIPANT>(),
         .index = 2,
         .verifie = verifyParticipant,
         .complete = completeParticipant},
        {.numero = 233,
         .table = fichier<F_EFFECTIFPARCATEGORIE>(),
         .forme = sousMasque(NumeroMasque::Categorie),
         .parent = fichier<F_FORMATION>(),
         .verifie = verifyEffectifDeSession},
        {.numero = 245,
         .table = fichier<F_STAGEEFFECTIFCATEGORIE>(),
         .index = 2,
         .forme = sousMasque(NumeroMasque::Categorie),
         .verifie = verifyEffectifDeStage},
        {.numero = 246,
         .table = fichier<F_STAGENATURESCOUTS>(),
         .forme = codeGRH(TypeTableGRH::NatureCout),
         .cles = 2,
         .verifie = verifyCoutDeStage},
        {.numero = 247,
         .table = fichier<F_FORMDATESSESSIONS>(),
         .cles = 2,
         .parent = fichier<F_FORMATION>(),
         .verifie = verifyDateDeSession,
         .complete = completeDateDeSession},
        {.numero = 248,
         .table = fichier<F_FORMNATURESCOUTS>(),
         .forme = codeGRH(TypeTableGRH::NatureCout),
         .cles = 2,
         .parent = fichier<F_FORMATION>(),
         .verifie = verifyCoutDeSession},
        {.numero = 234,
         .table = fichier<F_ABSENCE_PARTIC>(),
         .forme = codeDeNature(),
         .rattache = attachAbsence,
         .parent = fichier<F_PARTICIPANT>(),
         .verifie = verifyAbsence},
        annees,
        dates,
        couts,
    };
}

} // namespace

const std::vector<NatureFiche>& naturesFiches()
{
    static const std::vector<NatureFiche> all = [] {
        std::vector<NatureFiche> natures;
        for (std::vector<NatureFiche>& family :
             std::array{tablesDeCodes(), tablesGRH(), organisation(), parametresDePaie(),
                        comptabilite(), ventilations(), temps(), competences(), annexes(),
                        documentsDesSalaries(), formation()})
            std::ranges::move(family, std::back_inserter(natures));
        return natures;
    }();
    return all;
}

const NatureFiche* natureFiche(int numero)
{
    const auto nature = std::ranges::find(naturesFiches(), numero, &NatureFiche::numero);
    return nature == naturesFiches().end() ? nullptr : &*nature;
}

int INTEG_NatureDeCheck(int controle)
{
    static const std::map<int, int> exceptions = {{1341, 251},
                                                  {1342, 252},
                                                  {1343, 253},
                                                  {1344, 254},
                                                  {1345, 255},
                                                  {1401, 175},
                                                  {1402, 163},
                                                  {1403, 19},
                                                  {1404, 144},
                                                  {1405, 256},
                                                  {1406, 257},
                                                  {1407, 258},
                                                  {1408, 259},
                                                  {1270, 219},
                                                  // After the employee
                                                  {1215, 189},
                                                  {1302, 221},
                                                  {1321, 232},
                                                  {1327, 18},
                                                  {1338, 223},
                                                  {1505, 901},
                                                  {1506, 902},
                                                  {1507, 903},
                                                  {1508, 904},
                                                  {1509, 905},
                                                  {1512, 906},
                                                  {1513, 907}};
    const auto exception = exceptions.find(controle);
    constexpr int decalage = 900;
    return exception == exceptions.end() ? controle - decalage : exception->second;
}

} // namespace ravo
