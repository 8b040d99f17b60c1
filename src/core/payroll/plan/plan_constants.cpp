// The constants and cumuls of a plan.
#include "core/datamodel/company/closing_modes.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/plan/plan_writer.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

constexpr int LastControlCumul = 30;
constexpr int LastPredefinedValue = 201;
constexpr int LastWeightingTable = 255;

F_CST named(const PlanEntry& entry)
{
    F_CST constante;
    constante.CT_Code = entry.codeWithin(constante.CT_Code.capacity);
    constante.CT_Intitule = entry.titleWithin(constante.CT_Intitule.capacity);
    return constante;
}

void readChain(PlanWriter& writer, const PlanClause& clause, F_CST& c)
{
    clause.expectWords(3, 7);
    c.CT_TypeCst = ConstanteCalcul;
    c.CT_Constante1 = writer.value(clause, 0);
    const std::array operators{&c.CT_Operande1, &c.CT_Operande2, &c.CT_Operande3};
    const std::array values{&c.CT_Constante2, &c.CT_Constante3, &c.CT_Constante4};
    for (int step = 0; 2 * step + 1 < clause.words.size(); ++step) {
        *operators[step] =
            int(Operateur::Plus) + clause.choice(2 * step + 1, {"+", "-", "*", "/", "div", "mod"});
        *values[step] = writer.value(clause, 2 * step + 2);
    }
}

int comparisonAt(const PlanClause& clause, int index)
{
    return int(Comparaison::Inferieur) + clause.choice(index, {"<", "<=", ">", ">=", "=", "<>"});
}

void readTest(PlanWriter& writer, const PlanClause& clause, F_CST& c)
{
    clause.expectWords(7, 7);
    c.CT_TypeCst = ConstanteTest;
    c.CT_Constante1 = writer.value(clause, 0);
    c.CT_Operande1 = comparisonAt(clause, 1);
    c.CT_Constante2 = writer.value(clause, 2);
    clause.choice(3, {"alors"});
    c.CT_Constante3 = writer.value(clause, 4);
    clause.choice(5, {"sinon"});
    c.CT_Constante4 = writer.value(clause, 6);
}

void readPredefined(const PlanClause& clause, F_CST& c)
{
    clause.expectWords(1, 3);
    const auto selector = [&](int index) {
        return clause.words.size() > index ? clause.integer(index, 0, LargestCode) : 0;
    };
    c.CT_TypeCst = ConstantePredefinie;
    c.CT_CodeOperateur = clause.integer(0, 0, LastPredefinedValue);
    c.CT_Operande1 = selector(1);
    c.CT_Operande2 = selector(2);
}

void readDate(PlanWriter& writer, const PlanClause& clause, F_CST& c)
{
    clause.expectWords(2, 5);
    c.CT_TypeCst = ConstanteDate;
    c.CT_Operande1 = clause.integer(0, 0, int(FonctionDate::OccurrencesDuJour));
    if (FonctionDate(clause.integer(0, 0, LargestCode)) == FonctionDate::HeuresPonderees) {
        c.CT_Operande2 = clause.integer(1, 0, LastWeightingTable);
        return;
    }
    const std::array values{&c.CT_Constante1, &c.CT_Constante2, &c.CT_Constante3, &c.CT_Constante4};
    for (int index = 1; index < clause.words.size(); ++index)
        *values[index - 1] = writer.value(clause, index);
}

void readScale(PlanWriter& writer, const PlanClause& clause, F_CST& c)
{
    clause.expectWords(2, 2);
    c.CT_TypeCst = ConstanteBareme;
    c.CT_Constante2 = writer.value(clause, 0);
    c.CT_Operande1 = comparisonAt(clause, 1);
}

bool isRowOfScale(const PlanClause& clause)
{
    return clause.keyword == "seuil" || clause.keyword == "sinon";
}

LigneBareme rowOfScale(PlanWriter& writer, const PlanClause& clause, bool last)
{
    if ((clause.keyword == "sinon") != last)
        clause.refuse("un barème se termine par une seule clause sinon");
    if (last) {
        clause.expectWords(1, 1);
        return {{}, writer.value(clause, 0)};
    }
    clause.expectWords(3, 3);
    clause.choice(1, {"alors"});
    return {writer.value(clause, 0), writer.value(clause, 2)};
}

