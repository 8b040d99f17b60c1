// The fields of values, chains, tests, scales and dates.
#include "datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "forms/decimals.h"
#include "forms/lists/list_descriptor.h"
#include "runtime/amounts.h"
#include "screens/payroll-parameters/constants/constant_texts.h"
#include "screens/payroll-parameters/constants/memory_lists.h"
#include "screens/payroll-parameters/constants/record/constant_record.h"
#include "ui/windows/screen_services.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int listeBareme = 1;
constexpr int commandeAjouterALaFin = 213;
constexpr int longestCodeWithCondition = 8;

// The comparison fields count from the first comparison.
constexpr int firstComparison = int(Comparaison::Inferieur);

bool isAmount(const Operand* operande)
{
    return !operande->isCode() && operande->value() != 0;
}

bool isMoney(const Operand* operande)
{
    return operande->flags & OperandeMonetaire;
}

void markAsMoney(Operand& operande, bool money)
{
    operande.flags &= Byte(~OperandeMonetaire);
    if (money && isAmount(&operande))
        operande.flags |= OperandeMonetaire;
}

std::vector<Operand*> columnOf(std::vector<LigneBareme>& bareme, Operand LigneBareme::*colonne)
{
    std::vector<Operand*> cells;
    for (LigneBareme& ligne : bareme)
        cells.push_back(&(ligne.*colonne));
    return cells;
}

// A rate of the plan may have more decimals than the company gives its constants.
void showAllDecimals(FieldCall& call)
{
    constexpr int mostDecimals = 5;
    const double value = call.value.number();
    const double shown = ArrondiDecimales(SAISVARS_NbDecimales(GenreDecimales::Constantes), value);
    const int wanted =
        shown == ArrondiDecimales(mostDecimals, value) ? GenreDecimales::Constantes : mostDecimals;
    if (std::exchange(call.field.Decimales, wanted) != wanted)
        ReformateChamp(call.field);
}

std::vector<CodeEtIntitule> tablesDePonderation()
{
    TBaseF files;
    const auto file = files.add<F_PARFOR_GHR_TCOEF>();
    PARFOR_PrepareCleGHRTCOEF(*file, 0);
    const int type = file->GP_TypeFiche;
    std::vector<CodeEtIntitule> tables;
    for (const F_PARFOR_GHR_TCOEF& table : recordsFromKey(file, 1)) {
        if (table.GP_TypeFiche == type)
            tables.push_back({QString::number(table.GP_IndiceFiche), table.GP_.Coef_.Libelle});
    }
    return tables;
}

} // namespace

Answer FicheConstante::saisitValeur(FieldCall& call)
{
    if (call.displaying())
        showAllDecimals(call);
    if (!call.validating() || !(call.zoom() || call.changed()))
        return Answer::Yes;
    if (!accepts(controleValeur(call, ouverture_.force, CST_CodeHorsEdition)))
        return Answer::No;
    Operand& valeur = *call.value.operand();
    markAsMoney(valeur, isMoney(&valeur));
    return Answer::YesRedisplay;
}

void FicheConstante::declareMonetaire(int number, std::function<std::vector<Operand*>()> operands)
{
    derive(number, {.read = [=] { return std::ranges::any_of(operands(), isMoney); },
                    .write =
                        [=](int money) {
                            for (Operand* operande : operands())
                                markAsMoney(*operande, money);
                        },
                    .enabled = [=] { return std::ranges::any_of(operands(), isAmount); }});
}

void FicheConstante::declareValues()
{
    onField(20, [this](FieldCall& call) { return saisitValeur(call); });

    // The title of operand n is field 140 + n, and its money box field 109 + n.
    int rang = 0;
    for (Operand* operande :
         {&fiche.CT_Constante1, &fiche.CT_Constante2, &fiche.CT_Constante3, &fiche.CT_Constante4}) {
        ++rang;
        deriveText(140 + rang, [operande] { return intituleConstante(*operande); });
        declareMonetaire(109 + rang, [operande] { return std::vector{operande}; });
    }
}

