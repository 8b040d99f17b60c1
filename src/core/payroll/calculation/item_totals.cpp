#include "core/payroll/calculation/item_totals.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/funds.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

using Regle = TotalRubrique::Regle;

constexpr int bitBasePlafonnee = 6;
constexpr int bitBaseBrute = 7;

// The set that adds, then the one that subtracts.
std::pair<ValueRef, ValueRef> setsOf(F_RUB& r, Declaration declaration)
{
    switch (declaration) {
    case Declaration::Das:
        return {r.RU_DASEnPlus, r.RU_DASEnMoins};
    case Declaration::Das2:
        return {r.RU_DasEnPlus2, r.RU_DasEnMoins2};
    case Declaration::Dadsu:
        return {r.RU_AjouterDADSU, r.RU_SoustraireDADSU};
    case Declaration::DadsuTemps:
        return {r.RU_AjouterDADSUGHR, r.RU_SoustraireDADSUGHR};
    case Declaration::Divers:
        return {r.RU_Divers_EnPlus, r.RU_Divers_EnMoins};
    case Declaration::Divers2:
        return {r.RU_Divers_EnPlus2, r.RU_Divers_EnMoins2};
    case Declaration::Prevoyance:
        return {r.RU_Crc_EnPlus, r.RU_Crc_EnMoins};
    }
    return {};
}

bool allowsSocialSecurityBase(const F_RUB& rubrique)
{
    return !rubrique.RU_DASRisque && !rubrique.RU_BaseCSG &&
           sensDeclare(rubrique, Declaration::Das2, 0) == 0;
}

bool hasBase(const F_RUB& rubrique)
{
    return sensDeclare(rubrique, Declaration::Das, bitBasePlafonnee) != 0 ||
           sensDeclare(rubrique, Declaration::Das, bitBaseBrute) != 0;
}

// The provident funds are each told their own.
bool areDeclaredTogether(const TotalRubrique& total, const F_RUB& a, const F_RUB& b)
{
    return total.declaration != Declaration::Prevoyance || a.RU_Caisse == b.RU_Caisse;
}

Regle ruleNamed(const QString& name)
{
    static const std::map<QString, Regle> rules{
        {"taxe", Regle::TaxeSurSalaires},    {"brute", Regle::BaseBrute},
        {"plafonnee", Regle::BasePlafonnee}, {"csg", Regle::BaseCsg},
        {"risque", Regle::BaseRisque},       {"crds", Regle::BaseCrds}};
    return rules.contains(name) ? rules.at(name) : Regle::Simple;
}

} // namespace

int sensDeclare(const F_RUB& rubrique, Declaration declaration, int bit)
{
    const auto [plus, moins] = setsOf(const_cast<F_RUB&>(rubrique), declaration);
    return int(plus.testBit(bit)) - int(moins.testBit(bit));
}

int sensNonDeduit(const F_DAS0& parametres, int cumul)
{
    const int indice = BSEL_D_IndiceCumul(cumul);
    const auto sens = [indice](const auto& plus, const auto& moins) {
        return plus.test(indice) ? 1 : moins.test(indice) ? -1 : 0;
    };
    switch (BSEL_D_ClasseCumul(cumul)) {
    case 0:
        return sens(parametres.D0_ConstanteAAjouter, parametres.D0_ConstanteASoustraire);
    case 1:
        return sens(parametres.D0_ConstanteACumulerBis_.Plus,
                    parametres.D0_ConstanteACumulerBis_.Moins);
    case 2:
        return sens(parametres.D0_ConstanteACumulerUti_.Plus,
                    parametres.D0_ConstanteACumulerUti_.Moins);
    default:
        return 0;
    }
}

void setSensDeclare(F_RUB& rubrique, Declaration declaration, int bit, int sens)
{
    const auto [plus, moins] = setsOf(rubrique, declaration);
    plus.setBit(bit, sens > 0);
    moins.setBit(bit, sens < 0);
}

