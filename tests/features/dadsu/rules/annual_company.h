// The sample company's year 2026, ready to be declared, and what its payslips paid.
#pragma once

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "features/dadsu/rules/generation/generator.h"
#include "support/core/recorded_interaction.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {

inline TParamGenerationDADSU yearToDeclare()
{
    TParamGenerationDADSU parametres;
    parametres.entete = enteteDeLaSociete();
    parametres.logiciel = "Ravo";
    parametres.editeur = "Ravo";
    parametres.version = "1.0";
    parametres.versionNorme = "02";
    parametres.norme = "V08R10";
    parametres.numeroNorme = "01";
    parametres.etablissement = "   1";
    parametres.typePeriode = 1;
    parametres.debut = JourDepuisDate(1, 1, 2026);
    parametres.fin = JourDepuisDate(31, 12, 2026);
    parametres.libelle = "Annuelle 2026";
    parametres.avecHonoraires = 1;
    return parametres;
}

enum Paid { Gross, Capped, Csg, TaxableNet, Benefits, Overtime, Expenses, PaidKinds };

// By matricule, straight from the payslips' history.
inline std::map<QString, std::array<double, PaidKinds>> paidInTheYear()
{
    std::map<QString, std::array<double, PaidKinds>> paid;
    const auto add = [&paid]<typename R>(const R& record, const std::map<int, Paid>& kinds,
                                         int number, double value) {
        if (const auto kind = kinds.find(number); kind != kinds.end())
            paid[record.SA_Matricule][kind->second] += value;
    };
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1))
        add(each,
            {{Cumul::Brut, Gross},
             {Cumul::NetImposable, TaxableNet},
             {Cumul::AvantagesEnNature, Benefits}},
            each.HU_Constante, each.HU_ValeurCumul);
    for (const F_HCOT& each : records(openFile<F_HCOT>(), 1))
        add(each, {{2200, Capped}, {7100, Csg}, {7120, Csg}}, each.HC_Rubrique, each.HC_Base);
    for (const F_HBNS& each : records(openFile<F_HBNS>(), 1))
        add(each, {{200, Overtime}, {210, Overtime}, {8100, Expenses}}, each.HB_Rubrique,
            each.HB_Montant);
    return paid;
}

class AnnualCompany : public ::testing::Test {
protected:
    int generate(const TParamGenerationDADSU& parametres) const
    {
        return Generateur(parametres, das).generate();
    }

    template <DictionaryRecord R>
    std::vector<R> all(int index = 1) const
    {
        std::vector<R> found;
        for (const R& record : records(das.fichier<R>(), index))
            found.push_back(record);
        return found;
    }

    RecordedInteraction user;
    const OpenSample sample{SampleCompany::Annual};
    const BaseDADSU das{GSOC_CheminBase()};
};

} // namespace ravo::test
