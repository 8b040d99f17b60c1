#include "core/payroll/constants/evaluator.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/payroll/constants/constant_kinds.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/runtime/amounts.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr std::size_t DeepestNesting = 50;
constexpr int LastControlCumul = 63;

double evaluate(ContexteEvaluation& contexte, QStringView prefix, const Operand& element)
{
    contexte.journal.setPrefix(prefix);
    return CALCCST_CalculUneConstante(contexte, element);
}

double chain(ContexteEvaluation& contexte, const F_CST& constante)
{
    const std::array<std::pair<int, const Operand*>, 3> steps{
        {{constante.CT_Operande1, &constante.CT_Constante2},
         {constante.CT_Operande2, &constante.CT_Constante3},
         {constante.CT_Operande3, &constante.CT_Constante4}}};

    double value = CALCCST_CalculUneConstante(contexte, constante.CT_Constante1);
    const bool fromDate = contexte.valeurEstUneDate;
    for (const auto& [stored, element] : steps) {
        const auto operateur = lowByte<Operateur>(stored);
        const QStringView symbol = symbolOf(operateur);
        if (symbol.isEmpty())
            continue;
        value = applyOperator(operateur, value, evaluate(contexte, symbol, *element),
                              contexte.decimales.constante);
        // 20260101 - 10000 is a year earlier, and 20260101 div 10000 is a year.
        contexte.valeurEstUneDate = fromDate && value > 10'000'000;
    }
    return value;
}

// A missing row is a blank one: its condition is false and its values are 0.
const F_CST& continuation(ContexteEvaluation& contexte, const F_CST& constante, int rank)
{
    static const F_CST blank;
    const F_CST* row = contexte.donnees->BSEL_D_LitConstante(codeDeSuite(constante.CT_Code),
                                                             constante.CT_NoOrdre + rank);
    return row ? *row : blank;
}

bool condition(ContexteEvaluation& contexte, const F_CST& row)
{
    const auto comparaison = lowByte<Comparaison>(row.CT_Operande1);
    const double left = evaluate(contexte, u"Si ", row.CT_Constante1);
    return holds(comparaison, left, evaluate(contexte, symbolOf(comparaison), row.CT_Constante2));
}

double test(ContexteEvaluation& contexte, const F_CST& constante)
{
    const auto second = [&] { return condition(contexte, continuation(contexte, constante, 1)); };
    bool result = condition(contexte, constante);
    switch (lowByte<Liaison>(constante.CT_Operande2)) {
    case Liaison::Aucune:
        break;
    case Liaison::Ou:
        result = result || second();
        break;
    case Liaison::Et:
        result = result && second();
        break;
    case Liaison::Sauf:
        result = result != second();
        break;
    default:
        return 0;
    }
    return result ? evaluate(contexte, u"Alors ", constante.CT_Constante3)
                  : evaluate(contexte, u"Sinon ", constante.CT_Constante4);
}

// The thresholds are those of the continuation rows, then that of the main row. Each row holds in
// CT_Constante3 the value beyond its threshold, and the first in CT_Constante4 the value before.
double scale(ContexteEvaluation& contexte, const F_CST& constante)
{
    const auto comparaison = lowByte<Comparaison>(constante.CT_Operande1);
    const double x = CALCCST_CalculUneConstante(contexte, constante.CT_Constante2);
    const int further = std::max<int>(constante.CT_Operande3, 0);

    const Operand* result = nullptr;
    for (int rank = 1; rank <= further + 1; ++rank) {
        const F_CST& row = rank <= further ? continuation(contexte, constante, rank) : constante;
        if (rank == 1)
            result = &row.CT_Constante4;
        if (holds(comparaison, x, CALCCST_CalculUneConstante(contexte, row.CT_Constante1)))
            break;
        result = &row.CT_Constante3;
    }
    return CALCCST_CalculUneConstante(contexte, *result);
}

double cumul(ContexteEvaluation& contexte, const F_CST& constante)
{
    const int numero = constante.CT_Operande1;
    if (const F_CUMSAL* own = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero))
        return own->VB_.ValeurCum_.Intermediaire;
    const auto* ofEvents = contexte.evenements.cumuls;
    const bool wanted =
        lowByte<PeriodeConstante>(constante.CT_CodeOperateur) == PeriodeConstante::Evenements;
    return wanted && ofEvents && ofEvents->contains(numero) ? ofEvents->at(numero) : 0;
}

