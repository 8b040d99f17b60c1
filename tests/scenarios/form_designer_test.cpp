// A form is drawn, saved, printed and run as a mask. When RAVO_PICTURES names a folder, the picture
// of the guide is saved there.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/platform/paths.h"
#include "core/printing/form/sample_form.h"
#include "core/printing/print_job.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "toolkit/designer/designer_user.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPrintDialog>
#include <QProcess>
#include <QRegularExpression>

namespace ravo::test {
namespace {

constexpr double Tolerance = 0.3; // millimetres

// In millimetres, on the first page.
QRectF wordBox(const QString& pdf, const QString& word)
{
    constexpr double PerPoint = 25.4 / 72;
    QProcess tool;
    tool.start("pdftotext", {"-bbox", "-l", "1", pdf, "-"});
    tool.waitForFinished();
    const auto found =
        QRegularExpression(R"re(xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">)re" + word +
                           '<')
            .match(QString::fromUtf8(tool.readAllStandardOutput()));
    EXPECT_TRUE(found.hasMatch()) << word.toStdString();
    const auto at = [&](int rank) { return found.captured(rank).toDouble() * PerPoint; };
    return {QPointF(at(1), at(2)), QPointF(at(3), at(4))};
}

// Where the sample form was drawn, in millimetres from the corner of the sheet.
void expectTheSampleLayout(const QString& pdf, const QString& nameCell)
{
    const std::tuple<QString, double, double> words[] = {
        {"Badges", 40, 18}, {"Salarié", 22.2, 56.5}, {nameCell, 42.2, 56.5}, {"Visa", 150, 70}};
    for (const auto& [word, left, middle] : words) {
        const QRectF box = wordBox(pdf, word);
        EXPECT_NEAR(box.left(), left, Tolerance) << word.toStdString();
        EXPECT_NEAR(box.center().y(), middle, Tolerance) << word.toStdString();
    }
    EXPECT_NEAR(wordBox(pdf, "Modèle").center().x(), 172, Tolerance);
    EXPECT_NEAR(wordBox(pdf, "interne").center().y(), 282, Tolerance);

    const QImage page = pdfPicture(pdf, 1, 254); // ten dots a millimetre
    const auto inked = [&](double x, double y) {
        return qGray(page.pixel(qRound(x * 10), qRound(y * 10))) < 200;
    };
    // Each point is inked, and the paper is clear that far beside it.
    const std::tuple<const char*, QPointF, QPointF> marks[] = {
        {"logo", {15.5, 22}, {-0.6, 0}},
        {"rule", {100, 36.13}, {0, 0.4}},
        {"shadow, on the right", {194.8, 60}, {0.4, 0}},
        {"shadow, below", {100, 75.8}, {0, 0.4}},
        {"rounded shadow", {170, 29.8}, {0, 0.4}},
        {"foot of the rising line", {151, 65.5}, {0, -13}},
        {"top of the rising line", {187, 52.5}, {0, 13}}};
    for (const auto& [what, point, beside] : marks) {
        EXPECT_TRUE(inked(point.x(), point.y())) << what;
        EXPECT_FALSE(inked(point.x() + beside.x(), point.y() + beside.y())) << what;
    }
}

class FormDesigner : public ProgramTest {
protected:
    FormDesigner()
    {
        user.run([this] { window().resize(1366, 728); });
    }

