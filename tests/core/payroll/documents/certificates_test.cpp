#include "core/payroll/documents/hiring_declaration.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

class Certificates : public CompanyTest {};

TEST_F(Certificates, OneIsKeptWithItsNumberOrNotAtAll)
{
    hire("0001");
    const auto stored = [this] {
        const auto kept = all<F_SALIV_A>();
        return std::pair(int(kept.size()), int(all<F_PAI>()[0].PP_DerNoOrdreAssedic));
    };
    const auto before = stored();
    const auto save = [this] {
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        return attestation.save();
    };
    const auto oldOrNew = [&] {
        const auto now = stored();
        EXPECT_TRUE(now == before || now == std::pair(1, before.second + 1));
    };
    EXPECT_GT(killAtEachWrite(save, oldOrNew, Writes::Disk), 0);
    EXPECT_EQ(failEachWrite(save, [&] { oldOrNew(); }), 2);
    EXPECT_EQ(stored().first, 1);
}

TEST(HiringDeclaration, CutsALongNameBetweenWords)
{
    const struct {
        QString text, start, rest;
    } cases[] = {
        {"AB DE", "AB DE", ""},         {"AB DE FG", "AB DE", "FG"},
        {"AB DEF GH", "AB ", "DEF GH"}, {"ABCDEFG HI", "ABCDEFG", "HI"},
        {"ABCDE-FG", "ABCDE", "-FG"},   {"ABCDEFGH", "ABCDEFGH", ""},
    };
    for (const auto& [text, start, rest] : cases) {
        const TexteCoupe cut = coupeAuMot(text, 5);
        EXPECT_EQ(cut.debut, start);
        EXPECT_EQ(cut.suite, rest);
    }
}

} // namespace
} // namespace ravo::test