double BSEL_D_QuestionCalcul(ContexteEvaluation& contexte, const F_CST& constante)
{
    const EcransDuCalcul& ecrans = ecransDuCalcul();
    // A batch asks it for each employee.
    const QString text = nomComplet(*contexte.salarie) + "\n" + constante.CT_Intitule.text();
    const DayNumber date = contexte.dateDePaie;
    switch (lowByte<TypeQuestion>(constante.CT_Operande1)) {
    case TypeQuestion::Confirmation:
        return ecrans.confirme && ecrans.confirme(text, date) ? 1 : 0;
    case TypeQuestion::Valeur: {
        const auto answer = ecrans.enterValeur ? ecrans.enterValeur(text, date) : std::nullopt;
        if (!answer)
            contexte.report(programText(u"CALQUE").arg(constante.CT_Intitule.text()));
        return answer.value_or(0);
    }
    case TypeQuestion::Date:
        contexte.valeurEstUneDate = true;
        return ecrans.confirmeDate && ecrans.confirmeDate(text, date) ? DonneDateEnNombre(date) : 0;
    default:
        return 0;
    }
}

double question(ContexteEvaluation& contexte, const F_CST& constante)
{
    if (lowByte<TypeQuestion>(constante.CT_Operande1) == TypeQuestion::Message) {
        if (!contexte.essai && !contexte.journal.print(constante.CT_Intitule))
            contexte.report(constante.CT_Intitule);
        return 0;
    }
    const auto ask = [&] { return BSEL_D_QuestionCalcul(contexte, constante); };
    if (!contexte.garderResultats())
        return ask();
    const int rubrique = contexte.rubrique ? contexte.rubrique->RU_Rubrique.get() : 0;
    return contexte.donnees->cache.value(
        QString("question %1 %2").arg(rubrique).arg(constante.CT_Code.text()), ask);
}

double controlCumul(const ContexteEvaluation& contexte, const F_CST& constante)
{
    const TotauxControle* totaux = contexte.evenements.totaux;
    const int indice = constante.CT_Operande1;
    if (!totaux || indice < 0 || indice > LastControlCumul)
        return 0;
    const auto total = totaux->find({contexte.dateDePaie, CleControle::Cumul, indice});
    return total == totaux->end() ? 0 : total->second;
}

double answer(ContexteEvaluation& contexte, const F_CST& constante)
{
    const QString code = constante.CT_Constante1.code().text();
    if (code.isEmpty())
        return 0;
    const int scope = lowByte(constante.CT_Operande3);
    const bool ofEmployee = scope == NatureQuestion::Salarie || scope == NatureQuestion::Bulletin;

    const auto reponses = contexte.donnees->file<F_REPONSE>();
    PrepareCleReponse(*reponses, ofEmployee ? contexte.salarie->SA_Matricule.text() : QString(),
                      code);
    if (!found(SCHERCHER(reponses, 1)))
        return 0;

    const auto questions = contexte.donnees->file<F_QUESTION>();
    PrepareCleQuestion(*questions, code);
    if (!found(SCHERCHER(questions, 2)) || questions->QUEST_TypeDeLaQuestion != TypeReponse::Date)
        return reponses->REP_REPONSE;
    contexte.valeurEstUneDate = true;
    return dateNumber(DayNumber(wholePart(reponses->REP_REPONSE, DernierJour)), true);
}

double valueOfKind(ContexteEvaluation& contexte, const F_CST& constante)
{
    switch (constante.CT_TypeCst) {
    case ConstanteCalcul:
        return chain(contexte, constante);
    case ConstanteTest:
        return test(contexte, constante);
    case ConstanteBareme:
        if (const Operand* figure = valeurDatee(*contexte.donnees, constante, figuresDe(contexte)))
            return CALCCST_CalculUneConstante(contexte, *figure);
        return scale(contexte, constante);
    case ConstanteValeur:
        return CALCCST_CalculUneConstante(contexte, constante.CT_Constante1);
    case ConstantePredefinie:
        return valeurPredefinie(contexte, constante);
    case ConstanteCumul:
    case ConstanteCumulBis:
        return cumul(contexte, constante);
    case ConstanteSommeCumuls:
        return sommeDesCumuls(contexte, constante);
    case ConstanteSommeRubriques:
        return sommeDesRubriques(contexte, constante);
    case ConstanteQuestion:
        return question(contexte, constante);
    case ConstanteDate:
        return valeurDate(contexte, constante);
    case ConstanteCumulControle:
        return controlCumul(contexte, constante);
    case ConstanteReponse:
        return answer(contexte, constante);
    case ConstanteEvenements:
        return sommeDesEvenements(contexte, constante);
    default:
        return 0;
    }
}

