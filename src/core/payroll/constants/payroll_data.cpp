#include "core/payroll/constants/payroll_data.h"

#include "core/database/sql/whole_files.h"
#include "core/datamodel/company/closing_modes.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/kept_values.h"
#include "core/platform/switches.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>
#include <unordered_map>

namespace ravo {

namespace {

using SharedData = std::shared_ptr<DonneesDePaie>;

constexpr int ItemsInCalculationOrder = 6; // index of F_RUB

// The value kept under `key`, which `load` gives the first time.
template <typename Map, typename Load>
auto& remembered(Map& map, const typename Map::key_type& key, const Load& load)
{
    const auto known = map.find(key);
    return known != map.end() ? known->second : map.emplace(key, load()).first->second;
}

template <typename R>
std::optional<R> exactRecord(const File<R>& file)
{
    return found(SCHERCHER(file, 1)) ? std::optional<R>(*file) : std::nullopt;
}

// The records from the key in the buffer on, for as long as `field` keeps its value.
template <typename R, typename Field>
std::vector<R> recordsSharing(const File<R>& file, Field R::*field)
{
    std::vector<R> group;
    for (const R& record : recordsOf(file, 1, field))
        group.push_back(record);
    return group;
}

template <typename R>
const R* pointerTo(const std::optional<R>& record)
{
    return record ? &*record : nullptr;
}

// A code and the number of a row, as two numbers: a payslip asks for hundreds.
struct Row {
    auto operator<=>(const Row&) const = default;
    std::uint64_t start = 0, rest = 0;
};

struct RowHash {
    std::size_t operator()(const Row& row) const
    {
        constexpr std::uint64_t spread = 0x9e3779b97f4a7c15;
        const std::uint64_t mixed = (row.start * spread + row.rest) * spread;
        return mixed ^ mixed >> 32;
    }
};

Row rowOf(const CodeConstante& code, int ligne = 0)
{
    Row row;
    std::memcpy(&row.start, code.bytes().data(), sizeof row.start);
    std::memcpy(&row.rest, code.bytes().data() + sizeof row.start,
                CodeConstante::capacity - sizeof row.start);
    // Codes are padded with blanks or with zeros, and have no other byte below a blank.
    for (std::uint64_t* part : {&row.start, &row.rest})
        *part |= ~(*part | *part >> 1 | *part >> 2) & 0x2020202020202020;
    row.rest ^= std::uint64_t(ligne) << 32;
    return row;
}

// Of the plan a payslip reads most, in no order.
template <DictionaryRecord R>
File<R> planFile(DonneesDePaie& donnees, bool isFirstRead = true)
{
    const File<R> file = donnees.file<R>();
    if (isFirstRead)
        readWhole(file);
    return file;
}

} // namespace

CodeConstante codeDeSuite(const CodeConstante& code)
{
    CodeConstante suite;
    suite.assignBytes("^^" + std::string(code.trimmedBytes()));
    return suite;
}

struct DonneesDePaie::Lues {
    // A payslip asks for the same few hundred constants a thousand times: the last one of each hash
    // is at hand. No row is all zeros.
    struct Demandee {
        Row row;
        const F_CST* constante = nullptr;
    };
    std::array<Demandee, 1024> demandees;

