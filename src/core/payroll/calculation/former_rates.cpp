#include "core/payroll/calculation/former_rates.h"

#include "core/database/company/bases.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"

namespace ravo {
namespace {

// Both shares of a contribution, by their rates or, without any, their amounts.
using Tarif = std::pair<double, double>;

// None for a reduction, whose amount is everybody's own.
std::optional<Tarif> tarifDe(const std::function<double(Element)>& valeur)
{
    const Tarif taux(valeur(Element::TauxSalarial), valeur(Element::TauxPatronal));
    const Tarif montants(valeur(Element::MontantSalarial), valeur(Element::MontantPatronal));
    if (montants == Tarif() || montants.first < 0 || montants.second < 0)
        return std::nullopt;
    return taux != Tarif() ? taux : montants;
}

// What the closed payslips of a month had.
class ValeursDuMois {
public:
    ValeursDuMois(ContexteEvaluation& contexte, Periode mois, const QStringList& changed)
        : contexte_(contexte),
          smicDeLaReduction_(contexte.donnees->BSEL_D_LitConstante("SMIC_REDUC") ? "SMIC_REDUC"
                                                                                 : "SMIC")
    {
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            HistoriqueDePaie paie;
            paie.read(salarie, mois);
            for (const BulletinPaye& bulletin : paie.bulletins()) {
                if (!bulletin.ouvert)
                    add(bulletin);
            }
        }
        plafond_ |= any_ && !changed.contains("PLAFOND");
        smic_ |= any_ && !changed.contains(smicDeLaReduction_);
    }

    bool haveAll() const { return plafond_ && smic_; }
    bool have(int rubrique, const Tarif& tarif) const
    {
        const auto known = tarifs_.find(rubrique);
        return known == tarifs_.end() || known->second.contains(tarif);
    }

private:
    // Of somebody who was there all the month, the ceiling is whole, and so are his hours.
    void add(const BulletinPaye& bulletin)
    {
        constexpr double rounding = 0.02;
        any_ = true;
        const auto cumul = [&](int numero) {
            const auto known = bulletin.cumuls.find(numero);
            return known == bulletin.cumuls.end() ? 0 : known->second;
        };
        const auto cumulNomme = [&](const char* code) {
            const F_CST* constante = contexte_.donnees->BSEL_D_LitConstante(code);
            return constante ? cumul(constante->CT_Operande1) : 0;
        };
        const auto value = [&](const QString& code) {
            return CALCCST_CalculUneConstante(contexte_, Operand::ofCode(code));
        };
        plafond_ |= std::abs(cumul(Cumul::PlafondSalarie) - value("PLAFOND")) < rounding;
        smic_ |= std::abs(cumulNomme("RG_SMICS") -
                          cumulNomme("RG_H_VUES") * value(smicDeLaReduction_)) < rounding;
        for (const LignePayee& ligne : bulletin.lignes) {
            const auto tarif =
                tarifDe([&](Element element) { return ligne.valeurs[std::size_t(element)]; });
            if (ligne.cotisation && tarif)
                tarifs_[ligne.rubrique].insert(*tarif);
        }
    }

    ContexteEvaluation& contexte_;
    const QString smicDeLaReduction_; // older plans have one minimum wage
    bool any_ = false, plafond_ = false, smic_ = false;
    std::map<int, std::set<Tarif>> tarifs_;
};

} // namespace

bool estAuxTauxDuMois(ContexteEvaluation& contexte, Periode mois, const QStringList& changed)
{
    const ValeursDuMois valeurs(contexte, mois, changed);
    return valeurs.haveAll() &&
           std::ranges::all_of(contexte.donnees->rubriquesActives(), [&](const F_RUB* rubrique) {
               const LigneBulletin ligne(*contexte.bulletin, *rubrique);
               if (rubrique->RU_type != RubriqueCotisation || !ligne.estActive() ||
                   ligne.operande(Element::MontantSalarial).isEntered())
                   return true;
               const auto tarif = tarifDe([&](Element element) {
                   return ligne.has(element) ? double(ligne.valeur(element)) : 0;
               });
               return !tarif || valeurs.have(rubrique->RU_Rubrique, *tarif);
           });
}

} // namespace ravo
