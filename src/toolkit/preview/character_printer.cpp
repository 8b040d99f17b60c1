#include "toolkit/preview/character_printer.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/mask/form_object.h"
#include "core/printing/mask/frame_codes.h"
#include "core/printing/output/printers.h"
#include "core/printing/output/spool_file.h"

#include <QFile>
#include <QProcess>

namespace ravo {

namespace {

constexpr char Escape = 27;

QByteArray translated(const QByteArray& text, const Destination& printer, bool oem)
{
    const QByteArray converted = oem ? text : toCp850(fromCp1252(text));
    QByteArray output;
    for (qsizetype i = 0; i < text.size(); ++i) {
        // The writer has already put some sequences in the spool: their bytes are not codes.
        if (text[i] == Escape) {
            qsizetype length = 1;
            for (const auto& [number, sequence] : printer.sequences) {
                if (QByteArrayView(text).sliced(i).startsWith(sequence))
                    length = std::max(length, sequence.size());
            }
            output += text.mid(i, length);
            i += length - 1;
        } else if (text[i] >= 1 && text[i] <= sequence::StandardCount) {
            output += printer.sequence(text[i] - 1);
        } else if (const FrameCode* frame = findFrameCode(text[i])) {
            output += frame->oem.front();
        } else if (text[i] != FieldStartMark && text[i] != FieldEndMark) {
            output += converted[i];
        }
    }
    return output;
}

QByteArray fileContents(const QByteArray& name)
{
    QFile file(productPath(fromCp1252(name)));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

} // namespace

QByteArray characterOutput(const QString& spoolPath, bool oem)
{
    QFile spool(spoolPath);
    if (!spool.open(QIODevice::ReadOnly))
        return {};
    const EnteteSpool header = EnteteSpool::decode(spool.readLine()).value_or(EnteteSpool());
    const Destination printer = findDestination(header.destination).value_or(Destination());

    QByteArray output;
    while (!spool.atEnd()) {
        QByteArray line = spool.readLine();
        if (line.isEmpty())
            break;
        if (isGraphicMarker(line.front()))
            continue;
        // That line end is for the spool's reader: on paper it would open each page with a blank
        // line.
        if (line == SpoolPageEnd)
            line.chop(LineEnd.size());
        const QList<QByteArray> parts = line.split('\t');
        for (qsizetype i = 0; i < parts.size(); ++i) {
            const bool fileName = i % 2 == 1 && i + 1 < parts.size();
            output += fileName ? fileContents(parts[i]) : translated(parts[i], printer, oem);
        }
    }
    return output;
}

bool sendRaw(const QString& printerName, const QByteArray& bytes)
{
    QProcess spooler;
    spooler.start("lp", {"-d", printerName, "-o", "raw"});
    if (bytes.isEmpty() || !spooler.waitForStarted())
        return false;
    spooler.write(bytes);
    spooler.closeWriteChannel();
    return spooler.waitForFinished() && spooler.exitStatus() == QProcess::NormalExit &&
           spooler.exitCode() == 0;
}

} // namespace ravo