    std::unordered_map<Row, std::optional<F_CST>, RowHash> constantes;
    std::optional<std::map<int, F_CST>> cumuls;
    std::map<Row, std::vector<F_CST_RUBRIQUE>> rubriquesSommees;
    std::map<Row, std::vector<F_CST_CUMUL>> cumulsSommes;
    std::optional<std::unordered_map<int, F_RUB>> rubriques;
    std::vector<const F_RUB*> rubriquesActives;
    std::map<int, std::unique_ptr<Modele>> modeles;
    std::map<std::string, std::optional<F_ETA>> etablissements;
    std::map<std::pair<int, QString>, std::optional<F_TAB>> tables;
    std::optional<int> effectif;
    std::optional<bool> poseDesQuestions;
    std::optional<std::vector<F_GHR>> natures;
    std::map<std::string, std::vector<F_ACUMULERGHR>> accumulations;
    TCacheCalculsStockes cache;
};

DonneesDePaie::DonneesDePaie() : DonneesDePaie(std::make_unique<Lues>()) {}
DonneesDePaie::DonneesDePaie(std::unique_ptr<Lues> lues)
    : cache(lues->cache), lues_(std::move(lues))
{
}
DonneesDePaie::~DonneesDePaie() = default;

const F_CST* DonneesDePaie::BSEL_D_LitConstante(const CodeConstante& code, int ligne)
{
    const Row row = rowOf(code, ligne);
    Lues::Demandee& demandee = lues_->demandees[RowHash()(row) % lues_->demandees.size()];
    if (demandee.row == row)
        return demandee.constante;
    const F_CST* constante = pointerTo(remembered(lues_->constantes, row, [&] {
        const auto constantes = planFile<F_CST>(*this, lues_->constantes.empty());
        BSEL_D_PoseCleConstante(*constantes, code, ligne);
        return exactRecord(constantes);
    }));
    demandee = {row, constante};
    return constante;
}

const std::map<int, F_CST>& DonneesDePaie::constantesDesCumuls()
{
    if (lues_->cumuls)
        return *lues_->cumuls;
    lues_->cumuls.emplace();
    const auto constantes = planFile<F_CST>(*this);
    BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumul, 0);
    for (const F_CST& constante : recordsOf(constantes, 2, &F_CST::CT_TypeCst))
        lues_->cumuls->emplace(constante.CT_Operande1, constante);
    return *lues_->cumuls;
}

const F_CST* DonneesDePaie::constanteDuCumul(int numero)
{
    const auto& cumuls = constantesDesCumuls();
    const auto cumul = cumuls.find(numero);
    return cumul == cumuls.end() ? nullptr : &cumul->second;
}

const std::vector<F_CST_RUBRIQUE>& DonneesDePaie::rubriquesSommees(const CodeConstante& code)
{
    return remembered(lues_->rubriquesSommees, rowOf(code), [&] {
        const auto lignes = planFile<F_CST_RUBRIQUE>(*this, lues_->rubriquesSommees.empty());
        BSEL_D_PoseCleRubriqueConstante(*lignes, code, 0);
        return recordsSharing(lignes, &F_CST_RUBRIQUE::CRB_CodeConstante);
    });
}

const std::vector<F_CST_CUMUL>& DonneesDePaie::cumulsSommes(const CodeConstante& code)
{
    return remembered(lues_->cumulsSommes, rowOf(code), [&] {
        const auto lignes = planFile<F_CST_CUMUL>(*this, lues_->cumulsSommes.empty());
        PoseCleDeuxCodes(*lignes, code, {});
        return recordsSharing(lignes, &F_CST_CUMUL::CC_CodeConstante);
    });
}

bool DonneesDePaie::putQuestions()
{
    if (!lues_->poseDesQuestions) {
        const auto constantes = planFile<F_CST>(*this);
        BSEL_D_PoseCleTypeNumero(*constantes, ConstanteQuestion, int(TypeQuestion::Confirmation));
        lues_->poseDesQuestions =
            hasRecord(SCHERCHER(constantes, 2)) && constantes->CT_TypeCst == ConstanteQuestion;
    }
    return *lues_->poseDesQuestions;
}

void DonneesDePaie::loadItems()
{
    if (lues_->rubriques)
        return;
    lues_->rubriques.emplace();
    for (const F_RUB& rubrique : records(planFile<F_RUB>(*this), ItemsInCalculationOrder)) {
        const F_RUB& kept = lues_->rubriques->emplace(rubrique.RU_Rubrique, rubrique).first->second;
        if (kept.RU_activite)
            lues_->rubriquesActives.push_back(&kept);
    }
}

const std::vector<const F_RUB*>& DonneesDePaie::rubriquesActives()
{
    loadItems();
    return lues_->rubriquesActives;
}

const F_RUB* DonneesDePaie::rubrique(int code)
{
    loadItems();
    const auto rubrique = lues_->rubriques->find(code);
    return rubrique == lues_->rubriques->end() ? nullptr : &rubrique->second;
}

