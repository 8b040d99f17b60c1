#include "features/parameters/models/model_line.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/forms/decimals.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

enum Ecran { LigneBrut = 303, LigneCotisation = 304 };
enum Libelle { Calcule = 103, Totalise = 104 };
constexpr int groupeOperandes = 102;
constexpr int groupeOrigines = 104;
enum Champ { Operande = 7, Origine = 17 };

int screenOf(const LigneModele& ligne)
{
    return ligne.isCotisation() ? LigneCotisation : LigneBrut;
}

// Fields 1 to 12 of the two groups are the elements, and where each comes from.
class SaisieLigne : public ContexteStandard {
public:
    SaisieLigne(std::vector<LigneModele>& lignes, std::size_t& courante,
                std::function<void(const LigneModele&)> stored)
        : lignes_(lignes), courante_(courante), stored_(std::move(stored)),
          ligne_(lignes.at(courante))
    {
        bindGroup(groupeOperandes, [this](int numero) { return ValueRef(shown_.at(numero - 1)); });
        bindGroup(groupeOrigines, [this](int numero) { return ValueRef(origins_.at(numero - 1)); });
        bind(200, 1, titre_);
        onField(Operande, {.display = [this](FieldCall& call) { return state(elementOf(call)); },
                           .validate = [this](FieldCall& call) { return take(call); }});
        onField(Origine, [this](FieldCall& call) {
            return hides(state(elementOf(call))) ? Answer::Hidden : Answer::Yes;
        });
        declareSaving([this] { return changed_; },
                      [this] {
                          store();
                          return true;
                      });
        FIN_STD_DeclareCommande(Commande::Precedente, [this] { return step(lignes_.size() - 1); });
        FIN_STD_DeclareCommande(Commande::Suivante, [this] { return step(1); });
        readOnly_ = !stored_;
        show();
    }

private:
    static Element elementOf(const FieldCall& call) { return Element(call.field.CodeChamp - 1); }

    void show()
    {
        titre_ = QString("%1  %2")
                     .arg(int(ligne_.rubrique().RU_Rubrique))
                     .arg(ligne_.rubrique().RU_Intitule.text());
        for (int index = 0; index < LigneModele::elementCount; ++index) {
            const auto element = Element(index);
            const bool has = element != Element::Assiette && ligne_.counts(element);
            shown_[index] =
                has && !ligne_.isCalculated(element) ? ligne_.operande(element) : Operand();
            origins_[index] = has ? origin(element) : QString();
        }
    }

    QString origin(Element element) const
    {
        if (ligne_.isCalculated(element))
            return {};
        if (ligne_.donnee(element))
            return "Propre à ce modèle";
        const QString constante = intituleConstante(ligne_.operande(element));
        return constante.isEmpty() ? "Valeur de la rubrique" : constante;
    }

    // An amount that the formula calculates may still be given, and then prevails.
    Answer state(Element element) const
    {
        if (isAmount(element) && ligne_.rubrique().RU_Formule == FormuleTotal)
            return Answer::Totalled;
        return ligne_.counts(element) ? Answer::Yes : Answer::Hidden;
    }

    Answer take(FieldCall& call)
    {
        const bool givenBack = !call.zoom() && call.key == Qt::Key_Delete;
        if (!call.zoom() && !call.changed() && !(givenBack && ligne_.donnee(elementOf(call))))
            return Answer::Yes;
        if (!accepts(CST_ControleCodeConstante(call, CST_CodeHorsEdition)))
            return Answer::No;
        Operand& valeur = *call.value.operand();
        if (givenBack)
            valeur = {};
        else if (valeur.isCode())
            valeur.flags |= Operand::Entered;
        ligne_.set(elementOf(call), valeur);
        changed_ = true;
        show();
        valeur = shown_[int(elementOf(call))];
        return Answer::YesRedisplay;
    }

    void store()
    {
        if (std::exchange(changed_, false))
            stored_(lignes_[courante_] = ligne_);
    }

    ScreenAnswer step(std::size_t forward)
    {
        if (!mayLeave())
            return ScreenAnswer::Stay;
        changed_ = false;
        courante_ = (courante_ + forward) % lignes_.size();
        ligne_ = lignes_[courante_];
        show();
        if (ecran().NumeroEcran() != screenOf(ligne_))
            SUNT_ChangeEcranActif(screenOf(ligne_));
        return ScreenAnswer::RedisplayFirstField;
    }

