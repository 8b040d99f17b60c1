#include "core/payroll/constants/constant_definition.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/payroll/constants/constant_files.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr std::size_t SharedCharacters = 8;

CodeConstante& ownerOf(F_CST_RUBRIQUE& ligne)
{
    return ligne.CRB_CodeConstante;
}

CodeConstante& ownerOf(F_CST_CUMUL& ligne)
{
    return ligne.CC_CodeConstante;
}

CodeConstante& ownerOf(F_CSTBMOD& ligne)
{
    return ligne.CBM_CodeConstante;
}

template <typename R>
bool sameLines(const std::vector<R>& a, const std::vector<R>& b)
{
    return std::ranges::equal(
        a, b, [](const R& x, const R& y) { return std::memcmp(&x, &y, sizeof(R)) == 0; });
}

template <typename R>
bool replaceLines(TBaseF& files, const CodeConstante& code, const std::vector<R>& lines)
{
    const auto file = files.add<R>();
    return BSEL_D_SupprimeLignes(file, code) && std::ranges::all_of(lines, [&](const R& line) {
               *file = line;
               ownerOf(*file) = code;
               return written(SCREER(file));
           });
}

int nombreDeSuites(const F_CST& constante)
{
    if (constante.CT_TypeCst == ConstanteTest)
        return lowByte(constante.CT_Operande2) != 0;
    return constante.CT_TypeCst == ConstanteBareme ? std::max<int>(constante.CT_Operande3, 0) : 0;
}

std::vector<F_CST> readSuites(const File<F_CST>& file, const F_CST& constante)
{
    std::vector<F_CST> suites;
    for (int rank = 1; rank <= nombreDeSuites(constante); ++rank) {
        BSEL_D_PoseCleConstante(*file, codeDeSuite(constante.CT_Code), rank);
        if (found(SCHERCHER(file, 1)))
            suites.push_back(*file);
    }
    return suites;
}

// Each record holds a threshold and the value beyond it; the first, the value before it as well.
std::vector<LigneBareme> BSEL_D_ChargeBareme(std::vector<F_CST> rows, const F_CST& constante)
{
    rows.push_back(constante);
    std::vector<LigneBareme> bareme{{{}, rows.front().CT_Constante4}};
    for (const F_CST& row : rows) {
        bareme.back().seuil = row.CT_Constante1;
        bareme.push_back({{}, row.CT_Constante3});
    }
    return bareme;
}

void rangeSeuil(F_CST& row, const std::vector<LigneBareme>& bareme, std::size_t index)
{
    row.CT_Constante1 = bareme[index].seuil;
    row.CT_Constante3 = bareme[index + 1].valeur;
    row.CT_Constante4 = index == 0 ? bareme[0].valeur : Operand();
}

F_CST suiteDe(const F_CST& constante, const DetailConstante& detail, int rank)
{
    F_CST row{};
    BSEL_D_PoseCleConstante(row, codeDeSuite(constante.CT_Code), rank);
    row.CT_TypeCst = constante.CT_TypeCst;
    row.ZR_CT_FlagInfosGenerales = constante.ZR_CT_FlagInfosGenerales & MarqueConstante::AReporter;
    if (constante.CT_TypeCst == ConstanteTest) {
        row.CT_Constante1 = detail.condition.gauche;
        row.CT_Operande1 = detail.condition.comparaison;
        row.CT_Constante2 = detail.condition.droite;
        return row;
    }
    row.CT_Operande1 = constante.CT_Operande1;
    row.CT_Arrondi = constante.CT_Arrondi;
    row.CT_MethodeArrondi = constante.CT_MethodeArrondi;
    rangeSeuil(row, detail.bareme, rank - 1);
    return row;
}

bool replaceSuites(const File<F_CST>& file, const F_CST& constante, const DetailConstante& detail,
                   int count)
{
    if (autreDetenteurDesSuites(constante.CT_Code))
        return count == 0;
    if (!BSEL_D_SupprimeConstante(file, codeDeSuite(constante.CT_Code), 0))
        return false;
    for (int rank = 1; rank <= count; ++rank) {
        *file = suiteDe(constante, detail, rank);
        if (!written(SCREER(file)))
            return false;
    }
    return true;
}