// The CSG takes what the employer pays for provident and health cover, by a cumul that the plan
// names.
std::optional<F_CST> cumulDeLaPrevoyance(const F_RUB& rubrique)
{
    const auto caisse = readCaisse(rubrique.RU_Caisse);
    const auto constante = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constante, "PREV_PAT", 0);
    const bool isCover = caisse && (caisse->KE_NatureOrganisme == NatureCaisse::Prevoyance ||
                                    caisse->KE_NatureOrganisme == NatureCaisse::Mutuelle);
    return isCover && found(SCHERCHER(constante, 1)) && constante->CT_TypeCst == ConstanteCumul &&
                   sensDuCumul(rubrique, constante->CT_Operande1) == 0
               ? std::optional<F_CST>(*constante)
               : std::nullopt;
}

QStringList completeCommeLesAutres(F_RUB& rubrique)
{
    std::vector<F_RUB> autres;
    for (const F_RUB& autre : records(openFile<F_RUB>(), 1)) {
        if (autre.RU_activite && autre.RU_type == rubrique.RU_type &&
            autre.RU_gain == rubrique.RU_gain && autre.RU_Formule != FormuleTotal &&
            autre.RU_imprimable != Commentaire && autre.RU_Rubrique != rubrique.RU_Rubrique)
            autres.push_back(autre);
    }
    const auto most = [&](const auto& test) {
        return std::ranges::count_if(autres, test) * 2 > std::ssize(autres);
    };
    QStringList noms;
    for (const TotalRubrique& total : montantsDeclares(rubrique.RU_type)) {
        const auto haveIt = [&](int sens) {
            return most([&](const F_RUB& autre) { return total.sens(autre) == sens; });
        };
        const int sens = haveIt(1) ? 1 : haveIt(-1) ? -1 : 0;
        if (sens == 0 || !total.disponible(rubrique) || total.sens(rubrique) != 0)
            continue;
        total.setSens(rubrique, sens);
        noms << total.libelle;
    }
    if (rubrique.RU_type != RubriqueCotisation)
        return noms;
    if (const auto cumul = cumulDeLaPrevoyance(rubrique)) {
        setSensDuCumul(rubrique, cumul->CT_Operande1, 1);
        noms << cumul->CT_Intitule.text();
    }
    std::map<QString, int> plafonds;
    for (const F_RUB& autre : autres) {
        if (autre.RU_type == RubriqueCotisation && autre.RU_plafond.isCode())
            ++plafonds[autre.RU_plafond.code().text()];
    }
    // Of two that serve as often, the one that is made for contributions comes last.
    auto usuel = plafonds.begin();
    for (auto each = plafonds.begin(); each != plafonds.end(); ++each)
        usuel = each->second >= usuel->second ? each : usuel;
    // Only the ceiling that every contribution starts with.
    if (usuel != plafonds.end() && rubrique.RU_plafond.isCode() &&
        rubrique.RU_plafond.code().text() == "PLAFOND" && usuel->first != "PLAFOND") {
        rubrique.RU_plafond.setCode(usuel->first);
        noms << programText(u"RUBPLA").arg(usuel->first);
    }
    return noms;
}

QStringList retireLesBases(F_RUB& copie, const F_RUB& source)
{
    QStringList noms;
    if (copie.RU_Elements_.BaseDeCalcul != source.RU_Elements_.BaseDeCalcul)
        return noms;
    for (const TotalRubrique& total : montantsDeclares(copie.RU_type)) {
        const int sens = total.sens(copie);
        if (!total.base || sens == 0 || sens != total.sens(source) ||
            !areDeclaredTogether(total, copie, source))
            continue;
        noms << total.libelle;
        total.setSens(copie, 0);
    }
    return noms;
}

QStringList basesDeLaSeule(const F_RUB& rubrique)
{
    std::vector<F_RUB> autres;
    for (const F_RUB& autre : records(openFile<F_RUB>(), 1)) {
        if (autre.RU_activite && autre.RU_type == rubrique.RU_type &&
            autre.RU_Rubrique != rubrique.RU_Rubrique)
            autres.push_back(autre);
    }
    QStringList noms;
    for (const TotalRubrique& total : montantsDeclares(rubrique.RU_type)) {
        const auto declares = [&](const F_RUB& autre) {
            return total.sens(autre) != 0 && areDeclaredTogether(total, autre, rubrique);
        };
        if (total.base && total.sens(rubrique) != 0 && std::ranges::none_of(autres, declares))
            noms << total.libelle;
    }
    return noms;
}