// Elements that have no value, as many have in a payslip, name a blank one.
bool namesNothing(const CodeConstante& code)
{
    return (code[0] == ' ' || code[0] == '\0') && code.isBlank();
}

// The row of a constant that may be evaluated at this point; otherwise null, and a failure.
const F_CST* admittedRow(ContexteEvaluation& contexte, const CodeConstante& code, int ligne)
{
    if (namesNothing(code))
        return nullptr;
    const F_CST* row = contexte.donnees->BSEL_D_LitConstante(code, ligne);
    const auto isSameRow = [row](const F_CST* open) { return open->NoEnreg == row->NoEnreg; };

    int failure = 0;
    if (contexte.pile.size() >= DeepestNesting)
        failure = LibelleCalcul::TropDeNiveaux;
    else if (!row)
        failure = LibelleCalcul::ConstanteInconnue;
    else if (std::ranges::any_of(contexte.pile, isSameRow))
        failure = LibelleCalcul::ReferenceCirculaire;
    else
        return row;

    if (contexte.calculDeBulletin)
        contexte.report(code.text() + " :" + LibelleCodeC(failure));
    return nullptr;
}

double valueOfConstant(ContexteEvaluation& contexte, const CodeConstante& code, int ligne)
{
    const F_CST* constante = admittedRow(contexte, code, ligne);
    if (!constante)
        return 0;
    // The journal shows each evaluation.
    const bool remembered = contexte.garderResultats() && !contexte.journal.active() &&
                            constante->CT_TypeCst != ConstanteValeur &&
                            constante->CT_TypeCst != ConstanteCumul;
    // Outside a payslip, a caller may have given values that the constants are to have.
    if (remembered || !contexte.garderResultats()) {
        const auto known = std::ranges::find(contexte.evaluees, constante,
                                             &std::pair<const F_CST*, double>::first);
        if (known != contexte.evaluees.end())
            return known->second;
    }
    if (contexte.selonLesContrats) {
        if (const std::optional<double> both = contexte.selonLesContrats(*constante))
            return *both;
    }
    contexte.pile.push_back(constante);
    if (contexte.journal.active())
        contexte.journal.CALCCST_EcritLigne(int(contexte.pile.size()), code.text());
    const double exact = valueOfKind(contexte, *constante);
    contexte.pile.pop_back();
    const double value =
        ArrondiPuissanceDix(constante->CT_Arrondi, constante->CT_MethodeArrondi, exact);
    if (contexte.pile.empty())
        contexte.evaluees.clear();
    else if (remembered)
        contexte.evaluees.emplace_back(constante, value);
    return value;
}

// When one constant is watched, the journal is on inside it and nowhere else.
void followWatchedConstant(ContexteLot& lot, const Operand& element)
{
    if (lot.typeEnCours == TypeJournal::ConstanteSurveillee)
        return;
    lot.journal = lot.constanteSurveillee->isBlank() ||
                  (element.kind != Operand::Literal && element.code() == *lot.constanteSurveillee);
    if (lot.journal)
        lot.typeEnCours = TypeJournal::ConstanteSurveillee;
}

} // namespace

ContexteEvaluation::ContexteEvaluation(FileOwner& fichiers, ContexteLot* lot)
    : ContexteEvaluation(fichiers, lot, donneesDePaie(fichiers))
{
}

ContexteEvaluation::ContexteEvaluation(FileOwner& fichiers, ContexteLot* lot,
                                       std::shared_ptr<DonneesDePaie> donnees)
    : fichiers(fichiers), lot(lot), journal(lot), donnees(std::move(donnees)),
      decimales(decimalesDePaie()), salarie(&*ownerFile<F_SAL>(fichiers)),
      fiche(&*ownerFile<F_RENSSAL>(fichiers)), bulletin(&Get_PBulletinSalarie(fichiers)),
      cumuls(&Get_PCumulSalarie(fichiers))
{
}