bool replaceDetail(const F_CST& constante, const DetailConstante& detail, int suites)
{
    TBaseF files;
    return replaceSuites(files.add<F_CST>(), constante, detail, suites) &&
           replaceLines(files, constante.CT_Code, detail.rubriques) &&
           replaceLines(files, constante.CT_Code, detail.cumuls) &&
           replaceLines(files, constante.CT_Code, detail.defauts);
}

using enum CategorieDate;

// By FonctionDate.
constexpr std::array<ChoixDate, 26> choixDesFonctions{{
    {Jour},
    {Semaine},
    {Mois},
    {Annee},
    {AnneeAvecSiecle},
    {NombreDeJours, 0},
    {NombreDeJours, 1},
    {NombreDeJours, 2},
    {NombreDeSemaines},
    {NombreDeMois},
    {NombreDAnnees},
    {PlusJours, 0},
    {PlusJours, 1},
    {PlusJours, 2},
    {NombreDHeures, 0},
    {HeuresPonderees},
    {JourDeLaSemaine},
    {NombreDHeures, 2},
    {Compose},
    {PlusMois},
    {NombreDeJours, 3},
    {NombreDeJours, 4},
    {PlusJours, 3},
    {PlusJours, 4},
    {NombreDHeures, 4},
    {OccurrencesDuJour},
}};

} // namespace

bool DetailConstante::operator==(const DetailConstante& other) const
{
    return condition == other.condition && bareme == other.bareme &&
           sameLines(rubriques, other.rubriques) && sameLines(cumuls, other.cumuls) &&
           sameLines(defauts, other.defauts);
}

std::optional<F_CST> readConstante(const QString& code)
{
    TBaseF files;
    const auto file = files.add<F_CST>();
    BSEL_D_PoseCleConstante(*file, code, 0);
    return found(SCHERCHER(file, 1)) ? std::optional(*file) : std::nullopt;
}

DetailConstante readDetail(const F_CST& constante, const TDescripteurBase* bases)
{
    DetailConstante detail;
    const std::vector<F_CST> suites = readSuites(openFile<F_CST>(bases), constante);
    detail.incomplet = std::ssize(suites) != nombreDeSuites(constante);
    switch (constante.CT_TypeCst) {
    case ConstanteTest:
        if (!suites.empty())
            detail.condition = {suites[0].CT_Constante1, lowByte(suites[0].CT_Operande1),
                                suites[0].CT_Constante2};
        break;
    case ConstanteBareme:
        detail.bareme = BSEL_D_ChargeBareme(suites, constante);
        break;
    case ConstanteSommeCumuls:
        detail.cumuls = lignesDeConstante(openFile<F_CST_CUMUL>(bases), constante.CT_Code);
        break;
    case ConstanteSommeRubriques:
        detail.rubriques = lignesDeConstante(openFile<F_CST_RUBRIQUE>(bases), constante.CT_Code);
        break;
    case ConstanteCumul:
    case ConstanteReponse:
        detail.defauts = lignesDeConstante(openFile<F_CSTBMOD>(bases), constante.CT_Code);
        break;
    default:
        break;
    }
    return detail;
}

bool canBeMonetaire(const F_CST& constante, const Operand& operande)
{
    constexpr double firstDate = 19'200'101; // as constants hold dates
    const auto isDate = [](double value) {
        return value >= firstDate && ConvertitNombreEnDate(value).has_value();
    };
    return constante.CT_TypeCst == ConstanteCumul || constante.CT_TypeCst == ConstantePredefinie ||
           (!operande.isCode() && operande.value() != 0 && !isDate(operande.value()));
}

void markMonetaire(const F_CST& constante, Operand& operande, bool monetaire)
{
    operande.flags = monetaire && canBeMonetaire(constante, operande)
                         ? operande.flags | OperandeMonetaire
                         : operande.flags & ~OperandeMonetaire;
}