    std::vector<LigneModele>& lignes_;
    std::size_t& courante_;
    std::function<void(const LigneModele&)> stored_;
    LigneModele ligne_;
    bool changed_ = false;
    QString titre_;
    std::array<Operand, LigneModele::elementCount> shown_;
    std::array<QString, LigneModele::elementCount> origins_;
};

} // namespace

LigneModele::LigneModele(const Class_BulletinModele& modele, const F_RUB& rubrique)
    : rubrique_(rubrique)
{
    for (int index = 0; index < elementCount; ++index) {
        if (const Operand* own = operandeDeModele(modele, rubrique, Element(index)))
            own_[index] = *own;
    }
}

Operand LigneModele::operande(Element element) const
{
    if (donnee(element))
        return own_[int(element)];
    Operand valeur = operandeDeRubrique(rubrique_, element);
    valeur.flags = Operand::Entered;
    return valeur;
}

void LigneModele::set(Element element, const Operand& valeur)
{
    own_[int(element)] = valeur.isEntered() ? valeur : Operand();
}

void LigneModele::storeIn(Class_BulletinModele& modele) const
{
    for (int index = 0; index < elementCount; ++index) {
        if (Operand* own = operandeDeModele(modele, rubrique_, Element(index)))
            *own = own_[index];
    }
    modele.markAllModified();
}

bool LigneModele::counts(Element element) const
{
    if (!isCotisation() && element > Element::MontantSalarial)
        return false;
    const bool salarial = donnee(Element::MontantSalarial);
    const bool patronal = !isCotisation() || donnee(Element::MontantPatronal);
    const bool used = formulaUses(rubrique_.RU_Formule, element);
    switch (element) {
    case Element::Nombre:
    case Element::Base:
        return used && !(salarial && patronal);
    case Element::TauxSalarial:
        return used && !salarial;
    case Element::TauxPatronal:
        return used && !patronal;
    default:
        return true;
    }
}

bool LigneModele::isCalculated(Element element) const
{
    const int formule = rubrique_.RU_Formule;
    return isAmount(element) &&
           (formule == FormuleTotal || (formule != FormuleMontant && !donnee(element)));
}

QString LigneModele::texte(Element element) const
{
    if (!counts(element))
        return {};
    if (isCalculated(element))
        return LibelleCodeC(rubrique_.RU_Formule == FormuleTotal ? Totalise : Calcule);
    const Operand valeur = operande(element);
    if (valeur.isCode())
        return valeur.code().text().trimmed();
    if (valeur.value() == 0 && !donnee(element))
        return {};
    const F_PAI& paie = parametresPaie();
    return formatAmount(valeur.value(),
                        isAmount(element)
                            ? paie.PP_NbDecimales_Montant
                            : decimalsNeeded(valeur.value(), 2, paie.PP_NbDecimales_Constante));
}

bool LigneModele::isAdapted() const
{
    return std::ranges::any_of(own_, &Operand::isEntered);
}

void LigneAffichee::bindIn(ContexteEcran& contexte, int groupe)
{
    contexte.bind(groupe, 1, rubrique_);
    contexte.bind(groupe, 2, intitule_);
    for (int element = 0; element < std::ssize(elements_); ++element)
        contexte.bind(groupe, 3 + element, elements_[element]);
    contexte.bind(groupe, 12, sens_);
    contexte.bind(groupe, 13, adaptee_);
}

void LigneAffichee::show(const LigneModele& ligne)
{
    rubrique_ = ligne.rubrique().RU_Rubrique;
    intitule_ = ligne.rubrique().RU_Intitule;
    for (int element = 0; element < std::ssize(elements_); ++element)
        elements_[element] = ligne.texte(Element(element));
    sens_ = ligne.rubrique().RU_gain ? "Gain" : "Retenue";
    adaptee_ = ligne.isAdapted() ? "Oui" : "";
}

std::vector<LigneModele> lignesDuModele(const Class_BulletinModele& modele)
{
    const std::set<int> presentes = rubriquesDuModele(modele);
    std::vector<LigneModele> lignes;
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), DonneIndexParcours(true))) {
        if (rubrique.RU_activite && presentes.contains(rubrique.RU_Rubrique))
            lignes.emplace_back(modele, rubrique);
    }
    return lignes;
}

void editLignes(std::vector<LigneModele>& lignes, std::size_t& courante,
                const std::function<void(const LigneModele&)>& stored)
{
    OuvreEcran(screenOf(lignes.at(courante)),
               std::make_shared<SaisieLigne>(lignes, courante, stored));
}

} // namespace ravo