void ContexteEvaluation::report(const QString& text)
{
    if (essai || (aRefaire && !ecritureRefusee))
        return;
    const QString line =
        rubrique ? programText(u"CAL01").arg(text, QString::number(rubrique->RU_Rubrique)) : text;
    if (anomalies.contains(line))
        return;
    anomalies << line;
    const bool printed = journal.print(line);
    if (!lot)
        return;
    lot->anomalies << line;
    if (!printed && !lot->simulation)
        lot->erreur = true;
}

void ContexteEvaluation::reportEcritureRefusee(const RecordFile& file)
{
    ecritureRefusee = true;
    report(programText(u"CAL03").arg(QString::fromUtf8(file.table().title)));
}

Decimales decimalesDePaie()
{
    const F_PAI& pai = parametresPaie();
    return {pai.PP_NbDecimales_Constante, pai.PP_NbDecimales_Nombre, pai.PP_NbDecimales_Base,
            pai.PP_NbDecimales_Taux, pai.PP_NbDecimales_Montant};
}

double CALCCST_CalculUneConstante(ContexteEvaluation& contexte, const Operand& element, int ligne)
{
    std::optional<Journal::Saved> saved;
    if (contexte.lot && contexte.lot->constanteSurveillee && !contexte.essai) {
        saved.emplace(contexte.journal);
        followWatchedConstant(*contexte.lot, element);
    }

    const bool literal = element.kind == Operand::Literal;
    contexte.valeurEstUneDate = false;
    const double value =
        literal ? element.value() : valueOfConstant(contexte, element.code(), ligne);
    if (contexte.journal.active())
        contexte.journal.CALCCST_EcritValeur(
            int(contexte.pile.size()) + 1, value,
            literal ? QString() : " (Résultat de : " + element.code().text() + " )");
    return value;
}

double CALCCST_CalculConstanteParCode(ContexteEvaluation& contexte, const F_SAL* salarie,
                                      const QString& code, int lecture)
{
    F_SAL other = salarie ? *salarie : *contexte.salarie;
    F_SAL* const current = std::exchange(contexte.salarie, &other);
    if (lecture != 0)
        LIRE_SAL(employeeSet(contexte.fichiers), other.SA_No_Salarie, lecture);
    const double value = CALCCST_CalculUneConstante(contexte, Operand::ofCode(code));
    contexte.salarie = current;
    return value;
}

DayNumber dateDeLElement(ContexteEvaluation& contexte, const Operand& element)
{
    const double value = CALCCST_CalculUneConstante(contexte, element);
    contexte.valeurEstUneDate = false; // what is worked out from it may be a number of days
    return ConvertitNombreEnDate(value).value_or(0);
}

double CALCCST_LitValeurCumul(const ContexteEvaluation& contexte, int numero, ValeurCumul valeur)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    if (!cumul)
        return 0;
    const TValeursPeriodes& periodes = cumul->VB_.ValeurCum_;
    return std::array<double, 5>{periodes.Intermediaire, periodes.Mois, periodes.Trimestre,
                                 periodes.Annee, cumul->VB_.ValeurEvt}[int(valeur)];
}

F_CUMSAL* cumulAModifier(ContexteEvaluation& contexte, int numero)
{
    F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    if (!cumul && numero != 0 && &cumulTable(numero) == &F_CUMSAL::table())
        cumul = contexte.cumuls->LigneLibre<F_CUMSAL>(numero);
    if (cumul && CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul))
        return cumul;
    const int label = cumul ? LibelleCalcul::CumulNonEcrit : LibelleCalcul::CumulNonCree;
    contexte.report(LibelleCodeC(label) + CALCCST_FormateReel(5, 0, numero));
    return nullptr;
}

void CALCCST_EcritValeurCumul(ContexteEvaluation& contexte, int numero, double valeur)
{
    if (F_CUMSAL* cumul = cumulAModifier(contexte, numero))
        cumul->VB_.ValeurCum_.Intermediaire = valeur;
}

void CALCCST_EcritCumul(ContexteEvaluation& contexte, int numero)
{
    if (!contexte.journal.active())
        return;
    // A value with no label would tell the reader nothing.
    if (const F_CST* constante = contexte.donnees->constanteDuCumul(numero)) {
        contexte.journal.CALCCST_EcritLigne(0, constante->CT_Intitule);
        contexte.journal.CALCCST_EcritValeur(0, CALCCST_LitValeurCumul(contexte, numero));
    }
}

EcransDuCalcul& ecransDuCalcul()
{
    static EcransDuCalcul ecrans;
    return ecrans;
}

} // namespace ravo