enum class Money { None, Thresholds, All };

// Of the numbers in the rule: what it reads elsewhere has marks of its own.
void markMoney(F_CST& c, std::vector<LigneBareme>& bareme, Money money)
{
    std::vector<Operand*> values;
    if (money == Money::All)
        values.push_back(&c.CT_Constante1);
    if (money == Money::All && c.CT_TypeCst != ConstantePredefinie)
        values.insert(values.end(), {&c.CT_Constante2, &c.CT_Constante3, &c.CT_Constante4});
    for (LigneBareme& ligne : bareme) {
        values.push_back(&ligne.seuil);
        if (money == Money::All)
            values.push_back(&ligne.valeur);
    }
    for (Operand* value : values)
        markMonetaire(c, *value, true);
}

void writeScale(PlanWriter& writer, const PlanEntry& entry, F_CST constante, Money money)
{
    const auto rows = std::ranges::count_if(entry.clauses, isRowOfScale);
    if (rows < DetailConstante::MinLignesBareme || rows > DetailConstante::MaxLignesBareme)
        entry.refuse("le barème a trop de lignes, ou trop peu");
    DetailConstante detail;
    for (const PlanClause& clause : entry.clauses | std::views::filter(isRowOfScale))
        detail.bareme.push_back(rowOfScale(writer, clause, std::ssize(detail.bareme) == rows - 1));
    if (money != Money::None)
        markMoney(constante, detail.bareme, money);
    rangeBareme(constante, detail.bareme);
    if (!writeDetail(writer.create(entry, constante), detail))
        entry.refuse("un autre barème commence par les mêmes 8 caractères, ou l'écriture a échoué");
}

void startSum(F_CST& c, TypeConstante type, PeriodeConstante periode)
{
    c.CT_TypeCst = type;
    c.CT_CodeOperateur = int(periode);
    c.CT_Constante2 = Operand::ofCode(u"AA"); // the current period of the current year
}

// "du DATE au DATE", which take four words.
void readDates(PlanWriter& writer, const PlanClause& clause, F_CST& c)
{
    c.CT_Constante3 = writer.value(clause, 1);
    clause.choice(2, {"au"});
    c.CT_Constante4 = writer.value(clause, 3);
}

void readItemSum(PlanWriter& writer, const PlanEntry& entry, const PlanClause& clause, F_CST& c)
{
    using enum PeriodeConstante;
    struct Total {
        PeriodeConstante periode = Intermediaire;
        int montants = MontantIntermediaire;
        int words = 0;
    };
    // The history of a period has no open payslip, which "entier" adds.
    const std::map<QString, Total> totals{
        {"mois", {EnCours, MontantMois, 1}},
        {"mois-entier", {EnCours, MontantIntermediaire | MontantMois, 1}},
        {"annee", {EnCours, MontantMois | MontantAnnee, 1}},
        {"du", {DeDateADate, 0, 4}},
        {"entier-du", {DeDateADate, MontantIntermediaire, 4}}};
    const auto wanted = totals.find(clause.word(0));
    const Total total = wanted != totals.end() ? wanted->second : Total();
    startSum(c, ConstanteSommeRubriques, total.periode);
    if (total.periode == DeDateADate)
        readDates(writer, clause, c);
    const int items = std::max(int(clause.words.size()) - 1, total.words + 1);
    for (int index = total.words; index < items; ++index) {
        const bool subtracted = clause.word(index).startsWith('-');
        const PlanClause item{clause.place, clause.keyword, {clause.word(index).mid(subtracted)}};
        F_CST_RUBRIQUE ligne;
        BSEL_D_PoseCleRubriqueConstante(ligne, c.CT_Code, writer.item(item, 0));
        ligne.CRB_Element = Byte(elementAt(clause, items));
        ligne.CRB_Operation = subtracted ? LigneSoustraite : LigneAjoutee;
        ligne.CRB_MontantsACumuler = Byte(total.montants);
        writer.create(entry, ligne);
    }
}

