#include "core/payroll/constants/dated_figures.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

// Of the standard plan.
constexpr auto finDePeriode = "FIN_PERIOD";
constexpr auto finDEmploi = "FIN_EMPLOI"; // older companies lack it
constexpr int subJourDePaie = 0, subFinDePeriode = 2;

// The date that a constant stands for: the number of that one among those of a calculation.
std::optional<int> dateDuCalcul(const F_CST* constante)
{
    const bool isDate = constante && constante->CT_TypeCst == ConstantePredefinie &&
                        lowByte(constante->CT_CodeOperateur) == Predefinie::DatesDuCalcul;
    return isDate ? std::optional(lowByte(constante->CT_Operande1)) : std::nullopt;
}

// Which of these dates a figure goes by; nothing for a constant that is none.
std::optional<int> dateDeLaFigure(DonneesDePaie& donnees, const F_CST& constante)
{
    if (constante.CT_TypeCst != ConstanteBareme || !constante.CT_Constante2.isCode() ||
        constante.CT_Constante1.isCode() ||
        lowByte<Comparaison>(constante.CT_Operande1) != Comparaison::Inferieur)
        return std::nullopt;
    const std::optional<int> date =
        dateDuCalcul(donnees.BSEL_D_LitConstante(constante.CT_Constante2.code()));
    const bool known = date == subJourDePaie || date == subFinDePeriode || date == subFinDEmploi;
    return known ? date : std::nullopt;
}

// Of the value beyond the threshold of a row.
DayNumber startOf(const F_CST& row)
{
    return ConvertitNombreEnDate(row.CT_Constante1.value()).value_or(0);
}

// Whether another constant's code begins alike: one at most could have more than two values then.
bool beginsLikeAnother(const CodeConstante& code)
{
    const CodeConstante suites = codeDeSuite(code);
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, suites.text().mid(2), 0); // after its mark
    for (const F_CST& other : recordsFromKey(constantes, 1)) {
        if (codeDeSuite(other.CT_Code) != suites)
            return false;
        if (other.CT_Code != code)
            return true;
    }
    return false;
}

// The one that holds on that day.
std::size_t rowOn(const std::vector<LigneBareme>& bareme, double day)
{
    std::size_t row = 0;
    while (row + 1 < bareme.size() && bareme[row].seuil.value() <= day)
        ++row;
    return row;
}

// The open month, or the next one while none is open.
Periode moisAPayer()
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    if (parametresPaie().PP_Mois_Ouvert || isPremierMois())
        return mois;
    const DayNumber suivant = addDays(mois.fin, 1);
    return {suivant, DonneFinDeMois(suivant)};
}

} // namespace

DateDesFigures figuresDuMois()
{
    const DayNumber fin = moisAPayer().fin;
    return {fin, fin, fin};
}

DayNumber finEmploi(const ContexteEvaluation& contexte)
{
    const auto& presence = contexte.fiche->FP_Societe_;
    const bool afterwards = presence.DateDepart != 0 && presence.DateDepart < contexte.debutPeriode;
    return afterwards ? DonneFinDeMois(presence.DateDepart) : contexte.finPeriode;
}

DateDesFigures figuresDe(const ContexteEvaluation& contexte)
{
    return contexte.finPeriode != 0 && contexte.dateDePaie != 0
               ? DateDesFigures{contexte.finPeriode, contexte.dateDePaie, finEmploi(contexte)}
               : figuresDuMois();
}

const Operand* valeurDatee(DonneesDePaie& donnees, const F_CST& constante,
                           const DateDesFigures& date)
{
    const std::optional<int> whose = dateDeLaFigure(donnees, constante);
    if (!whose)
        return nullptr;
    const DayNumber day = *whose == subJourDePaie   ? date.jourDePaie
                          : *whose == subFinDEmploi ? date.finEmploi
                                                    : date.finPeriode;
    const int further = std::max<int>(constante.CT_Operande3, 0);
    const Operand* value = nullptr;
    for (int rank = 1; rank <= further + 1; ++rank) {
        const F_CST* row = rank <= further
                               ? donnees.BSEL_D_LitConstante(codeDeSuite(constante.CT_Code), rank)
                               : &constante;
        if (!row)
            return nullptr;
        if (rank == 1)
            value = &row->CT_Constante4;
        if (day < startOf(*row))
            break;
        value = &row->CT_Constante3;
    }
    return value;
}

