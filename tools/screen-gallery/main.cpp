// screen-gallery OUTDIR [NUMBER...]: saves a picture of every screen, or of those named, on the
// sample company, as OUTDIR/<number>.png, and <number>-<page>.png for further pages. Exits 1 if one
// fails to open.
#include "app/shell/sample_session.h"
#include "core/forms/screen_reader.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/application.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QTemporaryDir>

#include <iostream>

using namespace ravo;

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const TQNApplication application(argc, argv);
    const QStringList arguments = QApplication::arguments();
    if (arguments.size() < 2 || arguments[1].startsWith('-') || !QDir().mkpath(arguments[1])) {
        std::cerr << "usage: screen-gallery OUTDIR [NUMBER...]\n";
        return 2;
    }
    const QDir folder(arguments[1]);
    const QTemporaryDir product;
    const SampleSession session(product.path());

    QList<int> numbers;
    for (const QString& number : arguments.mid(2))
        numbers << number.toInt();
    if (numbers.isEmpty())
        numbers = screenFiles().uniqueKeys();

    bool failed = false;
    for (const int number : numbers) {
        bool saved = true;
        const auto save = [&](TMyMDIChild& ecran, int page) {
            const QString suffix = page > 1 ? QString("-%1").arg(page) : QString();
            saved = ecran.grab().save(folder.filePath(QString::number(number) + suffix + ".png")) &&
                    saved;
            for (const QString& defect : lookDefects(ecran))
                std::cerr << "screen " << number << ": " << defect.toStdString() << '\n';
        };
        if (!visitScreen(number, save) || !saved) {
            std::cerr << "screen " << number << " failed\n";
            failed = true;
        }
    }
    return failed ? 1 : 0;
}
