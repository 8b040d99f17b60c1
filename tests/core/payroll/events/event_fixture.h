// An employee who is paid 20 an hour in January 2026, and what the tests of events set up for him.
#pragma once

#include "core/datamodel/records/F_AXE.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/event_run.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {

// Of January 2026, whose 5th is a Monday.
inline DayNumber jan(int jour)
{
    return JourDepuisDate(jour, 1, 2026);
}

class Events : public MonthTest {
protected:
    Events() { hirePaid("1", 3033.40); } // 20 an hour

    void changeSheet(const std::function<void(ParametresTemps&)>& change)
    {
        change(SocieteCourante->DonneParforGHR()->PG_.GHR_ParametresGeneraux);
        ASSERT_TRUE(SocieteCourante->DonneParforGHR().Sauve());
    }

    void defineNature(const QString& code, const std::function<void(F_GHR&)>& fill = {})
    {
        create<F_GHR>([&](F_GHR& nature) {
            nature.NE_Code = code;
            if (fill)
                fill(nature);
        });
    }

    F_ACUMULERGHR feedItem(const QString& nature, int rubrique, Element element, int operation)
    {
        return create<F_ACUMULERGHR>([&](F_ACUMULERGHR& cible) {
            PrepareCleNatureACumuler(cible, nature, VersRubrique, rubrique, 0);
            cible.ACG_Element = int(element);
            cible.ACG_Operation = Byte(operation);
        });
    }

    BilanEvenements run(DemandeEvenements demande)
    {
        demande.periode = {jan(1), jan(31)};
        ContexteEvaluation contexte(owner(), &lot);
        EVT_InitContexteEvaluation(contexte, jan(31), demande.periode);
        return EVT_TraiteEvenementsSalarie(contexte, demande);
    }

    // The lines of the run's report, each after its kind.
    QStringList reportOf(const DemandeEvenements& demande)
    {
        QStringList report;
        lot.imprime = [&](const QString& line) {
            report << QString("%1 %2").arg(lot.genreDeLigne).arg(line.simplified());
            return true;
        };
        run(demande);
        lot.imprime = nullptr;
        return report;
    }

    // The stored data of a file, without the record numbers, which a rewrite may change.
    template <typename R>
    std::vector<R> contents()
    {
        std::vector<R> stored = all<R>();
        for (R& record : stored)
            record.NoEnreg = 0;
        return stored;
    }

    // Sends 60 % of the absences of assignment "X" to "A???" and 40 % to "B???".
    void breakDownAbsences()
    {
        changeNature("0100", [](F_GHR& nature) {
            nature.NE_BaseDeCalcul.set(OptionNature::VentileConstante);
            nature.NE_CstesAnalytiques.set(100);
            nature.NE_Axes.set(1);
        });
        for (const auto& [code, criterion] : {std::pair<Byte, Byte>(1, 6), {2, 11}})
            create<F_PLAN>([c = code, k = criterion](F_PLAN& plan) {
                plan.PLAN_Code = c;
                plan.PLAN_Critere = k;
                plan.PLAN_Format_.Longueur = 3;
            });
        const auto axes = openFile<F_AXE>();
        PrepareCleAxe(*axes, 1);
        ASSERT_TRUE(found(SCHERCHER(axes, 1)));
        axes->AXE_NombreDePlans = 2;
        axes->AXE_Plans = {1, 2};
        ASSERT_TRUE(written(SMODIFIER(axes)));
        for (const auto& share : {std::pair("A", 60), {"B", 40}})
            create<F_VAN>([&](F_VAN& ligne) {
                PrepareCleVentilationAxe(ligne, 9, "X", 0, 0, share.first, 1);
                ligne.VA_Pourcentage = share.second;
            });
        // The same code of the second assignment.
        create<F_VAN>([](F_VAN& ligne) {
            PrepareCleVentilationAxe(ligne, 9, "X", 0, 1, "Z", 1);
            ligne.VA_Pourcentage = 100;
        });
    }

    QStringList analyticLines()
    {
        QStringList lines;
        for (const F_VAN& ligne : all<F_VAN>()) {
            if (ligne.VA_CptGeneraux == "1")
                lines << ligne.VA_CptAnalytique.text() + ' ' + QString::number(ligne.VA_Valeur);
        }
        return lines;
    }

    static void inAssignmentX(F_GHRSAL& evenement) { evenement.GT_Affectation1 = "X"; }
};

} // namespace ravo::test
