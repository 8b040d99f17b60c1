#include "app/shell/start/fatal_box.h"

#include "core/platform/paths.h"
#include "core/runtime/fatal_errors.h"
#include "toolkit/windows/application.h"
#include "toolkit/windows/boxes.h"

#include <QFile>

#include <unistd.h>

namespace ravo {
namespace {

constexpr std::string_view boxSwitch = "/ERREURFATALE";

void restartAsBox(const FatalError& error)
{
    const QByteArray program = QFile::encodeName(programFile());
    const QByteArray text = error.text.toLocal8Bit();
    closefrom(STDERR_FILENO + 1);
    execl(program.constData(), program.constData(), boxSwitch.data(), text.constData(), nullptr);
}

} // namespace

void showFatalErrors()
{
    if (QGuiApplication::platformName() != "offscreen")
        setFatalEnding(restartAsBox);
}

// The message file may be the very thing that is missing, so the texts are here.
bool runFatalBox(int argc, char** argv)
{
    if (argc != 3 || argv[1] != boxSwitch)
        return false;
    const QString reason = QString::fromLocal8Bit(argv[2]);
    const TQNApplication application(argc, argv);
    WindowInteraction().showError("Erreur fatale",
                                  "Ravo a dû s'arrêter.\n\n" + reason +
                                      "\n\nCe qui était déjà enregistré est conservé.");
    return true;
}

} // namespace ravo
