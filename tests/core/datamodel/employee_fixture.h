// An employee with payslip lines and cumuls, and what the base holds of him.
#pragma once

#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/runtime/dates.h"
#include "support/company/company_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {

using testing::ElementsAre;

class EmployeeTest : public CompanyTest {
protected:
    Class_BulletinSalarie& bulletin() { return Get_PBulletinSalarie(files()); }
    Class_CumulSalarie& cumuls() { return Get_PCumulSalarie(files()); }
    F_RENSSAL& fiche() { return *files().file<F_RENSSAL>(); }
    bool save() { return bool(ecrire_Sal_0(files(), fiche().SA_No_Salarie, LireSal::Tout)); }

    void setGain(int rubrique, double montant)
    {
        F_BNSSAL* ligne = BSal_x_Free_rub_sal<F_BNSSAL>(bulletin(), rubrique);
        ASSERT_TRUE(ligne);
        ligne->RB_Rub_.Sal_Active = 1;
        ligne->RB_Rub_.Valeur_MontantSal = montant;
        BSal_x_ecr_rub_sal(bulletin(), *ligne);
    }

    template <typename Line>
    void deactivate(int rubrique, auto body)
    {
        Line edited = *bulletin().LireLigne<Line>(rubrique);
        (edited.*body).Sal_Active = 0;
        ASSERT_TRUE(BSal_x_ecr_rub_sal(bulletin(), edited));
    }

    // Lines of both kinds, and cumuls in all five files.
    int hireWithLines(const QString& matricule)
    {
        const int numero = hire(matricule, "DUPONT", [](F_RENSSAL& f) {
            f.FP_Naissance_.Date = JourDepuisDate(14, 7, 1965);
        });
        setGain(20, 150);
        setGain(10, 2500);
        auto& cotisation = BSal_x_Free_rub_sal<F_COTSAL>(bulletin(), 3000)->CB_Rub_;
        cotisation.Sal_Active = 1;
        cotisation.Plafond = Operand::ofCode(u"PLAFOND");
        cotisation.Valeurs_.MontantPat = cotisation.Montantsal_.Annee = 12.5;
        CSAL_X_Free_Cum_sal(cumuls(), 10001)->VB_.ValeurCum_.Annee = 1;
        CSAL_X_Free_Cum2_Sal<F_CUM2SAL>(cumuls(), 262)->VC_Cumul_.ValeurAVerser = 2;
        CSAL_X_Free_Cum2_Sal<F_CUMPARTSAL>(cumuls(), 271)->PB_Cumul_.Verrouille = 3;
        CSAL_X_Free_Cum2_Sal<F_CUMCOMPTEURSAL>(cumuls(), 289)->VL_Cumul_.ResteAPrendre = 4;
        CSAL_X_Free_Cum2_Sal<F_CUMPLANANALYTIQUESAL>(cumuls(), 296)->PL_Cumul_.TotalDesHeures = 5;
        EXPECT_TRUE(save());
        return numero;
    }

    template <typename... Lines>
    static void appendLines(std::string& bytes, Class_BulletinRubrique& table)
    {
        const auto append = [&](const auto& lines) {
            for (const auto* line : lines)
                bytes.append(reinterpret_cast<const char*>(line) + 6, sizeof *line - 6);
        };
        (append(table.lignes<Lines>()), ...);
    }

    // The whole employee that a set holds, without record numbers.
    static std::string contentOf(TBaseF& set)
    {
        const RecordBytes record = set.file<F_RENSSAL>().data();
        std::string bytes(record.begin(), record.end());
        appendLines<F_BNSSAL, F_COTSAL>(bytes, Get_PBulletinSalarie(set));
        appendLines<F_CUMSAL, F_CUM2SAL, F_CUMPARTSAL, F_CUMCOMPTEURSAL, F_CUMPLANANALYTIQUESAL>(
            bytes, Get_PCumulSalarie(set));
        return bytes;
    }

    static std::string stored(int numero)
    {
        TBaseF set;
        LIRE_SAL(set, numero, LireSal::Tout);
        return contentOf(set);
    }

    std::vector<int> storedGains()
    {
        std::vector<int> codes;
        for (const F_BNSSAL& ligne : all<F_BNSSAL>())
            codes.push_back(ligne.RB_Numero);
        return codes;
    }
};

} // namespace ravo::test
