#include "core/payroll/events/input_grids.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/event_records.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

class InputGrids : public PayrollTest {
protected:
    InputGrids()
    {
        grille.GG_IndiceFiche = 1;
        EXPECT_TRUE(readNature(nature, "1100"));
    }

    // As when the user comes back to it.
    QStringList open(const std::function<void(LignesDeGrille&)>& then = {})
    {
        LignesDeGrille lignes(grille);
        EXPECT_TRUE(lignes.propose(*nature, 0));
        QStringList matricules;
        for (const LigneDeGrille& ligne : lignes.lignes)
            matricules << ligne.matricule.text().trimmed();
        if (then)
            then(lignes);
        return matricules;
    }

    void leave(const QString& matricule)
    {
        select(matricule);
        files().add<F_SAL>()->SA_Etat_Paie = EtatPaie::Parti;
        ASSERT_TRUE(written(SMODIFIER(files().add<F_SAL>())));
    }

    F_PARFOR_GHR_PGRI grille;
    const File<F_GHR> nature = openFile<F_GHR>();
};

TEST_F(InputGrids, LinesInWhichNobodyTypedFollowTheStaff)
{
    for (const char* matricule : {"1", "2", "3", "4"})
        hirePaid(matricule, 2500);
    EXPECT_THAT(open([](LignesDeGrille& lignes) {
                    LigneDeGrille& typed = lignes.lignes[0];
                    typed.evenement.CT_Nombre = Operand::ofValue(7, Operand::Entered);
                    EXPECT_TRUE(lignes.reecrit(typed));
                    EXPECT_TRUE(lignes.takeOff(lignes.lignes[1].position));
                }),
                ElementsAre("1", "2", "3", "4"));
    leave("1");
    leave("3");
    hirePaid("5", 2500);
    EXPECT_THAT(open(), ElementsAre("4", "5", "1")) << "1 has what was typed for him";
    EXPECT_THAT(open([](LignesDeGrille& lignes) {
                    EXPECT_TRUE(lignes.remove([](const LigneDeGrille&) { return true; }));
                }),
                ElementsAre("4", "5", "1"));
    EXPECT_THAT(open(), ElementsAre("2", "4", "5")) << "the grid starts again";
}

} // namespace
} // namespace ravo::test
