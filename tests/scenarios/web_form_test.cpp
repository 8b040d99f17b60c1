// The screens written as HTML forms.
#include "core/maintenance/installation/installation.h"
#include "core/platform/paths.h"
#include "support/program/program_fixture.h"
#include "toolkit/windows/web_form.h"

#include <QDirIterator>
#include <QProcess>

namespace ravo::test {
namespace {

QString contentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

TEST(WebForm, ControlsStandInRowsAndTheirTextsAreEscaped)
{
    install({.folder = QDir::currentPath(), .administratorPassword = [] { return QString(); }});
    TPageWeb page("ECRAN_1", "Prêts & <avances>");
    for (const auto& [x, y, text] : {std::tuple(60, 46, "quatre"),
                                     {50, 39, "deux"},
                                     {10, 41, "trois"},
                                     {10, 25, "<un>&Label&"}})
        page.EnregistreControle({x, y, "CHAMPSTA.HTML", {{"&NameChamp&", text}}});
    EXPECT_THAT(page.page(), Says("<title>Prêts &amp; &lt;avances&gt;</title>"));
    EXPECT_THAT(page.page(), Says("<label>&lt;un&gt;&amp;Label&amp;</label>\n<label>deux</label>\n"
                                  "<label>trois</label>\n<BR>\n<label>quatre</label>\n</form>"));
}

class ExportedScreens : public ProgramTest {
protected:
    ~ExportedScreens() override { setMarqueurWeb("/etc/VIVUDAR.TXT"); }

    void openEmployee()
    {
        user.command("Liste des salariés");
        user.command("Modifier");
    }
};

TEST_F(ExportedScreens, AreWrittenOnlyWhereTheMarkerIs)
{
    setMarqueurWeb("absent");
    openEmployee();
    EXPECT_TRUE(QDir("WEBFORM/ECRANS").isEmpty());
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_Escape);

    setMarqueurWeb(productPath("RVO.SYS"));
    openEmployee();
    const QString numero = QString::number(user.screenNumber());
    EXPECT_TRUE(QFile::exists("WEBFORM/ECRANS/ECRAN_" + numero + ".HTML"));
    QString all;
    for (QDirIterator file("WEBFORM/ECRANS", {"*_" + numero + "*.HTML"}); file.hasNext();) {
        const QString path = file.next();
        QProcess lint;
        lint.start("xmllint", {"--html", "--noout", path});
        ASSERT_TRUE(lint.waitForFinished());
        EXPECT_EQ(QString(lint.readAllStandardError()), "") << path.toStdString();
        all += contentOf(path);
    }
    const qsizetype nom = all.indexOf("<label>Nom</label>\n<input");
    EXPECT_GT(nom, 0) << all.toStdString();
    EXPECT_GT(all.indexOf("<label>Prénom</label>\n<input"), nom);
}

} // namespace
} // namespace ravo::test