const DonneesDePaie::Modele* DonneesDePaie::modele(int code)
{
    const auto load = [&]() -> std::unique_ptr<Modele> {
        const auto modeles = file<F_BMOD>();
        PrepareCleBulletinModele(*modeles, code);
        if (!found(SCHERCHER(modeles, 1)))
            return nullptr;
        std::unique_ptr<Modele> modele(new Modele{*modeles, Class_BulletinModele()});
        modele->lignes.LireFichier(BMOD_DonneCompteurNumero(modele->fiche));
        for (const F_BNSMOD* ligne : modele->lignes.lignes<F_BNSMOD>())
            modele->actives += ligne->RM_Rubrique_.ModeActive != 0;
        for (const F_COTMOD* ligne : modele->lignes.lignes<F_COTMOD>())
            modele->actives += ligne->CM_Rubrique_.ModeActive != 0;
        return modele;
    };
    return remembered(lues_->modeles, code, load).get();
}

const F_ETA* DonneesDePaie::etablissement(const ShortString<5>& code)
{
    return pointerTo(remembered(lues_->etablissements, std::string(code.bytes()), [&] {
        const auto etablissements = file<F_ETA>();
        PrepareCleEtablissement(*etablissements, code);
        return exactRecord(etablissements);
    }));
}

const F_TAB* DonneesDePaie::entreeDeTable(int table, const QString& code)
{
    return pointerTo(remembered(lues_->tables, {table, code}, [&] {
        const auto tables = file<F_TAB>();
        TABLE_PrepareCle(*tables, table, code);
        return exactRecord(tables);
    }));
}

int DonneesDePaie::effectif()
{
    if (!lues_->effectif) {
        const FileCounts counts = SFINFO(file<F_SAL>(), true);
        lues_->effectif = counts.failed ? 1 : counts.used;
    }
    return *lues_->effectif;
}

int DonneesDePaie::moisClotureConges(const F_RENSSAL& fiche)
{
    if (fiche.FP_Conges_.MoisCloture != moisClotureNonDefini)
        return fiche.FP_Conges_.MoisCloture;
    const F_ETA* site = etablissement(fiche.FP_Etab_.Code);
    const int own = site ? moisClotureDuSite(*site) : 0;
    return own != 0 ? own : int(parametresPaie().PP_MoisClotureConges);
}

const std::vector<F_GHR>& DonneesDePaie::natures()
{
    if (!lues_->natures) {
        lues_->natures.emplace();
        for (const F_GHR& nature : records(planFile<F_GHR>(*this), 1))
            lues_->natures->push_back(nature);
    }
    return *lues_->natures;
}

const F_GHR* DonneesDePaie::nature(const ShortString<4>& code)
{
    const auto& all = natures();
    const auto nature = std::ranges::find(all, code, &F_GHR::NE_Code);
    return nature == all.end() ? nullptr : &*nature;
}

const std::vector<F_ACUMULERGHR>& DonneesDePaie::accumulations(const ShortString<4>& nature)
{
    return remembered(lues_->accumulations, std::string(nature.bytes()), [&] {
        const auto lignes = planFile<F_ACUMULERGHR>(*this, lues_->accumulations.empty());
        PrepareCleNatureACumuler(*lignes, nature, 0, 0, 0);
        return recordsSharing(lignes, &F_ACUMULERGHR::ACG_Nature);
    });
}

DonneesPartagees donneesDePaie(const FileOwner& owner)
{
    const auto* kept = OFIC_DonneObjet<SharedData>(owner, ObjectNumber::StoredCalculations);
    return kept ? *kept : std::make_shared<DonneesDePaie>();
}

BSEL_D_ChargeConstantesLocales::BSEL_D_ChargeConstantesLocales(FileOwner& owner)
{
    if (ParametrePresent(u"/NLOCALCST", Qt::CaseInsensitive) ||
        OFIC_DonneBaseF(owner, ObjectNumber::StoredCalculations))
        return;
    holder_ = &owner.files();
    holder_->AjouteObjet(std::make_unique<SharedData>(std::make_shared<DonneesDePaie>()),
                         ObjectNumber::StoredCalculations);
}

BSEL_D_ChargeConstantesLocales::~BSEL_D_ChargeConstantesLocales()
{
    if (holder_)
        holder_->RetireItem(ObjectNumber::StoredCalculations);
}

Operand defautDuCumul(DonneesDePaie& donnees, const F_CST& constante, int modele)
{
    const auto defauts = donnees.file<F_CSTBMOD>();
    PoseCleCodeEtNumero(*defauts, constante.CT_Code, modele);
    return modele != 0 && found(SCHERCHER(defauts, 1)) ? defauts->CBM_Defaut
                                                       : constante.CT_Constante1;
}

} // namespace ravo
