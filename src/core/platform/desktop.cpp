#include "core/platform/desktop.h"

#include "core/platform/staged_file.h"

#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>

#include <pwd.h>
#include <unistd.h>

namespace ravo {
namespace {

QString userData(const QString& name)
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + '/' + name;
}

QString identifier(const DocumentType& type)
{
    return "ravo-" + QString(type.name).toLower();
}

QString mimeFile(const DocumentType& type)
{
    return userData("mime/packages/" + identifier(type) + ".xml");
}

QString desktopFile(const DocumentType& type)
{
    return userData("applications/" + identifier(type) + ".desktop");
}

void save(const QString& path, const QString& text)
{
    QDir().mkpath(QFileInfo(path).path());
    // The program works without its desktop entries.
    std::ignore = StagedFile(path, text.toUtf8()).publish();
}

// A desktop entry unescapes its value once, then unquotes each argument.
QString quotedArgument(QString argument)
{
    argument.replace(QRegularExpression(R"((["`$\\]))"), R"(\\1)");
    return '"' + argument.replace('\\', R"(\\)").replace('%', "%%") + '"';
}

void refreshDesktop()
{
    QProcess::execute("update-mime-database", {userData("mime")});
    QProcess::execute("update-desktop-database", {"-q", userData("applications")});
}

} // namespace

void OREGISTR_AssocieExtension(const DocumentType& type, const QString& program,
                               const QString& folder)
{
    const QString mimeType = "application/x-" + identifier(type);
    save(mimeFile(type), QString(R"(<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
  <mime-type type="%1">
    <comment>%2</comment>
    <generic-icon name="%3"/>
    <glob pattern="*%4"/>
  </mime-type>
</mime-info>
)")
                             .arg(mimeType, type.description, type.icon, type.extension));
    save(desktopFile(type),
         QString("[Desktop Entry]\nType=Application\nName=Ravo\nGenericName=Paie\n%1"
                 "Exec=%2 %f\nPath=%3\nIcon=accessories-calculator\nMimeType=%4;\n")
             .arg(type.inMenu ? "Categories=Office;Finance;\n" : "NoDisplay=true\n",
                  quotedArgument(program), folder, mimeType));
    refreshDesktop();
}

void OREGISTR_SupprimeAssociation(const DocumentType& type)
{
    const bool wasRegistered = QFile::remove(mimeFile(type));
    if (QFile::remove(desktopFile(type)) || wasRegistered)
        refreshDesktop();
}

QString UTIL_FindPathKey()
{
    for (const char* name : {"xdg-open", "sensible-browser", "x-www-browser"}) {
        if (const QString path = QStandardPaths::findExecutable(name); !path.isEmpty())
            return path;
    }
    return {};
}

bool OREGISTR_ExecWEBExplorer(const QString& browser, const QString& address)
{
    const QString program = browser.isEmpty() ? UTIL_FindPathKey() : browser;
    // An address that begins with "-" would be read as an option.
    return !program.isEmpty() && !address.startsWith('-') &&
           QProcess::startDetached(program, {address});
}

QString systemAccount()
{
    const passwd* account = getpwuid(getuid());
    return account ? QString::fromLocal8Bit(account->pw_name) : QString();
}

} // namespace ravo
