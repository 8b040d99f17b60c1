#include "core/payroll/constants/payslip_line.h"

#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_RUB.h"

#include <array>

namespace ravo {

namespace {

template <typename Field>
using Same = std::type_identity_t<Field>;

// Null stands for one that is not kept. A payslip asks for thousands: only that one is looked for.
template <typename Field>
Field* pick(Element element, Field* nombre, Same<Field>* base, Same<Field>* tauxSalarial,
            Same<Field>* montantSalarial, Same<Field>* tauxPatronal = nullptr,
            Same<Field>* montantPatronal = nullptr, Same<Field>* plafond = nullptr,
            Same<Field>* plancher = nullptr, Same<Field>* rapportTB = nullptr,
            Same<Field>* rapportTC = nullptr, Same<Field>* assiette = nullptr,
            Same<Field>* baseCotisation = nullptr)
{
    switch (element) {
    case Element::Nombre:
        return nombre;
    case Element::Base:
        return base;
    case Element::TauxSalarial:
        return tauxSalarial;
    case Element::MontantSalarial:
        return montantSalarial;
    case Element::TauxPatronal:
        return tauxPatronal;
    case Element::MontantPatronal:
        return montantPatronal;
    case Element::Plafond:
        return plafond;
    case Element::Plancher:
        return plancher;
    case Element::RapportTB:
        return rapportTB;
    case Element::RapportTC:
        return rapportTC;
    case Element::Assiette:
        return assiette;
    case Element::BaseCotisation:
        return baseCotisation;
    }
    return nullptr;
}

// For the groups that name the six elements of a contribution alike.
template <typename Group, typename Field>
Field* pickOfContribution(Element element, Group& six, Field* plafond, Field* plancher, Field* b,
                          Field* c, std::type_identity_t<Field>* assiette, Field* base)
{
    return pick<Field>(element, &six.Nombre, &six.BaseDeCalcul, &six.TauxSalarial, &six.MontantSal,
                       &six.TauxPat, &six.MontantPat, plafond, plancher, b, c, assiette, base);
}

template <typename Periods>
TotauxElement totalsOf(const Periods& periods)
{
    return {periods.Mois, periods.Trimestre, periods.Annee};
}

} // namespace

LigneBulletin::LigneBulletin(Class_BulletinSalarie& bulletin, const F_RUB& rubrique)
    : bulletin_(&bulletin)
{
    if (rubrique.RU_type == RubriqueCotisation)
        cotisation_ = BSal_x_Lire_rub_sal<F_COTSAL>(bulletin, rubrique.RU_Rubrique);
    else
        brut_ = BSal_x_Lire_rub_sal<F_BNSSAL>(bulletin, rubrique.RU_Rubrique);
}

bool LigneBulletin::estActive() const
{
    return brut_ ? brut_->RB_Rub_.Sal_Active : cotisation_ && cotisation_->CB_Rub_.Sal_Active;
}

bool LigneBulletin::estDuMois() const
{
    if (!estActive())
        return false;
    const Operand& montant = operande(Element::MontantSalarial);
    return !(estRepris(montant) && montant.flags & IndicateurElement::Ajoute);
}

bool LigneBulletin::has(Element element) const
{
    return *this && element >= Element::Nombre &&
           element <= (brut_ ? Element::MontantSalarial : Element::BaseCotisation);
}

Real& LigneBulletin::valeur(Element element) const
{
    if (brut_) {
        auto& l = brut_->RB_Rub_;
        return *pick(element, &l.Valeur_Nombre, &l.Valeur_BaseCalcul, &l.Valeur_TauxSal,
                     &l.Valeur_MontantSal);
    }
    auto& l = cotisation_->CB_Rub_;
    return *pickOfContribution(element, l.Valeurs_, &l.Plafond_.Intermediaire,
                               &l.Plancher_.Intermediaire, &l.RapportTB_.Intermediaire,
                               &l.RapportTC_.Intermediaire, &l.Assiette, &l.ValeurBase);
}

Operand& LigneBulletin::operande(Element element) const
{
    if (brut_) {
        auto& l = brut_->RB_Rub_;
        return *pick(element, &l.EltNombre, &l.Element_BaseDeCalcul, &l.Element_TauxSal,
                     &l.Element_MontantSal);
    }
    auto& l = cotisation_->CB_Rub_;
    return *pickOfContribution(element, l.Elements_, &l.Plafond, &l.Plancher, &l.RapportTB,
                               &l.RapportTC, nullptr, &l.Base);
}

Real& LigneBulletin::valeurEvenement(Element element) const
{
    if (brut_) {
        auto& l = brut_->RB_Rub_;
        return *pick(element, &l.Valeur_NombreEvt, &l.Valeur_BaseCalculEvt, &l.Valeur_TauxSalEvt,
                     &l.Valeur_MontantSalEvt);
    }
    auto& l = cotisation_->CB_Rub_;
    return *pickOfContribution(element, l.ValeursEvt_, &l.PlafondEvt, &l.PlancherEvt,
                               &l.RapportTBEvt, &l.RapportTCEvt, nullptr, &l.ValeurBaseEvt);
}

std::optional<TotauxElement> LigneBulletin::totaux(Element element) const
{
    if (brut_) {
        const auto& l = brut_->RB_Rub_;
        if (element != Element::MontantSalarial)
            return std::nullopt;
        return TotauxElement{l.Val_Monsal_Mois, l.Val_Monsal_Trim, l.Val_Monsal_annee};
    }
    const auto& l = cotisation_->CB_Rub_;
    switch (element) {
    case Element::Base:
        return totalsOf(l.Basecal_);
    case Element::MontantSalarial:
        return totalsOf(l.Montantsal_);
    case Element::MontantPatronal:
        return totalsOf(l.Montantpar_);
    case Element::Plafond:
        return totalsOf(l.Plafond_);
    case Element::Plancher:
        return totalsOf(l.Plancher_);
    case Element::RapportTB:
        return totalsOf(l.RapportTB_);
    case Element::RapportTC:
        return totalsOf(l.RapportTC_);
    default:
        return std::nullopt;
    }
}

void LigneBulletin::resetValues() const
{
    for (int index = 0; has(Element(index)); ++index) {
        const auto element = Element(index);
        if (element == Element::Assiette)
            continue;
        valeurEvenement(element) = 0;
        if (element != Element::BaseCotisation)
            valeur(element) = 0;
    }
}

bool LigneBulletin::forgetRepris() const
{
    bool changed = false;
    for (const Element element :
         {Element::Nombre, Element::Base, Element::MontantSalarial, Element::MontantPatronal}) {
        if (!has(element) || !estRepris(operande(element)))
            continue;
        if (operande(element).flags & IndicateurElement::Ajoute)
            (brut_ ? brut_->RB_Rub_.Sal_Active : cotisation_->CB_Rub_.Sal_Active) = 0;
        operande(element) = {};
        changed = true;
    }
    return changed;
}

bool LigneBulletin::store() const
{
    return brut_ ? BSal_x_ecr_rub_sal(*bulletin_, *brut_)
                 : BSal_x_ecr_rub_sal(*bulletin_, *cotisation_);
}

Operand& operandeDeRubrique(F_RUB& rubrique, Element element)
{
    return *pickOfContribution(element, rubrique.RU_Elements_, &rubrique.RU_plafond,
                               &rubrique.RU_plancher, &rubrique.RU_PlafondTB,
                               &rubrique.RU_PlafondTC, nullptr, &rubrique.RU_BaseCotisation);
}

const Operand& operandeDeRubrique(const F_RUB& rubrique, Element element)
{
    return operandeDeRubrique(const_cast<F_RUB&>(rubrique), element);
}

bool estLimitee(const F_RUB& rubrique)
{
    return rubrique.RU_type != RubriqueCotisation &&
           operandeDeRubrique(rubrique, Element::Plafond).flags & IndicateurElement::Limite;
}

OperandesDuModele::OperandesDuModele(const Class_BulletinModele* modele, const F_RUB& rubrique)
{
    if (modele && rubrique.RU_type == RubriqueCotisation)
        cotisation_ = modele->LireLigne<F_COTMOD>(rubrique.RU_Rubrique);
    else if (modele)
        brut_ = modele->LireLigne<F_BNSMOD>(rubrique.RU_Rubrique);
}

const Operand* OperandesDuModele::operande(Element element) const
{
    if (brut_) {
        const auto& l = brut_->RM_Rubrique_;
        return pick(element, &l.EltNombre, &l.EltBaseDeCalcul, &l.EltTauxSal, &l.EltMontantSal);
    }
    if (!cotisation_)
        return nullptr;
    const auto& l = cotisation_->CM_Rubrique_;
    return pickOfContribution(element, l.Elt, &l.Plafond, &l.Plancher, &l.RapportTB, &l.RapportTC,
                              nullptr, &l.Base);
}

const Operand* operandeDeModele(const Class_BulletinModele& modele, const F_RUB& rubrique,
                                Element element)
{
    return OperandesDuModele(&modele, rubrique).operande(element);
}

Operand* operandeDeModele(Class_BulletinModele& modele, const F_RUB& rubrique, Element element)
{
    return const_cast<Operand*>(operandeDeModele(std::as_const(modele), rubrique, element));
}

Real* valeurHistorique(F_HBNS& h, Element element)
{
    return pick(element, &h.HB_Nombre, &h.HB_Base, &h.HB_Taux, &h.HB_Montant);
}

Real* valeurHistorique(F_HCOT& h, Element element)
{
    return pick<Real>(element, &h.HC_Nombre, &h.HC_Base, &h.HC_Taux_Salarial,
                      &h.HC_Montant_Salarial, &h.HC_Taux_Patronal, &h.HC_Montant_Patronal,
                      &h.HC_.Plafond, &h.HC_.Plancher, &h.HC_.Rapport_TB, &h.HC_.Rapport_TC,
                      nullptr, &h.HC_.ValeurBase);
}

} // namespace ravo