std::optional<DayNumber> derniereDate(DonneesDePaie& donnees, const F_CST& constante)
{
    return dateDeLaFigure(donnees, constante) ? std::optional(startOf(constante)) : std::nullopt;
}

const Operand* valeurDonnee(DonneesDePaie& donnees, const F_CST& constante,
                            const DateDesFigures& date)
{
    const Operand* given = constante.CT_TypeCst == ConstanteValeur
                               ? &constante.CT_Constante1
                               : valeurDatee(donnees, constante, date);
    return given && !given->isCode() ? given : nullptr;
}

std::optional<double> valeurDeLaSociete(DonneesDePaie& donnees, const QString& code,
                                        const DateDesFigures& date)
{
    const F_CST* constante = donnees.BSEL_D_LitConstante(code);
    const Operand* given = constante ? valeurDonnee(donnees, *constante, date) : nullptr;
    return given ? std::optional(given->value()) : std::nullopt;
}

bool gardeSesValeurs(DonneesDePaie& donnees, const F_CST& constante)
{
    return constante.CT_TypeCst != ConstanteValeur &&
           (!derniereDate(donnees, constante) || !beginsLikeAnother(constante.CT_Code));
}

void changeValeurDuMois(F_CST& constante, DetailConstante& detail, const Operand& valeur)
{
    DonneesDePaie donnees;
    const bool isScale = constante.CT_TypeCst == ConstanteBareme;
    const auto stands = [&](const char* code, int sub) {
        return dateDuCalcul(donnees.BSEL_D_LitConstante(QString(code))) == sub;
    };
    const char* date = stands(finDEmploi, subFinDEmploi)       ? finDEmploi
                       : stands(finDePeriode, subFinDePeriode) ? finDePeriode
                                                               : nullptr;
    if (!isScale && (isPremierMois() || !date)) {
        constante.CT_Constante1.setValue(valeur.value());
        return;
    }
    const double debut = dateNumber(moisAPayer().debut, true);
    std::vector<LigneBareme>& bareme = detail.bareme;
    if (!isScale) {
        bareme = {{{}, constante.CT_Constante1}};
        constante.CT_TypeCst = ConstanteBareme;
        constante.CT_Constante2 = Operand::ofCode(QString(date));
        constante.CT_Operande1 = int(Comparaison::Inferieur);
    }
    std::size_t row = rowOn(bareme, debut);
    const bool startsNow = row > 0 && bareme[row - 1].seuil.value() == debut;
    if (!startsNow) {
        bareme.insert(bareme.begin() + std::ptrdiff_t(row), bareme[row]);
        bareme[row++].seuil = Operand::ofValue(debut);
    }
    bareme[row].valeur.setValue(valeur.value());

    const std::size_t most = beginsLikeAnother(constante.CT_Code)
                                 ? DetailConstante::MinLignesBareme
                                 : DetailConstante::MaxLignesBareme;
    while (bareme.size() > most)
        bareme.erase(bareme.begin());
    if (std::ranges::all_of(bareme, [&](const LigneBareme& each) {
            return each.valeur == bareme.front().valeur;
        })) {
        constante.CT_TypeCst = ConstanteValeur;
        constante.CT_Operande1 = constante.CT_Operande3 = 0;
        constante.CT_Constante1 = bareme.front().valeur;
        constante.CT_Constante2 = constante.CT_Constante3 = constante.CT_Constante4 = {};
        bareme.clear();
        return;
    }
    rangeBareme(constante, bareme);
}

} // namespace ravo
