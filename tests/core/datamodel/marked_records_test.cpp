// The documents and requested skills that hang on an interview.
#include "core/database/transaction.h"
#include "core/datamodel/links/marked_records.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using testing::ElementsAre;

class MarkedRecords : public CompanyTest {};

TEST_F(MarkedRecords, MarkedDocumentsOfOneOwnerAreDeletedOrConfirmed)
{
    for (const auto& [numero, flags] : {std::pair{1, 1}, {1, 2}, {1, 2}, {1, 0}, {2, 3}})
        create<F_PIECESJOINTES>([&](F_PIECESJOINTES& piece) {
            PrepareClePieceJointe(piece, 102, numero);
            piece.ZR_PJ_InfosGenerales = flags;
        });

    ASSERT_TRUE(reglePiecesJointes(102, 1, true));

    std::vector<int> flags;
    for (const F_PIECESJOINTES& piece : all<F_PIECESJOINTES>())
        flags.push_back(piece.ZR_PJ_InfosGenerales);
    EXPECT_THAT(flags, ElementsAre(0, 0, 3));
}

TEST_F(MarkedRecords, ARequestedSkillTakesItsWishWithItAndLeavesItsParticipation)
{
    const int demande = create<F_COMPETENCESDEMANDEES>([](F_COMPETENCESDEMANDEES& record) {
                            record.ECC_CompteurEntretien = 4;
                        }).CD_CompteurCompDemandee;
    const int souhait =
        create<F_SOUHAIT>([&](F_SOUHAIT& wish) { wish.SO_CompDemandeeLiee = demande; }).IdSouhait;
    create<F_SOUHAITHISTOSTATUTS>([&](F_SOUHAITHISTOSTATUTS& s) { s.SO_IdSouhait = souhait; });
    create<F_PIECESJOINTES>([&](F_PIECESJOINTES& p) { PrepareClePieceJointe(p, 120, souhait); });
    create<F_PARTICIPANT>([&](F_PARTICIPANT& record) { record.PA_CompDemandeeLiee = demande; });

    F_ENTREVAL entretien;
    entretien.ECC_CompteurNumero = 4;
    const auto supprime = [&] {
        Transaction transaction;
        return deleteDependances(entretien) && transaction.commit();
    };
    failEachWrite(supprime, [&] { EXPECT_EQ(all<F_SOUHAIT>().size(), 1u); });

    EXPECT_TRUE(all<F_COMPETENCESDEMANDEES>().empty() && all<F_SOUHAIT>().empty());
    EXPECT_TRUE(all<F_SOUHAITHISTOSTATUTS>().empty() && all<F_PIECESJOINTES>().empty());
    EXPECT_EQ(all<F_PARTICIPANT>().at(0).PA_CompDemandeeLiee, 0);
}

} // namespace
} // namespace ravo::test
