// The lines and the cumuls. The absences are in absence_grid.cpp.
#include "features/payslips/entry/payslip_grids.h"

#include "core/database/company/bases.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/parameters/items/items.h"
#include "features/payslips/entry/line_screen.h"
#include "toolkit/fields/constant_values.h"
#include "toolkit/fields/grids/list_grid.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/look/colours.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int listeLignes = 1;
constexpr int groupeLignes = 210;
constexpr int champCellule = 31;
constexpr int champGrille = 30;

constexpr int listeVariables = 2;
constexpr int groupeVariables = 211;
constexpr int champVariable = 41;
constexpr int champResultat = 42;

} // namespace

// --- Lines

GrilleLignes::GrilleLignes(ContexteStandard& contexte, BulletinEnSaisie& bulletin,
                           ChiffresDuBulletin& chiffres)
    : contexte_(contexte), bulletin_(bulletin), chiffres_(chiffres),
      rows_(
          contexte, listeLignes, [this] { return int(bulletin_.rubriques().size()); },
          [this](int row) { load(bulletin_.rubriques()[row]); })
{
    contexte.bind(groupeLignes, 1, code_);
    contexte.bind(groupeLignes, 2, intitule_);
    for (int colonne = Nombre; colonne < Fin; ++colonne)
        contexte.bind(groupeLignes, colonne, valeurs_[colonne - Nombre]);

    // Of some eighty lines a month uses twenty: the others stand back.
    for (const FieldKey& title : {FieldKey::value(code_), FieldKey::value(intitule_)})
        contexte.onField(title, {.display = [this](FieldCall& call) {
                             if (idle_)
                                 ColoreCellule(call.field, {}, Colour::disabledText);
                             return Answer::Yes;
                         }});

    const auto mayEnter = [this](FieldCall& call) {
        return yesIf(elementDe(call.field.CodeChamp).has_value());
    };
    contexte.onField(champCellule,
                     {.display = [this](FieldCall& call) { return showCell(call); },
                      .enter = mayEnter,
                      .validate = [this](FieldCall& call) { return validateCell(call); }});
    contexte.onValidate(champGrille, [this](FieldCall& call) {
        const bool opened = call.command == Commande::Modifier && detaille() != ScreenAnswer::Stay;
        return opened ? Answer::YesRedisplay : Answer::Yes;
    });
    contexte.FIN_STD_DeclareCommande(CommandeGrille::AjouterRubrique, [this] { return add(); });
    contexte.FIN_STD_DeclareCommande(CommandeGrille::RetirerRubrique, [this] { return remove(); });
    contexte.FIN_STD_DeclareCommande(CommandeGrille::DetailRubrique, [this] { return detaille(); });
}

const F_RUB* GrilleLignes::rubriqueCourante() const
{
    return rows_.hasCurrent() ? &bulletin_.rubriques()[rows_.current()] : nullptr;
}

// None for a cell that this line leaves blank.
std::optional<Element> GrilleLignes::elementDe(int colonne) const
{
    constexpr std::array elements{Element::Nombre,          Element::Base,
                                  Element::TauxSalarial,    Element::MontantSalarial,
                                  Element::MontantSalarial, Element::TauxPatronal,
                                  Element::MontantPatronal};
    const F_RUB* rubrique = rubriqueCourante();
    if (!rubrique || colonne == (rubrique->RU_gain ? Retenue : Gain))
        return std::nullopt;
    const Element element = elements[colonne - Colonne::Nombre];
    if (!elementSaisissable(*rubrique, bulletin_.ligne(*rubrique), element))
        return std::nullopt;
    return element;
}

void GrilleLignes::load(const F_RUB& rubrique)
{
    code_ = rubrique.RU_Rubrique;
    valeurs_ = {};
    for (int colonne = Nombre; colonne < Fin; ++colonne) {
        if (const std::optional<Element> element = elementDe(colonne))
            valeurs_[colonne - Nombre] = chiffres_.valeur(rubrique, *element);
    }
    if (rubrique.RU_Formule == FormuleTotal) {
        valeurs_[(rubrique.RU_gain ? Gain : Retenue) - Nombre] =
            chiffres_.valeur(rubrique, Element::MontantSalarial);
        valeurs_[MontantPatronal - Nombre] = chiffres_.valeur(rubrique, Element::MontantPatronal);
    }
    idle_ = isIdle();
    intitule_ = titreDe(rubrique);
}

