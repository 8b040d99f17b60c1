// ravo-setup [--sample] FOLDER: makes a product folder, or renews the program's files in it.
#include "maintenance/installation/installation.h"
#include "runtime/exceptions.h"

#include <QCoreApplication>

#include <iostream>
#include <termios.h>
#include <unistd.h>

namespace {

QString readSecret(const char* prompt)
{
    std::cerr << prompt;
    termios saved{};
    const bool onTerminal = tcgetattr(STDIN_FILENO, &saved) == 0;
    termios silent = saved;
    silent.c_lflag &= ~tcflag_t(ECHO);
    if (onTerminal)
        tcsetattr(STDIN_FILENO, TCSANOW, &silent);
    std::string line;
    std::getline(std::cin, line);
    if (onTerminal)
        tcsetattr(STDIN_FILENO, TCSANOW, &saved);
    std::cerr << '\n';
    return QString::fromStdString(line);
}

QString askAdministratorPassword()
{
    const QString password = readSecret("Mot de passe de l'administrateur : ");
    if (password.isEmpty())
        throw ravo::Error("L'administrateur doit avoir un mot de passe.");
    if (isatty(STDIN_FILENO) && readSecret("Confirmation : ") != password)
        throw ravo::Error("Les deux saisies diffèrent.");
    return password;
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    QStringList arguments = application.arguments().mid(1);
    const bool sample = arguments.removeOne("--sample");
    if (arguments.size() != 1 || arguments[0].startsWith('-')) {
        std::cerr << "Usage : ravo-setup [--sample] DOSSIER\n";
        return 2;
    }
    try {
        ravo::install(
            {arguments[0], sample ? +[] { return QString(); } : askAdministratorPassword, sample});
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
    return 0;
}