bool hasKnownOperators(const F_CST& constante)
{
    const bool compares = !symbolOf(lowByte<Comparaison>(constante.CT_Operande1)).isEmpty();
    switch (constante.CT_TypeCst) {
    case ConstanteCalcul:
        return std::ranges::all_of(
            std::array{constante.CT_Operande1, constante.CT_Operande2, constante.CT_Operande3},
            [](int stored) { return lowByte<Operateur>(stored) <= Operateur::Mod; });
    case ConstanteTest:
        return compares && lowByte<Liaison>(constante.CT_Operande2) <= Liaison::Sauf;
    case ConstanteBareme:
        return compares;
    default:
        return true;
    }
}

bool estListee(const F_CST& constante)
{
    return constante.CT_NoOrdre == 0 &&
           !(constante.ZR_CT_FlagInfosGenerales & MarqueConstante::Masquee);
}

int BSEL_D_TypeConstanteEffectif(const F_CST& constante)
{
    return BSEL_D_TypeAffiche(constante.CT_TypeCst, constante.CT_Operande1);
}

bool BSEL_D_TypeConstanteOffert(int type)
{
    return type != ConstanteCumulBis && type != ConstanteQuestion && type != ConstanteReponse &&
           type != ConstanteEvenements && type != ConstanteCumulUtilisateur;
}

bool hasSuites(const F_CST& constante)
{
    return nombreDeSuites(constante) > 0;
}

std::optional<CodeConstante> autreDetenteurDesSuites(const CodeConstante& code,
                                                     const TDescripteurBase* bases)
{
    const auto file = openFile<F_CST>(bases);
    BSEL_D_PoseCleConstante(*file, code.text().left(SharedCharacters), 0);
    for (const F_CST& other : recordsFromKey(file, 1)) {
        if (codeDeSuite(other.CT_Code) != codeDeSuite(code))
            break;
        if (other.CT_Code != code && hasSuites(other))
            return other.CT_Code;
    }
    return std::nullopt;
}

void rangeBareme(F_CST& constante, const std::vector<LigneBareme>& bareme)
{
    const std::size_t suites = bareme.size() - DetailConstante::MinLignesBareme;
    rangeSeuil(constante, bareme, suites);
    constante.CT_Operande3 = int(suites);
}

bool writeDetail(const F_CST& constante, const DetailConstante& detail)
{
    return replaceDetail(constante, detail, nombreDeSuites(constante));
}

bool deleteDetail(const F_CST& constante)
{
    return replaceDetail(constante, {}, 0);
}

bool markConstante(const File<F_CST>& constante, Byte marque, bool posee)
{
    const auto rewrite = [posee](const File<F_CST>& file, Byte bits) {
        Byte& flags = file->ZR_CT_FlagInfosGenerales;
        flags = posee ? flags | bits : flags & ~bits;
        return written(SMODIFIER(file));
    };
    if (!rewrite(constante, marque))
        return false;
    if (!(marque & MarqueConstante::AReporter) || !hasSuites(*constante))
        return true;

    TBaseF files;
    const auto suites = files.add<F_CST>();
    const CodeConstante code = codeDeSuite(constante->CT_Code);
    BSEL_D_PoseCleConstante(*suites, code, 1);
    return changeGroup(
        suites, 1, [&](const F_CST& row) { return row.CT_Code == code; },
        [&](F_CST&) { return rewrite(suites, MarqueConstante::AReporter); });
}

ChoixDate CST_G_TypeDateVersCategorie(int fonction)
{
    const std::size_t index = lowByte(fonction);
    return index < choixDesFonctions.size() ? choixDesFonctions[index] : ChoixDate();
}

int CST_G_CategorieDateVersType(ChoixDate choix)
{
    for (const ChoixDate wanted : {choix, ChoixDate{choix.categorie}}) {
        if (const auto at = std::ranges::find(choixDesFonctions, wanted);
            at != choixDesFonctions.end())
            return int(at - choixDesFonctions.begin());
    }
    return 0;
}

bool utiliseOperande(CategorieDate categorie, int rang)
{
    switch (rang) {
    case 1:
        return categorie != HeuresPonderees;
    case 2:
        return (categorie >= NombreDeJours && categorie <= Compose) || categorie == NombreDHeures ||
               categorie == OccurrencesDuJour;
    case 3:
        return (categorie >= Compose && categorie <= PlusMois) || categorie == OccurrencesDuJour;
    default:
        return categorie == Semaine || categorie == PlusMois;
    }
}

} // namespace ravo
