// The fields of values, chains, tests, scales and dates.
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/record/constant_record.h"
#include "features/parameters/constants/record/plain_chooser.h"
#include "toolkit/screens/lists/memory_rows.h"

#include <algorithm>

namespace ravo {
namespace {

enum Champ {
    Valeur = 20,
    ValeurDeLaSeconde = 23,
    Grille = 30,
    CelluleSeuil = 32,
    CelluleValeur = 33,
    ApresOperateurs = 74, // and the next two
};

constexpr int groupeBareme = 203;
constexpr int colonneSeuil = 106;
constexpr int listeBareme = 1;
constexpr int commandeAjouterALaFin = 213;
constexpr int longestCodeWithCondition = 8;

// The comparison fields count from the first comparison.
constexpr int firstComparison = int(Comparaison::Inferieur);

bool isMoney(const Operand* operande)
{
    return operande->flags & OperandeMonetaire;
}

std::vector<Operand*> columnOf(std::vector<LigneBareme>& bareme, Operand LigneBareme::*colonne)
{
    std::vector<Operand*> cells;
    for (LigneBareme& ligne : bareme)
        cells.push_back(&(ligne.*colonne));
    return cells;
}

// What the grid says before a row's own threshold: "100 <= BRUT <".
QString conditionDeLaLigne(const F_CST& c, const std::vector<LigneBareme>& bareme, std::size_t row)
{
    const QString lower = comparaisonComplementaire(c.CT_Operande1);
    const bool last = row + 1 == bareme.size();
    if (last && lower.isEmpty())
        return programText(u"CSTSIN");
    QString text =
        c.CT_Constante2.isCode() ? c.CT_Constante2.code().text() : programText(u"CSTTES");
    if (row > 0 && !lower.isEmpty())
        text.prepend(LibelleOperande(bareme[row - 1].seuil) + lower);
    return last ? text : text + LibelleOperateur(c.CT_Operande1);
}

std::vector<CodeEtIntitule> tablesDePonderation()
{
    TBaseF files;
    const auto file = files.add<F_PARFOR_GHR_TCOEF>();
    PARFOR_PrepareCleGHRTCOEF(*file, 0);
    std::vector<CodeEtIntitule> tables;
    for (const F_PARFOR_GHR_TCOEF& table : recordsOf(file, 1, &F_PARFOR_GHR_TCOEF::GP_TypeFiche))
        tables.push_back({QString::number(table.GP_IndiceFiche), table.GP_.Coef_.Libelle});
    return tables;
}

} // namespace

Answer FicheConstante::enterValeur(FieldCall& call)
{
    if (!call.validating() || !(call.zoom() || call.changed()))
        return Answer::Yes;
    if (!accepts(checkValeur(call, ouverture_.force, CST_CodeHorsEdition)))
        return Answer::No;
    Operand& valeur = *call.value.operand();
    markMonetaire(fiche, valeur, isMoney(&valeur));
    return Answer::YesRedisplay;
}

void FicheConstante::declareMonetaire(const QString& nom,
                                      std::function<std::vector<Operand*>()> operands)
{
    derive(nom, {.read = [=] { return std::ranges::any_of(operands(), isMoney); },
                 .write =
                     [=, this](int money) {
                         for (Operand* operande : operands())
                             markMonetaire(fiche, *operande, money);
                     },
                 .enabled =
                     [=, this] {
                         return std::ranges::any_of(operands(), [this](const Operand* operande) {
                             return canBeMonetaire(fiche, *operande);
                         });
                     }});
}

void FicheConstante::declareValues()
{
    onField(Valeur, [this](FieldCall& call) { return enterValeur(call); });

    int rang = 0;
    for (Operand* operande :
         {&fiche.CT_Constante1, &fiche.CT_Constante2, &fiche.CT_Constante3, &fiche.CT_Constante4}) {
        ++rang;
        deriveText(QString("intitule%1").arg(rang),
                   [operande] { return intituleConstante(*operande); });
        declareMonetaire(QString("monetaire%1").arg(rang),
                         [operande] { return std::vector{operande}; });
    }
}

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
        derive(QString("operateur%1").arg(rang + 1),
               {.read = [=] { return lowByte(*operateurs[rang]); },
                .write = write,
                .enabled = [=] { return rang == 0 || *operateurs[rang - 1] != 0; }});
        onField(ApresOperateurs + rang, [=, this](FieldCall& call) {
            return call.validating() || *operateurs[rang] != 0 ? enterValeur(call)
                                                               : Answer::Disabled;
        });
    }
}