QString GrilleLignes::titreDe(const F_RUB& rubrique) const
{
    QString titre = rubrique.RU_Intitule;
    if (estHorsDesTotaux(rubrique) &&
        (valeurs_[Gain - Nombre] != 0 || valeurs_[Retenue - Nombre] != 0))
        titre += " *"; // as in the payroll ledger
    const CommentaireRubrique commentaire = bulletin_.commentaire(code_);
    if (commentaire.isEmpty())
        return titre;
    const QString texte = commentaire.lignes[0].text() + ' ' + commentaire.lignes[1].text();
    return titre + " — " + texte.trimmed();
}

bool GrilleLignes::isIdle() const
{
    const auto isZero = [this](Colonne colonne) { return valeurs_[colonne - Nombre] == 0; };
    const auto entered = [this](Colonne colonne) {
        const std::optional<Element> element = elementDe(colonne);
        return element && bulletin_.saisi(*rubriqueCourante(), *element).isEntered();
    };
    return std::ranges::all_of(std::array{Gain, Retenue, MontantPatronal}, isZero) &&
           std::ranges::none_of(
               std::array{Nombre, Base, Taux, Gain, Retenue, TauxPatronal, MontantPatronal},
               entered);
}

Answer GrilleLignes::showCell(FieldCall& call)
{
    const std::optional<Element> element = elementDe(call.field.CodeChamp);
    const QColor text = idle_ ? Colour::disabledText : QColor();
    const Operand saisi = element ? bulletin_.saisi(*rubriqueCourante(), *element) : Operand();
    if (!element) {
        ColoreCellule(call.field, Colour::disabledField, text);
    } else if (saisi.isEntered() && !estPropose(saisi)) {
        ColoreCellule(call.field, Colour::notice);
        return Answer::Highlighted;
    } else {
        const bool closed = bulletin_.variable(*rubriqueCourante(), *element).fermee;
        ColoreCellule(call.field, closed ? Colour::disabledField : QColor(), text);
    }
    return yesIf(call.value.number() != 0);
}

// Emptying a cell gives it back to the calculation, whereas a typed 0 stands.
Answer GrilleLignes::validateCell(FieldCall& call)
{
    const std::optional<Element> element = elementDe(call.field.CodeChamp);
    const bool emptied = call.key == Qt::Key_Delete;
    if (!element || !(emptied || call.changed()))
        return Answer::Yes;
    const VariableDuNombre source = bulletin_.variable(*rubriqueCourante(), *element);
    if (!emptied && refuseNombre(source))
        return Answer::No;
    std::optional<double> evenements;
    if (source.constante)
        evenements = chiffres_.cumul(source.constante->CT_Operande1).VB_.ValeurEvt;
    bulletin_.enter(*rubriqueCourante(), *element,
                    emptied ? Operand() : Operand::ofValue(call.value.number(), Operand::Entered),
                    evenements);
    rows_.reload();
    call.value.setNumber(call.field.donnee.number());
    return Answer::YesRedisplay;
}

ScreenAnswer GrilleLignes::add()
{
    const auto absente = [this](const F_RUB& rubrique) {
        return rubrique.RU_activite && !bulletin_.ligne(rubrique).estActive();
    };
    EnsembleMarques choisies;
    if (!ChoisitChamp({.filtre = absente, .marques = &choisies}))
        return ScreenAnswer::Stay;
    std::set<int> ajoutees;
    const auto rubrique = openFile<F_RUB>();
    for (PositionMarque at = 0; SELECT_LitSuivant(at, rubrique, &choisies);) {
        if (!absente(*rubrique))
            continue;
        if (!addToBulletin(bulletin_, *rubrique))
            break;
        ajoutees.insert(rubrique->RU_Rubrique);
    }
    if (ajoutees.empty())
        return ScreenAnswer::Stay;
    const auto& all = bulletin_.rubriques();
    const auto isNew = [&](const F_RUB& r) { return ajoutees.contains(r.RU_Rubrique); };
    rows_.select(int(std::ranges::find_if(all, isNew) - all.begin()));
    return ScreenAnswer::Redisplay;
}

