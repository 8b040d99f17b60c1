// Deleting an employee with all that hangs on him.
#include "core/datamodel/employee/administrative_documents.h"
#include "core/datamodel/employee/employee_deletion.h"
#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_PIECESJOINTES.h"
#include "core/datamodel/records/F_SALIV_A.h"
#include "core/datamodel/records/F_SALIV_E.h"
#include "employee_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

class Deletion : public EmployeeTest {
protected:
    F_SAL hireWithEverything(const QString& matricule, const QString& compte)
    {
        const int numero = hireWithLines(matricule);
        fiche().FP_Salaire_.CompteAuxiliaire = compte;
        EXPECT_TRUE(save());

        const auto his = [&](auto& record) { record.SA_Matricule = matricule; };
        const auto ofNumber = [&](auto& record) { record.SA_No_Salarie = numero; };
        create<F_ENF>(his);
        create<F_HST_ADRESSE>([&](F_HST_ADRESSE& history) {
            his(history);
            history.AA_Date = JourDepuisDate(1, 1, 1975);
        });
        create<F_GHRSAL>(ofNumber);
        const int entretien = create<F_ENTREVAL>(his).ECC_CompteurNumero;
        create<F_PIECESJOINTES>([&](F_PIECESJOINTES& piece) {
            piece.PJ_Type = 102;
            piece.PJ_Numero = entretien;
        });
        create<F_COMPETENCESDEMANDEES>(
            [&](F_COMPETENCESDEMANDEES& asked) { asked.ECC_CompteurEntretien = entretien; });
        for (const int cumul : {8, 262}) {
            create<F_HCUM>([&](F_HCUM& history) {
                ofNumber(history);
                history.HU_Constante = cumul;
            });
        }
        for (const auto genre : {GenreDocument::FicheAssedic, GenreDocument::DeclarationEmbauche})
            EXPECT_TRUE(written(SCREER(SALIV_PrepareCle(files(), numero, genre))));
        return *files().file<F_SAL>();
    }

    template <typename... Records>
    std::vector<int> counts()
    {
        return {int(all<Records>().size())...};
    }
    std::vector<int> attached()
    {
        return counts<F_SAL, F_RENSSAL, F_COTSAL, F_CUM2SAL, F_ENF, F_HST_ADRESSE, F_GHRSAL,
                      F_ENTREVAL, F_PIECESJOINTES, F_COMPETENCESDEMANDEES, F_SALIV_A>();
    }
};

TEST_F(Deletion, TakesAllOfHimOrNothingAndLeavesTheOthers)
{
    create<F_CPX>([](F_CPX& compte) { compte.CX_Compte = "PARTAGE"; });
    const F_SAL first = hireWithEverything("0001", "PARTAGE");
    const F_SAL last = hireWithEverything("00010", "PARTAGE");
    const std::string other = stored(last.SA_No_Salarie);

    failEachWrite([&] { return SupprimeSalarie(files(), first); },
                  [&] { EXPECT_EQ(attached(), std::vector(11, 2)); });
    EXPECT_EQ(attached(), std::vector(11, 1));
    EXPECT_EQ(stored(last.SA_No_Salarie), other);
    EXPECT_THAT((counts<F_HCUM, F_SALIV_E, F_CPX>()), ElementsAre(3, 2, 1));

    ASSERT_TRUE(SupprimeSalarie(files(), last));
    EXPECT_EQ(attached(), std::vector(11, 0));
    EXPECT_TRUE(all<F_CPX>().empty());

    reopen();
    EXPECT_EQ(hire("00010"), 3) << "the pay history of number 2 is still there";
}

} // namespace
} // namespace ravo::test
