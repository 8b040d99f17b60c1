#include "toolkit/windows/boxes.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QTimer>
#include <gtest/gtest.h>

namespace ravo::test {
namespace {

// The name that the real dialog gives back for a typed one.
std::string saveAs(const QString& proposed, const QString& typed)
{
    QTimer::singleShot(0, [typed] {
        QDialog* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        dialog->findChild<QLineEdit*>("fileNameEdit")->setText(typed);
        dialog->accept();
    });
    const std::optional<QString> path = WindowInteraction().chooseFile(
        {FileRequest::Save, "Enregistrer", QDir::current().filePath(proposed), {}});
    return QFileInfo(path.value_or(QString())).fileName().toStdString();
}

TEST(FileDialog, ABareNameTakesTheExtensionOfTheProposedFile)
{
    EXPECT_EQ(saveAs("BULLETIN.pdf", "janvier"), "janvier.pdf");
    EXPECT_EQ(saveAs("BULLETIN.pdf", "Paie 02.2026"), "Paie 02.2026.pdf");
    EXPECT_EQ(saveAs("CAISSES.CSV", "caisses.txt"), "caisses.txt");
    QDir().mkdir("DEMO.SOCIETE");
    EXPECT_EQ(saveAs("DEMO.SOCIETE", "notes"), "notes");
}

} // namespace
} // namespace ravo::test