void readCumulSum(PlanWriter& writer, const PlanEntry& entry, const PlanClause& clause, F_CST& c)
{
    // The year's total gets the current month when that is closed.
    const std::array<std::pair<const char*, int>, 7> totals{
        {{"bulletin", MontantIntermediaire},
         {"mois", MontantMois},
         {"trimestre", MontantMois | MontantTrimestre},
         {"annee", MontantMois | MontantAnnee},
         {"mois-entier", MontantIntermediaire | MontantMois},
         {"annee-entiere", MontantIntermediaire | MontantMois | MontantAnnee},
         {"du", MontantIntermediaire}}};
    QStringList names;
    for (const auto& [name, total] : totals)
        names << name;
    const int chosen = clause.choice(0, names);
    const Byte total = Byte(totals[chosen].second);
    const bool betweenDates = chosen == int(totals.size()) - 1;
    startSum(c, ConstanteSommeCumuls,
             betweenDates ? PeriodeConstante::DeDateADate : PeriodeConstante::EnCours);
    if (betweenDates)
        readDates(writer, clause, c);
    const int first = betweenDates ? 4 : 1;
    for (int index = first; index <= clause.words.size(); index += 2) {
        const bool subtracted = index > first && clause.choice(index - 1, {"+", "-"}) == 1;
        if (!writer.value(clause, index).isCode())
            clause.refuse("le code d'un cumul est attendu");
        F_CST_CUMUL ligne;
        PoseCleDeuxCodes(ligne, c.CT_Code, clause.word(index));
        ligne.CC_Operation = subtracted ? LigneSoustraite : LigneAjoutee;
        ligne.CC_MontantsACumuler = total;
        writer.create(entry, ligne);
    }
}

void readRule(PlanWriter& writer, const PlanEntry& entry, const PlanClause& clause, F_CST& c)
{
    if (c.CT_TypeCst != 0)
        clause.refuse("la constante a déjà une règle");
    if (clause.keyword == "valeur") {
        clause.expectWords(1, 1);
        c.CT_TypeCst = ConstanteValeur;
        c.CT_Constante1 = writer.value(clause, 0);
    } else if (clause.keyword == "calcul") {
        readChain(writer, clause, c);
    } else if (clause.keyword == "si") {
        readTest(writer, clause, c);
    } else if (clause.keyword == "predefinie") {
        readPredefined(clause, c);
    } else if (clause.keyword == "date") {
        readDate(writer, clause, c);
    } else if (clause.keyword == "prevu") {
        clause.expectWords(1, 1);
        c.CT_TypeCst = ConstanteEvenements;
        c.CT_CodeOperateur = int(PeriodeConstante::Evenements);
        c.CT_Constante1 = Operand::ofCode(clause.word(0));
    } else if (clause.keyword == "controle") {
        c.CT_TypeCst = ConstanteCumulControle;
        c.CT_Operande1 = clause.integer(0, 0, LastControlCumul);
    } else if (clause.keyword == "rubrique") {
        readItemSum(writer, entry, clause, c);
    } else if (clause.keyword == "cumuls") {
        readCumulSum(writer, entry, clause, c);
    } else if (clause.keyword == "bareme") {
        readScale(writer, clause, c);
    } else {
        clause.refuseKeyword();
    }
}

void addToGroup(PlanWriter& writer, const PlanEntry& entry, const QString& groupe, int cumul)
{
    const auto groupes = writer.file<F_GROUPE>();
    PrepareCleGroupe(*groupes, groupe);
    if (!found(SCHERCHER(groupes, 1)))
        entry.refuse("groupe inconnu : " + groupe);
    BSEL_D_AjouteCumulEnsemble(groupes->GRP_EnsConstantes.Ensembles, cumul);
    if (!written(SMODIFIER(groupes)))
        entry.refuse("le groupe " + groupe + " ne peut être écrit");
}

} // namespace

