#include "toolkit/launcher/generic_print.h"

#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/runtime/texts.h"
#include "support/database/staff.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"

#include <QRegularExpression>
#include <QScopeGuard>

namespace ravo::test {
namespace {

TEST(GenericPrint, PrintsTheAcceptedRecordsUnderAHeadingOnEachPage)
{
    constexpr int ecran = 29002;
    const auto restore = qScopeGuard([shipped = programTexts()] { installProgramTexts(shipped); });
    installProgramTexts([texts = programTexts()]() mutable {
        texts["I99A  "] = "AGENTS";
        return texts;
    }());
    installMask("AGENTS", compileMask("block 1\nrow | Effectif\nblock 2\nrow | {5.1 text}", "a"),
                RepertoireDonnees());
    Staff staff;
    staff.hireMany(150);
    const PrintedPdf pdf;
    Scenario user;
    user.defineScreen(ecran, R"(<Ecran Title="Agents" Boutons="ok-annuler"/>)");

    const TContexteEditionGenerique edition{
        .ecran = ecran,
        .ouvre =
            [&](TObjetEdition& edition) {
                edition.setMasque(99);
                edition.bind(5, 1, staff.file->Code);
                return staff.file;
            },
        .filtre = [&] { return staff.file->Service == "USINE"; }};
    user.run([&] { LISTE_ExecuteListeGenerique(edition); });
    user.click("OK");

    const QStringList pages = pdf.pages();
    ASSERT_GT(pages.size(), 1);
    for (const QString& page : pages)
        EXPECT_EQ(page.count("Effectif"), 1);
    EXPECT_EQ(pdf.text().count(QRegularExpression("\\d{6}")), 120);
}

} // namespace
} // namespace ravo::test