bool declareBasePlafonnee(const F_RUB& rubrique)
{
    return allowsSocialSecurityBase(rubrique) &&
           sensDeclare(rubrique, Declaration::Das, bitBasePlafonnee) != 0;
}

bool TotalRubrique::disponible(const F_RUB& rubrique) const
{
    switch (regle) {
    case Regle::Cumul:
        return rubrique.RU_type == RubriqueCotisation || !isCumulPatronal(numero);
    case Regle::BaseBrute:
    case Regle::BasePlafonnee:
        return allowsSocialSecurityBase(rubrique);
    case Regle::BaseCsg:
        return !rubrique.RU_DASRisque && (rubrique.RU_BaseCSG || !hasBase(rubrique));
    case Regle::BaseRisque:
        return rubrique.RU_DASRisque;
    case Regle::BaseCrds:
        return sensDeclare(rubrique, declaration, numero) != 0 || rubrique.RU_BaseCSG ||
               !hasBase(rubrique);
    default:
        return true;
    }
}

int TotalRubrique::sens(const F_RUB& rubrique) const
{
    if (!disponible(rubrique))
        return 0;
    return regle == Regle::Cumul ? sensDuCumul(rubrique, numero)
                                 : sensDeclare(rubrique, declaration, numero);
}

void TotalRubrique::setSens(F_RUB& rubrique, int nouveau) const
{
    if (!disponible(rubrique))
        return;
    if (regle == Regle::Cumul) {
        setSensDuCumul(rubrique, numero, nouveau);
        return;
    }
    const int ancien = sens(rubrique);
    setSensDeclare(rubrique, declaration, numero, nouveau);
    if (regle == Regle::TaxeSurSalaires && (ancien == 0 || nouveau == 0))
        rubrique.RU_DasTaux = nouveau != 0;
    if (regle == Regle::BaseBrute && nouveau != 0 && nouveau != ancien)
        setSensDeclare(rubrique, declaration, bitBasePlafonnee, nouveau);
    if (regle == Regle::BasePlafonnee && nouveau == 0)
        rubrique.RU_PartSalariale = rubrique.RU_PartPatronal = 0;
    if (regle == Regle::BaseCsg) {
        rubrique.RU_BaseCSG = nouveau != 0;
        setSensDeclare(rubrique, declaration, bitBaseBrute, 0);
    }
}

std::vector<TotalRubrique> cumulsDeLaRubrique(const F_RUB& rubrique)
{
    std::vector<TotalRubrique> totaux;
    const auto constantes = openFile<F_CST>();
    F_RUB trial;
    for (int cumul = 1; cumul < CumulsParClasse; ++cumul) {
        if (!setSensDuCumul(trial, cumul, 0))
            continue;
        BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumul, cumul);
        if (found(SCHERCHER(constantes, 2)))
            totaux.push_back({constantes->CT_Code.text().trimmed(), constantes->CT_Intitule,
                              Regle::Cumul, cumul});
        else if (sensDuCumul(rubrique, cumul) != 0)
            totaux.push_back({{}, programText(u"RUBCUM").arg(cumul), Regle::Cumul, cumul});
    }
    return totaux;
}

std::vector<TotalRubrique> montantsDeclares(int type)
{
    enum Part { Types, Set, Bit, Document, Label, Rule };
    const QChar ofType = type == RubriqueCotisation ? u'C' : u'G';
    std::vector<TotalRubrique> totaux;
    for (const KeyedText& row : programTextsWithPrefix(u"RUD")) {
        const QStringList parts = row.text.split(u';');
        const bool ofBuildingTrade = parts.value(Document) == u"BTP";
        if (parts.value(Types).contains(ofType) &&
            (!ofBuildingTrade || parametresPaie().PP_DossierBTP))
            totaux.push_back({parts.value(Document), parts.value(Label),
                              ruleNamed(parts.value(Rule)), parts.value(Bit).toInt(),
                              Declaration(parts.value(Set).toLatin1().constData()[0]),
                              type == RubriqueCotisation && !parts.value(Rule).isEmpty()});
    }
    return totaux;
}

} // namespace ravo