void writeConstant(PlanWriter& writer, const PlanEntry& entry)
{
    F_CST constante = named(entry);
    Money money = Money::None;
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "monetaire") {
            clause.expectWords(0, 1);
            money = clause.words.isEmpty() ? Money::All : Money::Thresholds;
            if (money == Money::Thresholds)
                clause.choice(0, {"seuils"});
        } else if (clause.keyword == "memo") {
            constante.CT_CodeMemo = clause.word(0);
        } else if (clause.keyword == "depuis") {
            const int date = clause.integer(0, 20200101, 20691231);
            constante.CT_DateDeDebutDApplication =
                JourDepuisDate(date % 100, date / 100 % 100, date / 10000);
        } else if (clause.keyword == "arrondi") {
            constante.CT_Arrondi = Byte(clause.integer(0, 0, 4) + 1);
            if (clause.words.size() > 1)
                constante.CT_MethodeArrondi = Byte(clause.choice(1, {"bas", "haut"}) + 1);
        } else if (constante.CT_TypeCst != ConstanteBareme || !isRowOfScale(clause)) {
            readRule(writer, entry, clause, constante);
        }
    }
    if (constante.CT_TypeCst == 0)
        entry.refuse("la constante n'a pas de règle");
    if (constante.CT_TypeCst == ConstanteBareme) {
        writeScale(writer, entry, constante, money);
        return;
    }
    std::vector<LigneBareme> none;
    if (money != Money::None)
        markMoney(constante, none, money);
    writer.create(entry, constante);
}

void writeCumul(PlanWriter& writer, const PlanEntry& entry)
{
    F_CST constante = named(entry);
    constante.CT_TypeCst = ConstanteCumul;
    constante.CT_CodeMemo = "CUMUL";
    QStringList groupes;
    Byte money = 0;
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword == "monetaire") {
            money = OperandeMonetaire;
        } else if (clause.keyword == "cumul") {
            constante.CT_Operande1 = clause.integer(0, 1, LargestCode);
        } else if (clause.keyword == "defaut") {
            constante.CT_Constante1 = writer.value(clause, 0);
            constante.CT_Constante1.flags = Operand::Entered;
        } else if (clause.keyword == "evalue") {
            constante.CT_Operande2 |= clause.choice(0, {"avant", "apres"}) == 0
                                          ? OptionCumul::AvantRubriques
                                          : OptionCumul::ApresRubriques;
        } else if (clause.keyword == "remise") {
            constante.CT_Operande2 |= OptionCumul::RemisALaCloture;
        } else if (clause.keyword == "annee-conges") {
            constante.CT_Operande3 = ModeTotaux::AnneeDeConges;
        } else if (clause.keyword == "sans-fin") {
            constante.CT_Operande3 = ModeTotaux::SansFin;
        } else if (clause.keyword == "groupe") {
            groupes << clause.word(0);
        } else {
            clause.refuseKeyword();
        }
    }

    constante.CT_Constante1.flags |= money;

    const bool ofUser = constante.CT_Operande1 >= Cumul::PremierUtilisateur;
    groupes << (ofUser ? "UTILISATEU" : "KELM");
    if (!ofUser) // the calculation relies on it
        constante.ZR_CT_FlagInfosGenerales = MarqueConstante::Protegee;

    constexpr int premierLibre = 128, premierCompteur = 232;
    const int numero = constante.CT_Operande1;
    if (numero >= premierLibre && numero < premierCompteur && !estLibre(numero))
        entry.refuse("aucun calcul ne lit ce cumul : prenez un numéro libre, de 128 à 159 ou de "
                     "192 à 223");
    const auto constantes = writer.file<F_CST>();
    BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumul, numero);
    if (!isSetMember(numero) || found(SCHERCHER(constantes, 2)))
        entry.refuse("numéro de cumul absent, hors limites ou déjà pris");
    writer.create(entry, constante);
    for (const QString& groupe : groupes)
        addToGroup(writer, entry, groupe, constante.CT_Operande1);
}

void writeAmount(PlanWriter& writer, const PlanEntry& entry)
{
    F_MONTANT montant;
    montant.MT_Code = entry.codeWithin(montant.MT_Code.capacity);
    montant.MT_Intitule = entry.titleWithin(montant.MT_Intitule.capacity);
    montant = writer.create(entry, montant);
    F_MONTANTDEF ligne;
    ligne.MDF_IdMontant = montant.IdMontant;
    ligne.MDF_CodeMontant = montant.MT_Code;
    for (const PlanClause& clause : entry.clauses) {
        if (clause.keyword != "cumuls")
            clause.refuseKeyword();
        for (const auto& [cumul, sign] : signedNumbers(clause))
            BSEL_D_AjouteCumulEnsemble(
                (sign < 0 ? ligne.MDF_EnsConstantesMoins : ligne.MDF_EnsConstantesPlus).Ensembles,
                cumul);
    }
    writer.create(entry, ligne);
}

} // namespace ravo