void FicheConstante::declareTest()
{
    SecondeCondition& second = detail_.condition;
    derive("comparaison",
           {.read = [this] { return lowByte(fiche.CT_Operande1) - firstComparison; },
            .write = [this](int choix) { fiche.CT_Operande1 = firstComparison + choix; }});
    derive("connecteur", {.read = [this] { return lowByte(fiche.CT_Operande2); },
                          .write = [this](int liaison) { fiche.CT_Operande2 = liaison; },
                          .enabled =
                              [this] {
                                  return fiche.CT_Operande2 != 0 ||
                                         fiche.CT_Code.text().size() <= longestCodeWithCondition;
                              }});
    bind("secondeGauche", second.gauche);
    bind("secondeDroite", second.droite);
    const auto hasSecond = [this] { return fiche.CT_Operande2 != 0; };
    onField(ValeurDeLaSeconde, [=, this](FieldCall& call) {
        return call.validating() || hasSecond() ? enterValeur(call) : Answer::Disabled;
    });
    derive("secondeComparaison",
           {.read = [&second] { return second.comparaison - firstComparison; },
            .write = [&second](int choix) { second.comparaison = firstComparison + choix; },
            .enabled = hasSecond});
    declareMonetaire("conditionMonetaire", [this] {
        return std::vector{&fiche.CT_Constante1, &fiche.CT_Constante2};
    });
    declareMonetaire("secondeMonetaire", [&second] {
        return std::vector{&second.gauche, &second.droite};
    });
}

void FicheConstante::declareScale()
{
    std::vector<LigneBareme>& bareme = detail_.bareme;
    lignesBareme_ = &MemoryRows::declare(
        *this, listeBareme, [&bareme] { return int(bareme.size()); },
        [this, &bareme](std::size_t row) {
            row_ = row;
            cells_[0] = conditionDeLaLigne(fiche, bareme, row);
        });
    bindGroup(groupeBareme, [this, &bareme](int number) {
        if (row_ >= bareme.size())
            return ValueRef(noCell_);
        return ValueRef(number == colonneSeuil ? bareme[row_].seuil : bareme[row_].valeur);
    });
    onValidate(Grille, [this](FieldCall& call) { return commandeBareme(call); });
    onField(CelluleSeuil, [this, &bareme](FieldCall& call) {
        if (row_ + 1 >= bareme.size())
            return call.displaying() ? Answer::Hidden : Answer::No;
        return enterCelluleBareme(call, &LigneBareme::seuil);
    });
    onField(CelluleValeur,
            [this](FieldCall& call) { return enterCelluleBareme(call, &LigneBareme::valeur); });
    declareMonetaire("seuilsMonetaires", [this, &bareme] {
        std::vector<Operand*> seuils = columnOf(bareme, &LigneBareme::seuil);
        seuils.push_back(&fiche.CT_Constante2);
        return seuils;
    });
    declareMonetaire("valeursMonetaires",
                     [&bareme] { return columnOf(bareme, &LigneBareme::valeur); });
}

// A new amount is money when the others of its column are.
Answer FicheConstante::enterCelluleBareme(FieldCall& call, Operand LigneBareme::*colonne)
{
    const bool money = std::ranges::any_of(columnOf(detail_.bareme, colonne), isMoney) ||
                       (colonne == &LigneBareme::seuil && isMoney(&fiche.CT_Constante2));
    const Answer answer = enterValeur(call);
    if (answer == Answer::YesRedisplay)
        markMonetaire(fiche, *call.value.operand(), money);
    return answer;
}

Answer FicheConstante::commandeBareme(FieldCall& call)
{
    std::vector<LigneBareme>& bareme = detail_.bareme;
    const int count = int(bareme.size());
    const int row = std::clamp(lignesBareme_->current(), 0, count - 1);
    if (call.command == Commande::Supprimer && count > DetailConstante::MinLignesBareme) {
        bareme.erase(bareme.begin() + row);
        bareme.back().seuil = {};
        lignesBareme_->select(row);
        return Answer::YesRedisplay;
    }
    const bool adds = call.command == Commande::Creer || call.command == commandeAjouterALaFin;
    if (!adds || count >= DetailConstante::MaxLignesBareme)
        return Answer::Yes;
    const int at = call.command == Commande::Creer ? row : count;
    bareme.insert(bareme.begin() + at, LigneBareme());
    // After an append, the row that was the last one now wants its threshold.
    lignesBareme_->select(std::min(at, count - 1));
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
    bind("formeDate", formeDate_);
    derive("categorieDate",
           {.read = [this] { return int(choixDate().categorie); },
            .write = [this](int categorie) { changeChoixDate({CategorieDate(categorie)}); }});
    derive("sousChoixDate", {.read = [this] { return choixDate().sousChoix; },
                             .write =
                                 [this](int choix) {
                                     changeChoixDate({choixDate().categorie, choix});
                                 }});
    derive("optionDate",
           {.read = [this] { return fiche.CT_Constante4.value() == 1; },
            .write = [this](int option) { fiche.CT_Constante4 = Operand::ofValue(option); }});

    const auto table = [this] {
        return fiche.CT_Operande2 == 0 ? QString() : QString::number(lowByte(fiche.CT_Operande2));
    };
    deriveText("ponderation", table, [this](FieldCall& call) {
        const Answer answer =
            checkCodeParmi(call, NatureCode::TablePonderation, tablesDePonderation());
        if (accepts(answer))
            fiche.CT_Operande2 = call.value.text().toInt();
        return answer;
    });
    deriveText("intitulePonderation",
               [table] { return intituleDe(tablesDePonderation(), table()); });
}

} // namespace ravo