// Operator n is field 70 + n, and the value after it has handler 73 + n.
void FicheConstante::declareChain()
{
    const std::array operateurs{&fiche.CT_Operande1, &fiche.CT_Operande2, &fiche.CT_Operande3};
    const std::array valeurs{&fiche.CT_Constante2, &fiche.CT_Constante3, &fiche.CT_Constante4};
    for (int rang = 0; rang < 3; ++rang) {
        const auto write = [=](int operateur) {
            *operateurs[rang] = operateur;
            for (int next = rang; operateur == 0 && next < 3; ++next) {
                *operateurs[next] = 0;
                *valeurs[next] = {};
            }
        };
        derive(71 + rang, {.read = [=] { return lowByte(*operateurs[rang]); },
                           .write = write,
                           .enabled = [=] { return rang == 0 || *operateurs[rang - 1] != 0; }});
        onField(74 + rang, [=, this](FieldCall& call) {
            return call.validating() || *operateurs[rang] != 0 ? saisitValeur(call)
                                                               : Answer::Disabled;
        });
    }
}

void FicheConstante::declareTest()
{
    SecondeCondition& second = detail_.condition;
    derive(22, {.read = [this] { return lowByte(fiche.CT_Operande1) - firstComparison; },
                .write = [this](int choix) { fiche.CT_Operande1 = firstComparison + choix; }});
    derive(21, {.read = [this] { return lowByte(fiche.CT_Operande2); },
                .write = [this](int liaison) { fiche.CT_Operande2 = liaison; },
                .enabled =
                    [this] {
                        return fiche.CT_Operande2 != 0 ||
                               fiche.CT_Code.text().size() <= longestCodeWithCondition;
                    }});
    bind(groupeEcran, 102, second.gauche);
    bind(groupeEcran, 106, second.droite);
    const auto hasSecond = [this] { return fiche.CT_Operande2 != 0; };
    onField(23, [=, this](FieldCall& call) {
        return call.validating() || hasSecond() ? saisitValeur(call) : Answer::Disabled;
    });
    derive(103, {.read = [&second] { return second.comparaison - firstComparison; },
                 .write = [&second](int choix) { second.comparaison = firstComparison + choix; },
                 .enabled = hasSecond});
    declareMonetaire(114, [this] {
        return std::vector{&fiche.CT_Constante1, &fiche.CT_Constante2};
    });
    declareMonetaire(115, [&second] { return std::vector{&second.gauche, &second.droite}; });
}

void FicheConstante::declareScale()
{
    std::vector<LigneBareme>& bareme = detail_.bareme;
    declareListeMemoire(
        *this, listeBareme, [&bareme] { return bareme.size(); },
        [this, &bareme](std::size_t row) {
            row_ = row;
            const QString lower = comparaisonComplementaire(fiche.CT_Operande1);
            const bool last = row + 1 == bareme.size();
            cells_[0] = row == 0 || lower.isEmpty()
                            ? QString()
                            : LibelleOperande(bareme[row - 1].seuil) + lower;
            if (!last || !lower.isEmpty())
                cells_[0] += LibelleOperande(fiche.CT_Constante2);
            cells_[0] += last ? QString() : LibelleOperateur(fiche.CT_Operande1);
        });
    bindGroup(203, [this, &bareme](int number) {
        if (row_ >= bareme.size())
            return ValueRef(noCell_);
        return ValueRef(number == 106 ? bareme[row_].seuil : bareme[row_].valeur);
    });
    onValidate(30, [this](FieldCall& call) { return commandeBareme(call); });
    onField(32, [this, &bareme](FieldCall& call) {
        if (row_ + 1 >= bareme.size())
            return call.displaying() ? Answer::Hidden : Answer::No;
        return saisitCelluleBareme(call, &LigneBareme::seuil);
    });
    onField(33,
            [this](FieldCall& call) { return saisitCelluleBareme(call, &LigneBareme::valeur); });
    declareMonetaire(117, [this, &bareme] {
        std::vector<Operand*> seuils = columnOf(bareme, &LigneBareme::seuil);
        seuils.push_back(&fiche.CT_Constante2);
        return seuils;
    });
    declareMonetaire(118, [&bareme] { return columnOf(bareme, &LigneBareme::valeur); });
}