ScreenAnswer GrilleLignes::remove()
{
    if (!rubriqueCourante())
        return ScreenAnswer::Stay;
    const F_RUB rubrique = *rubriqueCourante();
    const QString question = programText(u"BSRETI").arg(rubrique.RU_Intitule.text());
    if (MAIN_AfficheBoite(Boite::Question, question) != Reponse::Oui)
        return ScreenAnswer::Stay;
    bulletin_.removeRubrique(rubrique);
    return ScreenAnswer::Redisplay;
}

ScreenAnswer GrilleLignes::detaille()
{
    const int row = rows_.current();
    const F_RUB* rubrique = rubriqueCourante();
    if (rubrique && contexte_.readOnly())
        consulteLigne(bulletin_, *rubrique);
    if (!rubrique || !contexte_.FIN_STD_FicheModifiable() || !editLigne(bulletin_, *rubrique))
        return ScreenAnswer::Stay;
    rows_.select(row);
    return ScreenAnswer::Redisplay;
}

// --- Cumuls

GrilleVariables::GrilleVariables(ContexteStandard& contexte, BulletinEnSaisie& bulletin,
                                 ChiffresDuBulletin& chiffres)
    : bulletin_(bulletin), chiffres_(chiffres),
      rows_(
          contexte, listeVariables, [this] { return int(bulletin_.variables().size()); },
          [this](int row) { load(row); })
{
    contexte.bind(groupeVariables, 1, groupe_);
    contexte.bind(groupeVariables, 3, constante_.CT_Intitule);
    contexte.bind(groupeVariables, 4, cumul_.VB_.ElementCum);
    contexte.bind(groupeVariables, 5, cumul_.VB_.ValeurEvt);
    contexte.bind(groupeVariables, 6, cumul_.VB_.ValeurCum_.Intermediaire);
    contexte.bind(groupeVariables, 7, cumul_.VB_.ValeurCum_.Annee);

    contexte.onField(champVariable,
                     {.display = [this](FieldCall& call) { return showEntered(call); },
                      .validate = [this](FieldCall& call) { return validate(call); }});
    contexte.onField(champResultat,
                     {.display = [](FieldCall& call) { return yesIf(call.value.number() != 0); }});
}

void GrilleVariables::load(int row)
{
    const auto& variables = bulletin_.variables();
    const bool startsGroup = row == 0 || variables[row - 1].groupe != variables[row].groupe;
    groupe_ = startsGroup ? variables[row].groupe : QString();
    constante_ = variables[row].constante;
    cumul_ = chiffres_.cumul(constante_.CT_Operande1);
    cumul_.VB_.ElementCum = bulletin_.cumul(constante_.CT_Operande1).VB_.ElementCum;
}

Answer GrilleVariables::showEntered(FieldCall& call)
{
    const Operand& saisi = cumul_.VB_.ElementCum;
    if (!saisi.isCode())
        return saisi.value() != 0 ? Answer::Highlighted : Answer::No;
    if (chiffres_.etat() != ChiffresDuBulletin::Etat::Perimes)
        montreValeurConnue(call.field, cumul_.VB_.ValeurCum_.Intermediaire - cumul_.VB_.ValeurEvt);
    return Answer::Yes;
}

Answer GrilleVariables::validate(FieldCall& call)
{
    if (call.key == Qt::Key_Delete) {
        if (!bulletin_.giveBackCumul(constante_))
            return Answer::No;
        rows_.reload();
        *call.value.operand() = cumul_.VB_.ElementCum;
        return Answer::YesRedisplay;
    }
    if (!call.changed() && !call.zoom())
        return Answer::Yes;
    const int numero = constante_.CT_Operande1;
    if (!accepts(CST_ControleCodeConstante(call)))
        return Answer::No;
    if (call.changed() && !bulletin_.enterOneCumul(numero, *call.value.operand()))
        return Answer::No;
    return Answer::YesRedisplay;
}

} // namespace ravo
