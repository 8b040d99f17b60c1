#include "core/payroll/events/values_by_contract.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <array>
#include <map>
#include <memory>
#include <numeric>
#include <string_view>

namespace ravo {
namespace {

// By what each contract counts.
enum class Poids {
    DuContrat, // added up, as its salary and its hours are: the parts may not make a month
    Paye,      // its salary, less what its absences take
    Absences,
    Jours,
    JoursATempsPartiel,
    Dernier // the last one alone
};

struct Valeur {
    std::string_view constante;
    Poids poids;
    std::array<std::string_view, 2> fois = {}; // what it is multiplied by on its line
};

constexpr Valeur valeurs[] = {
    {"HSC_TOTAL", Poids::DuContrat},
    {"HSC_HEURES", Poids::Paye},
    {"HSC_TAUX", Poids::Paye, {"HSC_HEURES"}},
    {"HSC_PRIX_T", Poids::Paye, {"HSC_HEURES", "HSC_TAUX"}},
    {"HSC_NB_MAJ", Poids::Paye},
    {"HSC_TX_MAJ", Poids::Paye, {"HSC_NB_MAJ"}},
    {"HSC_MAJ_PX", Poids::Paye, {"HSC_NB_MAJ", "HSC_TX_MAJ"}},
    {"RG_H_SALAI", Poids::Absences},
    {"PLAF_MOIS", Poids::Jours},
    {"APP_TEMPS", Poids::Jours},
    {"HC_LIMITE", Poids::JoursATempsPartiel},
    // A departure pays leave by what he would have had since (L3141-24).
    {"CP_TX_CONT", Poids::Dernier},
};

QString codeDe(std::string_view constante)
{
    return QString::fromLatin1(constante.data(), qsizetype(constante.size()));
}

double nombreDeJours(Periode jours)
{
    return daysBetween(jours.debut, jours.fin) + 1;
}

class Contrats {
public:
    Contrats(ContexteEvaluation& contexte, std::vector<ContratDuJour> contrats)
        : contexte_(contexte), contrats_(std::move(contrats)), parts_(partsDuBulletin(contexte))
    {
        for (const Valeur& valeur : valeurs)
            constantes_.push_back(contexte.donnees->BSEL_D_LitConstante(codeDe(valeur.constante)));
    }

    std::optional<double> operator()(const F_CST& constante)
    {
        const auto found = std::ranges::find(constantes_, &constante);
        if (found == constantes_.end())
            return std::nullopt;
        const Valeur& valeur = valeurs[found - constantes_.begin()];
        // The items that pay him may have no amounts yet.
        if (valeur.poids == Poids::Paye || valeur.poids == Poids::Absences)
            return moyenne(valeur);
        const auto [known, isNew] = connues_.try_emplace(&constante);
        if (isNew)
            known->second = moyenne(valeur);
        return known->second;
    }

private:
    std::optional<double> moyenne(const Valeur& valeur)
    {
        const std::vector<double> poids = poidsDe(valeur.poids);
        double somme = 0, tous = 0;
        for (std::size_t rank = 0; rank < contrats_.size(); ++rank) {
            if (poids[rank] == 0)
                continue;
            double sien = poids[rank];
            const double value = sousLeContrat(contexte_, contrats_[rank], [&] {
                for (const std::string_view autre : valeur.fois) {
                    if (!autre.empty())
                        sien *= valueOrZero(contexte_, codeDe(autre));
                }
                return valueOrZero(contexte_, codeDe(valeur.constante));
            });
            somme += sien * value;
            tous += sien;
        }
        if (valeur.poids == Poids::DuContrat)
            tous = 1;
        return tous == 0 ? std::nullopt : std::optional(somme / tous);
    }

    std::vector<double> poidsDe(Poids poids)
    {
        if (poids == Poids::Paye)
            return payes();
        if (poids == Poids::Absences)
            return absences();
        if (poids == Poids::DuContrat)
            return parts_;
        if (poids == Poids::Dernier) {
            std::vector<double> dernier(contrats_.size());
            dernier.back() = 1;
            return dernier;
        }
        std::vector<double> jours;
        for (const ContratDuJour& contrat : contrats_) {
            const bool counts =
                poids == Poids::Jours || estATempsPartiel(contexte_, contrat.heures);
            jours.push_back(counts ? nombreDeJours(joursDe(contrat)) : 0);
        }
        return jours;
    }

    Periode joursDe(const ContratDuJour& contrat) const
    {
        const Periode bulletin = joursDuBulletin(contexte_);
        return {std::max(contrat.jours.debut, bulletin.debut),
                std::min(contrat.jours.fin, bulletin.fin)};
    }

    // The salary that is kept in an illness goes to the absences that it makes up for.
    std::vector<double> payes()
    {
        std::vector<double> salaires = parts_;
        for (std::size_t rank = 0; rank < contrats_.size(); ++rank) {
            const ContratDuJour& contrat = contrats_[rank];
            salaires[rank] *=
                contrat.salaire != 0 ? contrat.salaire : contrat.heures * contrat.tauxHoraire;
        }
        const double tous = std::accumulate(salaires.begin(), salaires.end(), 0.0);
        const F_RUB* base = contexte_.donnees->rubrique(Rubrique::SalaireDeBase);
        const double salaire =
            base ? LigneBulletin(*contexte_.bulletin, *base).valeur(Element::MontantSalarial).get()
                 : 0;
        const double perdu = salaire - valueOrZero(contexte_, "HSC_PAYE");
        if (tous == 0 || salaire == 0 || perdu == 0)
            return salaires;
        const std::vector<double>& siennes = absences();
        const double toutes = std::accumulate(siennes.begin(), siennes.end(), 0.0);
        for (std::size_t rank = 0; rank < salaires.size(); ++rank) {
            salaires[rank] *= salaire / tous;
            salaires[rank] -= toutes == 0 ? 0 : perdu * siennes[rank] / toutes;
        }
        return salaires;
    }

    // What they cost.
    const std::vector<double>& absences()
    {
        for (std::size_t rank = absences_.size(); rank < contrats_.size(); ++rank) {
            const Periode siens = joursDe(contrats_[rank]);
            absences_.push_back(heuresRetenues(contexte_, siens) *
                                prixDeLHeure(contexte_, siens.debut));
        }
        return absences_;
    }

    ContexteEvaluation& contexte_;
    const std::vector<ContratDuJour> contrats_;
    const std::vector<double> parts_;
    std::vector<const F_CST*> constantes_; // as `valeurs` has them
    std::vector<double> absences_;
    std::map<const F_CST*, std::optional<double>> connues_;
};

} // namespace

void suisLesContrats(ContexteEvaluation& contexte)
{
    contexte.selonLesContrats = {};
    std::vector<ContratDuJour> contrats = contratsDuBulletin(contexte);
    if (contrats.empty())
        return;
    contexte.selonLesContrats = [valeurs =
                                     std::make_shared<Contrats>(contexte, std::move(contrats))](
                                    const F_CST& constante) { return (*valeurs)(constante); };
}

} // namespace ravo
