// The payroll items of a plan, and the models made of them.
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/plan/plan_writer.h"

namespace ravo {

namespace {

// In the order of TypeRubrique.
const QStringList TypeNames{"brut", "cotisation", "net"};
const QStringList Periodicites{"trimestre", "semestre", "annee"};

bool hasClause(const PlanEntry& entry, const QString& keyword)
{
    return std::ranges::find(entry.clauses, keyword, &PlanClause::keyword) != entry.clauses.end();
}

void setCumul(const PlanClause& clause, F_RUB& rubrique, int cumul, int sign)
{
    if (!setSensDuCumul(rubrique, cumul, sign))
        clause.refuse(QString("une rubrique ne peut alimenter le cumul %1").arg(cumul));
}

F_RUB itemOfItsType(const PlanEntry& entry)
{
    if (entry.clauses.empty() || !TypeNames.contains(entry.clauses.front().keyword))
        entry.refuse("la première clause doit être brut, cotisation ou net");
    F_RUB rubrique;
    rubrique.RU_Rubrique = entry.number(LargestCode);
    rubrique.RU_Intitule = entry.titleWithin(rubrique.RU_Intitule.capacity);
    rubrique.RU_type = Byte(RubriqueBrut + TypeNames.indexOf(entry.clauses.front().keyword));
    rubrique.RU_Formule =
        rubrique.RU_type == RubriqueCotisation ? FormuleBaseParTaux : FormuleMontant;
    rubrique.RU_activite = 1;
    rubrique.RU_imprimable = ImprimeeSiNonNulle;
    rubrique.RU_das_cas = 1;
    rubrique.RU_NoDOrdre = CalculeNumeroOrdreRubrique(rubrique);
    setDefautsDuType(rubrique);

    if (rubrique.RU_gain && hasClause(entry, "retenue")) {
        rubrique.RU_gain = 0;
        std::swap(rubrique.RU_AAjouter, rubrique.RU_ASoustraire);
    }
    return rubrique;
}

int fundNamed(PlanWriter& writer, const PlanClause& clause)
{
    const auto caisses = writer.file<F_KES>();
    PoseCleNumero(*caisses, clause.integer(0, 1, LargestCode));
    if (!found(SCHERCHER(caisses, 1)))
        clause.refuse("caisse inconnue : " + clause.word(0));
    return caisses->KE_Code;
}

// In the order of RU_das_avnat.
constexpr std::array BenefitsInKind{"nourriture", "logement", "voiture", "outils",
                                    "autre-avantage"};
// In the order of RU_TypeAutresSommesExonerees.
constexpr std::array ExemptSums{"titres-restaurant", "transport", "transport-personnel",
                                "epargne-temps", "autre"};
// In the order of RU_TypeDEpargneSalariale.
constexpr std::array SharedProfits{"participation", "interessement", "abondement", "dividende",
                                   "prime-partage"};

// "A7": the letter of a pair of sets and the bit, as in the texts of the item screen. "-A7"
// subtracts.
void readDeclared(const PlanClause& clause, F_RUB& rubrique)
{
    const QString sets = "ABDGVWP";
    for (QString word : clause.words) {
        if (word == "csg") {
            rubrique.RU_BaseCSG = 1;
            continue;
        }
        const auto isKind = [&](const auto& names, auto& field) {
            const auto kind = std::ranges::find(names, word);
            if (kind != names.end())
                field = Byte(kind - names.begin());
            return kind != names.end();
        };
        if (isKind(BenefitsInKind, rubrique.RU_das_avnat) ||
            isKind(ExemptSums, rubrique.RU_TypeAutresSommesExonerees) ||
            isKind(SharedProfits, rubrique.RU_TypeDEpargneSalariale))
            continue;
        const int sign = word.startsWith('-') ? -1 : 1;
        if (sign < 0)
            word.remove(0, 1);
        bool isNumber = false;
        const int bit = word.mid(1).toInt(&isNumber);
        if (!isNumber || !sets.contains(word[0]) || bit < 0 || bit >= 32)
            clause.refuse("montant déclaré inconnu : " + word);
        setSensDeclare(rubrique, Declaration(word[0].toLatin1()), bit, sign);
    }
}

void readItemClause(PlanWriter& writer, const PlanClause& clause, F_RUB& rubrique)
{
    if (const std::optional<Element> element = elementNamed(clause.keyword)) {
        clause.expectWords(1, 1);
        operandeDeRubrique(rubrique, *element) = writer.value(clause, 0);
    } else if (clause.keyword == "formule") {
        rubrique.RU_Formule = Byte(clause.integer(0, 1, FormuleTotal));
    } else if (clause.keyword == "cumuls" || clause.keyword == "sauf") {
        for (const auto& [cumul, sign] : signedNumbers(clause))
            setCumul(clause, rubrique, cumul, clause.keyword == "sauf" ? 0 : sign);
    } else if (clause.keyword == "sans-plafond") {
        rubrique.RU_plafond = rubrique.RU_plancher = rubrique.RU_BaseCotisation = {};
    } else if (clause.keyword == "non-imprimee") {
        rubrique.RU_imprimable = NonImprimee;
    } else if (clause.keyword == "hors-garantie") {
        rubrique.RU_ExclueGarantieNetAPayer = 1;
    } else if (clause.keyword == "caisse") {
        rubrique.RU_Caisse = fundNamed(writer, clause);
    } else if (clause.keyword == "rappel") {
        rubrique.RU_AATPeriodicite = Byte(clause.choice(0, Periodicites) + 1);
    } else if (clause.keyword == "ducs") {
        rubrique.RU_CodeDUCS = clause.word(0);
    } else if (clause.keyword == "risque") {
        rubrique.RU_DASRisque = Byte(clause.integer(0, 1, 9));
    } else if (clause.keyword == "ordre") {
        F_RUB place = rubrique;
        place.RU_Rubrique = clause.integer(0, 1, LargestCode);
        rubrique.RU_NoDOrdre = CalculeNumeroOrdreRubrique(place);
    } else if (clause.keyword == "memo") {
        rubrique.RU_CodeMemo = clause.word(0);
    } else if (clause.keyword == "taxe") {
        constexpr int taxBase = 0;
        rubrique.RU_DasTaux = Byte(clause.integer(0, 1, 3));
        setSensDeclare(rubrique, Declaration::Das, taxBase, 1);
    } else if (clause.keyword == "declare") {
        readDeclared(clause, rubrique);
    } else if (!QStringList{"retenue", "permanent", "prix-exact"}.contains(clause.keyword)) {
        clause.refuseKeyword();
    }
}

// With no word, "permanent" stands for every element.
bool isPermanent(const PlanEntry& entry, Element element)
{
    const auto clause = std::ranges::find(entry.clauses, "permanent", &PlanClause::keyword);
    if (clause == entry.clauses.end())
        return false;
    bool named = clause->words.isEmpty();
    for (int index = 0; index < clause->words.size(); ++index)
        named |= elementAt(*clause, index) == element;
    return named;
}

// They get the flags of an item that is created on the screen.
void flagElements(F_RUB& rubrique, const PlanEntry& entry)
{
    F_RUB blank = rubrique;
    initialiseElements(blank);
    for (const Element element : elementsDUneRubrique) {
        Operand& operande = operandeDeRubrique(rubrique, element);
        operande.flags = operandeDeRubrique(blank, element).flags;
        setIndicateurElement(operande, IndicateurElement::Conserve,
                             isPermanent(entry, element) &&
                                 operande.flags & IndicateurElement::Totalise);
    }
    setIndicateurElement(operandeDeRubrique(rubrique, Element::Base), IndicateurElement::Exact,
                         hasClause(entry, "prix-exact"));
    setIndicateurElement(operandeDeRubrique(rubrique, Element::Plafond), IndicateurElement::Limite,
                         rubrique.RU_type != RubriqueCotisation && hasClause(entry, "plafond"));
}

void addToModel(PlanWriter& writer, const PlanClause& clause, Class_BulletinModele& modele,
                int code)
{
    const auto rubriques = writer.file<F_RUB>();
    PrepareCleRubrique(*rubriques, code);
    if (!found(SCHERCHER(rubriques, 2)))
        clause.refuse(QString("rubrique inconnue : %1").arg(code));

    if (rubriques->RU_type == RubriqueCotisation) {
        if (auto* ligne = BMOD_X_Free_rub_Mod<F_COTMOD>(modele, code))
            ligne->CM_Rubrique_.ModeActive = 1;
    } else if (auto* ligne = BMOD_X_Free_rub_Mod<F_BNSMOD>(modele, code)) {
        ligne->RM_Rubrique_.ModeActive = 1;
    }
    if (!modele.contains(code))
        clause.refuse("le modèle est plein");
}

// What the payslips of the model take, in place of the item's own.
void giveOperand(PlanWriter& writer, const PlanClause& clause, Class_BulletinModele& modele,
                 Element element)
{
    const auto rubriques = writer.file<F_RUB>();
    PrepareCleRubrique(*rubriques, clause.integer(0, 1, LargestCode));
    Operand* operande =
        found(SCHERCHER(rubriques, 2)) ? operandeDeModele(modele, *rubriques, element) : nullptr;
    if (!operande)
        clause.refuse("le modèle n'a pas cette rubrique : " + clause.word(0));
    *operande = writer.value(clause, 1);
    operande->flags |= Operand::Entered;
}

std::set<int> itemsOfModel(PlanWriter& writer, const PlanClause& clause)
{
    const auto modeles = writer.file<F_BMOD>();
    PrepareCleBulletinModele(*modeles, clause.integer(0, 1, LargestCode));
    Class_BulletinModele lignes;
    if (!found(SCHERCHER(modeles, 1)) || !lignes.LireFichier(BMOD_DonneCompteurNumero(*modeles)))
        clause.refuse("modèle inconnu : " + clause.word(0));
    return rubriquesDuModele(lignes);
}

} // namespace

void writeItem(PlanWriter& writer, const PlanEntry& entry)
{
    F_RUB rubrique = itemOfItsType(entry);
    for (const PlanClause& clause : entry.clauses | std::views::drop(1))
        readItemClause(writer, clause, rubrique);
    flagElements(rubrique, entry);
    writer.create(entry, rubrique);
}

void writeModel(PlanWriter& writer, const PlanEntry& entry)
{
    F_BMOD modele;
    modele.BM_Code = entry.number(LargestCode);
    modele.BM_Intitule = entry.titleWithin(modele.BM_Intitule.capacity);
    Class_BulletinModele lignes;
    for (const PlanClause& clause : entry.clauses) {
        if (const std::optional<Element> element = elementNamed(clause.keyword)) {
            clause.expectWords(2, 2);
            giveOperand(writer, clause, lignes, *element);
        } else if (clause.keyword == "horaire") {
            modele.BM_HoraireStandard = writer.value(clause, 0);
        } else if (clause.keyword == "comme") {
            std::set<int> codes = itemsOfModel(writer, clause);
            for (int index = 2; index < clause.words.size(); ++index)
                codes.erase(clause.integer(index, 1, LargestCode));
            for (const int code : codes)
                addToModel(writer, clause, lignes, code);
        } else if (clause.keyword == "rubriques") {
            for (int index = 0; index < clause.words.size(); ++index)
                addToModel(writer, clause, lignes, clause.integer(index, 1, LargestCode));
        } else if (clause.keyword == "defaut") {
            clause.expectWords(2, 2);
            F_CSTBMOD defaut;
            PoseCleCodeEtNumero(defaut, writer.value(clause, 0).code(), modele.BM_Code);
            defaut.CBM_Defaut = writer.value(clause, 1);
            defaut.CBM_Defaut.flags |= Operand::Entered;
            writer.create(entry, defaut);
        } else {
            clause.refuseKeyword();
        }
    }
    if (!lignes.EcrireFichier(BMOD_DonneCompteurNumero(writer.create(entry, modele))))
        entry.refuse("les lignes du modèle ne peuvent être écrites");

    for (const char* groupe : GroupesDUnNouveauModele) {
        F_GROUPEBMOD lien;
        PrepareCleGroupeBulletinModele(lien, modele.BM_Code, groupe);
        writer.create(entry, lien);
    }
}

} // namespace ravo