    void printTheSampleAsAMask();
};

TEST_F(FormDesigner, WhatIsDrawnIsSavedAndComesBack)
{
    user.command("Fermer la société");
    user.command("Concepteur de formulaires");
    DesignerUser hand(user);
    for (const char* band : {"Ajouter l'en-tête", "Ajouter un bloc"}) {
        user.command(band);
        user.fill("Hauteur", "400");
        user.click("OK");
    }

    for (int x = 30; const char* tool : {"Libellé", "Cadre", "Cadre arrondi", "Trait", "Dessin"}) {
        user.click(tool);
        hand.click(0, {x, 20 + x / 20});
        if (user.shows("Intitulé"))
            user.fill("Intitulé", tool);
        user.click("OK");
        x += 120;
    }
    for (int y = 20; const char* tool : {"Variable", "Saut de page"}) {
        user.click(tool);
        hand.click(1, {30, y});
        user.click("OK");
        y += 110;
    }
    user.click("Colonne");
    hand.click(1, {120, 20});
    for (const char* kind : {"Libellé", "Variable"}) {
        user.click("Ajouter");
        user.choose("Contenu", kind);
        user.click("OK");
        user.click("OK");
    }
    user.click("Fermer");
    EXPECT_EQ(hand.pixelsOf(1, 2), QRect(120, 20, 500, 60));
    hand.drag(1, {370, 50}, {-100, 0});
    EXPECT_EQ(hand.object(1, 2).cells[1].rect(), QRect(2250, 0, 3750, 900));
    EXPECT_EQ(hand.pixelsOf(1, 2).width(), 400);

    hand.drag(0, {50, 29}, {10, 40});
    EXPECT_EQ(hand.pixelsOf(0, 0), QRect(40, 61, 48, 16));
    hand.drag(0, {37, 69}, {-10, 0});
    hand.drag(0, {91, 80}, {12, 4});
    EXPECT_EQ(hand.pixelsOf(0, 0), QRect(30, 61, 70, 20));
    hand.drag(0, {60, 70}, {9, 9}, Qt::ControlModifier);
    EXPECT_EQ(hand.object(0, 0).rect().topLeft(), QPoint(5, 9) * hand.designer.form().page.gridX);

    hand.drag(0, {140, 5}, {200, 200}); // into the next band, whose objects stay out
    EXPECT_EQ(hand.designer.selection(), ObjectRanks({1, 2}));
    user.click("Aligner en bas");
    EXPECT_EQ(hand.pixelsOf(0, 1), QRect(150, 33, 96, 48));

    hand.clickObject(1, 0);
    user.command("Répéter");
    user.fill("Espacement", "20");
    user.fill("Nombre de copies", "2");
    user.click("OK");
    EXPECT_EQ(hand.object(1, 4).object.y, 300 + 2 * (240 + 113));

    hand.drag(0, {400, 163}, {0, 20});
    EXPECT_EQ(hand.designer.form().bands[0].height, 2268 + 300);
    const int margin = qRound(hand.designer.form().page.margins[FormObject::LeftSide] * 96 / 254.0);
    hand.drag(*hand.designer.findChild<QWidget*>("horizontal ruler"),
              {hand.pixel(0, {margin, 0}).x(), 20}, {96 - margin, 0});
    EXPECT_EQ(hand.designer.form().page.margins[FormObject::LeftSide], 254);

    const Form drawn = hand.designer.form();
    user.file = productPath("essai.for");
    user.press(Qt::Key_S, Qt::ControlModifier);
    user.command("Nouveau formulaire");
    EXPECT_TRUE(hand.designer.form().bands.empty());
    user.command("Ouvrir un formulaire");
    EXPECT_EQ(user.screen().title(), "Concepteur de formulaires - essai.for");
    EXPECT_EQ(hand.designer.form(), drawn);
    user.file = productPath("copie.for");
    user.command("Enregistrer sous");
    EXPECT_EQ(contentOf("copie.for"), contentOf("essai.for"));
}

TEST_F(FormDesigner, TheSampleIsPrintedWhereItWasDrawn)
{
    user.command("Concepteur de formulaires");
    user.file = productPath(SampleFormName);
    user.command("Ouvrir un formulaire");
    DesignerUser(user).clickObject(0, 3);
    if (const QString pictures = qEnvironmentVariable("RAVO_PICTURES"); !pictures.isEmpty())
        user.picture(pictures + "/formulaires.png");

    user.press(Qt::Key_P, Qt::ControlModifier);
    auto* dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(dialog);
    const QString pdf = productPath("dessin.pdf");
    user.run([&] {
        auto* printers = dialog->findChild<QComboBox*>("printers");
        printers->setCurrentIndex(printers->count() - 1); // to a file
        dialog->findChild<QLineEdit*>("filename")->setText(pdf);
        dialog->accept();
    });
    EXPECT_EQ(pdfPages(pdf).size(), 1);
    expectTheSampleLayout(pdf, "\\$Nom");
}

void FormDesigner::printTheSampleAsAMask()
{
    ContexteEcran files;
    File<F_SAL> salarie = files.files().add<F_SAL>();
    QStringList names;
    const auto read = [&](DemandeFiche mode) {
        if (mode == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        const bool some = hasRecord(mode == DemandeFiche::Premiere ? SPREMIERE(salarie, 1)
                                                                   : SAVANCER(salarie, 1));
        if (some)
            names << salarie->SA_Nom.text() + ' ' + salarie->SA_Prenom.text();
        return ReponseFiche::preteSi(some);
    };
    const PrintedPdf pdf;
    ASSERT_EQ(IMPRESS_LanceEdition("EXEMPLE",
                                   [&](const auto& field) { return files.resolve(field); },
                                   {.levels = {{0, {read}}}}),
              ResultatEdition::Faite);

    constexpr int BadgesPerPage = 6;
    const QStringList pages = pdf.pages();
    ASSERT_GT(names.size(), BadgesPerPage);
    ASSERT_EQ(pages.size(), (names.size() + BadgesPerPage - 1) / BadgesPerPage);
    for (int rank = 0; const QString& name : names)
        EXPECT_THAT(pages[rank++ / BadgesPerPage], Holds("Salarié " + name));
    EXPECT_THAT(pages, testing::Each(Holds("Badges du personnel")));
    expectTheSampleLayout(pdf.path(), names[0].section(' ', 0, 0));
}

TEST_F(FormDesigner, TheSampleRunsAsAMaskOverTheEmployees)
{
    printTheSampleAsAMask();
}

class FormDesignerOnAServer : public SqlServer, public FormDesigner {};

TEST_F(FormDesignerOnAServer, TheSampleRunsAsAMaskToo)
{
    printTheSampleAsAMask();
    EXPECT_TRUE(GSOC_ModeSQL());
}

} // namespace
} // namespace ravo::test