// A new amount is money when the others of its column are.
Answer FicheConstante::saisitCelluleBareme(FieldCall& call, Operand LigneBareme::*colonne)
{
    const bool money = std::ranges::any_of(columnOf(detail_.bareme, colonne), isMoney) ||
                       (colonne == &LigneBareme::seuil && isMoney(&fiche.CT_Constante2));
    const Answer answer = saisitValeur(call);
    if (answer == Answer::YesRedisplay)
        markAsMoney(*call.value.operand(), money);
    return answer;
}

Answer FicheConstante::commandeBareme(FieldCall& call)
{
    std::vector<LigneBareme>& bareme = detail_.bareme;
    const int count = int(bareme.size());
    const int row = std::clamp(LigneCouranteMemoire - 1, 0, count - 1);
    if (call.command == Commande::Supprimer && count > DetailConstante::MinLignesBareme) {
        bareme.erase(bareme.begin() + row);
        bareme.back().seuil = {};
        LigneCouranteMemoire = std::min(row + 1, count - 1);
        return Answer::YesRedisplay;
    }
    const bool adds = call.command == Commande::Creer || call.command == commandeAjouterALaFin;
    if (!adds || count >= DetailConstante::MaxLignesBareme)
        return Answer::Yes;
    const int at = call.command == Commande::Creer ? row : count;
    bareme.insert(bareme.begin() + at, LigneBareme());
    // After an append, the row that was the last one now wants its threshold.
    LigneCouranteMemoire = std::min(at + 1, count);
    return Answer::YesRedisplay;
}

void FicheConstante::showDateForm()
{
    // The page of the screen for each category.
    constexpr std::array formes{0, 1, 0, 0, 0, 2, 3, 3, 3, 4, 5, 6, 7, 8, 0, 9};
    formeDate_ = formes[int(choixDate().categorie)];
}

void FicheConstante::changeChoixDate(ChoixDate choix)
{
    if (choix.categorie != choixDate().categorie)
        fiche.CT_Constante4 = {};
    int rang = 0;
    for (Operand* operande : {&fiche.CT_Constante1, &fiche.CT_Constante2, &fiche.CT_Constante3}) {
        if (!utiliseOperande(choix.categorie, ++rang))
            *operande = {};
    }
    fiche.CT_Operande1 = CST_G_CategorieDateVersType(choix);
    showDateForm();
}

void FicheConstante::declareDate()
{
    bind(groupeEcran, 39, formeDate_);
    derive(38, {.read = [this] { return int(choixDate().categorie); },
                .write = [this](int categorie) { changeChoixDate({CategorieDate(categorie)}); }});
    derive(36, {.read = [this] { return choixDate().sousChoix; },
                .write =
                    [this](int choix) {
                        changeChoixDate({choixDate().categorie, choix});
                    }});
    derive(37, {.read = [this] { return fiche.CT_Constante4.value() == 1; },
                .write = [this](int option) { fiche.CT_Constante4 = Operand::ofValue(option); }});

    const auto table = [this] {
        return fiche.CT_Operande2 == 0 ? QString() : QString::number(lowByte(fiche.CT_Operande2));
    };
    deriveText(28, table, [this](FieldCall& call) {
        const Answer answer =
            controleCodeParmi(call, NatureCode::TablePonderation, tablesDePonderation());
        if (accepts(answer))
            fiche.CT_Operande2 = call.value.text().toInt();
        return answer;
    });
    deriveText(128, [table] { return intituleDe(tablesDePonderation(), table()); });
}

} // namespace ravo
