#include "core/printing/output/output_files.h"

#include "core/datamodel/company/company.h"
#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/printing/mask/mask.h"
#include "core/printing/print_hooks.h"
#include "core/runtime/chosen_name.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTemporaryFile>

namespace ravo {

namespace {

struct FileKind {
    QString extension;
    QStringView filterKey;
    bool estUnDocument = false; // for people: other programs know the rest by its mask's name
};

constexpr auto dossierDesDocuments = "Impression/DossierDesDocuments";

FileKind fileKindOf(DestinationType type)
{
    switch (type) {
    case DestinationType::Worksheet:
        return {".WK3", u"IMPFTB", true};
    case DestinationType::Csv:
        return {".CSV", u"IMPFTB", true};
    case DestinationType::Separated:
        return {".FLE", u"IMPFTB"};
    case DestinationType::SpecialFile:
        return {"", u"IMPFTX"};
    default:
        return {".TXT", u"IMPFTX"};
    }
}

QString portDevice(DestinationType type)
{
    static const std::map<DestinationType, QString> Devices{
        {DestinationType::Lpt1, "/dev/lp0"},   {DestinationType::Lpt2, "/dev/lp1"},
        {DestinationType::Lpt3, "/dev/lp2"},   {DestinationType::Com1, "/dev/ttyS0"},
        {DestinationType::Com2, "/dev/ttyS1"},
    };
    return Devices.at(type);
}

// "Livre de paie 2026-03 Imprimerie Le Gall": next month's stands beside it.
QString nomDuDocument(const OutputChoice& choice)
{
    static const QRegularExpression interdits(R"([\\/:*?"<>|\x00-\x1f]+)");
    const QString& masque = choice.settings.masque;
    QStringList parts{choice.title.isEmpty() ? titreDuMasque(masque) : choice.title, choice.sujet};
    if (parts.front().isEmpty())
        parts.front() = masque;
    if (SocieteCourante) {
        if (choice.sujet.isEmpty())
            parts.back() = moisDuFichier(SocieteCourante->DonnePAI().DonneMoisDePaie());
        parts << parametresSociete().PS_Raison;
    }
    return parts.join(u' ').replace(interdits, "-").simplified();
}

// Where the last one went, or else among the user's own documents.
QString dossierPropose()
{
    for (const QString& dossier :
         {userSettings().value(dossierDesDocuments).toString(),
          QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation)}) {
        if (!dossier.isEmpty() && QFileInfo(dossier).isDir())
            return withFinalSlash(dossier);
    }
    return withFinalSlash(QDir::homePath());
}

bool askFileName(OutputChoice& choice, const FileKind& kind)
{
    const QString proposed = !choice.fileName.isEmpty() ? choice.fileName
                             : kind.estUnDocument
                                 ? dossierPropose() + nomDuDocument(choice) + kind.extension
                                 : RepertoireCourant() + choice.settings.masque + kind.extension;
    const std::optional<QString> name = interaction().chooseFile(
        {FileRequest::Save, programText(u"IMPENR"), proposed, programText(kind.filterKey)});
    if (!name || name->isEmpty())
        return false;
    // The dialog has asked about replacing a file of that very name.
    const std::optional<QString> completed =
        QFile::exists(*name) ? name : completedName(*name, kind.extension);
    choice.fileName = completed.value_or(choice.fileName);
    if (const QFileInfo chosen(choice.fileName);
        kind.estUnDocument && completed && chosen.isAbsolute())
        userSettings().setValue(dossierDesDocuments, chosen.path());
    return completed.has_value();
}

} // namespace

QString nomDuPdf(const QString& titre, const ParametresImpression& settings)
{
    return dossierPropose() + nomDuDocument({.settings = settings, .title = titre}) + ".pdf";
}

namespace {

std::optional<OutputFile> openFile(const QString& path, QIODevice::OpenMode mode, int error)
{
    OutputFile output;
    output.file = std::make_unique<QFile>(path);
    if (!output.file->open(mode)) {
        MERREUR(error, path);
        return std::nullopt;
    }
    output.device = output.file.get();
    return output;
}

std::optional<OutputFile> createOrReplace(const QString& path)
{
    if (const QFileInfo earlier(path); earlier.exists() && !earlier.isFile())
        return openFile(path, QIODevice::WriteOnly, print_error::CannotCreate);
    OutputFile output;
    output.staged = std::make_unique<StagedFile>(path);
    if (output.staged->error() != 0) {
        MERREUR(print_error::CannotCreate, path);
        return std::nullopt;
    }
    output.device = output.staged.get();
    output.spool = SpoolFile::kept(path);
    return output;
}

// An empty file is a work file that the caller has made: it need not wait for the disk.
std::optional<OutputFile> createSpool(const QString& path)
{
    if (const QFileInfo earlier(path); !earlier.isFile() || earlier.size() > 0)
        return createOrReplace(path);
    std::optional<OutputFile> output =
        openFile(path, QIODevice::WriteOnly, print_error::CannotCreate);
    if (output) {
        output->spool = SpoolFile::temporary(path);
        output->kept = true;
    }
    return output;
}

std::optional<OutputFile> openTemporary()
{
    SpoolFile spool = createTemporarySpool();
    std::optional<OutputFile> output =
        openFile(spool.path(), QIODevice::WriteOnly, print_error::CannotCreate);
    if (output)
        output->spool = std::move(spool);
    return output;
}

std::optional<OutputFile> openExport(DestinationType type, OutputChoice& choice, QIODevice* device)
{
    if (!choice.nameGiven && !askFileName(choice, fileKindOf(type)))
        return std::nullopt;
    if (choice.fileName.isEmpty()) {
        OutputFile output;
        output.device = device;
        return output;
    }
    choice.fileName = productPath(choice.fileName);
    if (!choice.append || QFileInfo(choice.fileName).size() == 0)
        return createOrReplace(choice.fileName);
    std::optional<OutputFile> output =
        openFile(choice.fileName, QIODevice::Append, print_error::NoOutput);
    if (output)
        output->startOffset = output->file->size();
    return output;
}

std::optional<OutputFile> openPort(const Destination& destination)
{
    const QString port = portDevice(destination.type);
    if (!destination.throughSpool)
        return openFile(port, QIODevice::WriteOnly | QIODevice::ExistingOnly,
                        print_error::NoOutput);
    std::optional<OutputFile> output = openTemporary();
    if (output)
        output->port = port;
    return output;
}

std::optional<OutputFile> openSpool(OutputChoice& choice)
{
    if (!namePagesFile(choice))
        return std::nullopt;
    if (choice.fileName.isEmpty())
        return openTemporary();

    choice.fileName = productPath(choice.fileName);
    if (choice.settings.mode != ModeSortie::Pdf)
        return createSpool(choice.fileName);
    if (!choice.fileName.endsWith(".SPO", Qt::CaseInsensitive))
        return openTemporary();
    // The caller named the spool: it is kept, with the PDF beside it.
    const QString spool = std::exchange(choice.fileName, choice.fileName.chopped(3) + "PDF");
    return createSpool(spool);
}

} // namespace

std::optional<OutputFile> openOutput(const Destination& destination, OutputChoice& choice,
                                     QIODevice* exportDevice)
{
    const DestinationType type = destination.type;
    if (type == DestinationType::GraphicPrinter)
        return openSpool(choice);
    if (type == DestinationType::XmlOnly)
        return OutputFile();
    if (isPort(type)) {
        choice.fileName.clear();
        return openPort(destination);
    }
    return openExport(type, choice, exportDevice);
}

QString moisDuFichier(const Periode& jours)
{
    const QString debut = toQDate(jours.debut).toString(u"yyyy-MM");
    const QString fin = toQDate(jours.fin).toString(u"yyyy-MM");
    return debut == fin || debut.isEmpty() ? fin : debut + " à " + fin;
}

bool namePagesFile(OutputChoice& choice)
{
    const ModeSortie mode = choice.settings.mode;
    if (!choice.fileName.isEmpty() || (mode != ModeSortie::Pdf && mode != ModeSortie::Spool))
        return true;
    return askFileName(choice, mode == ModeSortie::Pdf ? FileKind{".pdf", u"IMPFPD", true}
                                                       : FileKind{".SPO", u"IMPFSP", true});
}

SpoolFile createTemporarySpool()
{
    const QString folder =
        RepertoireTemporaire().isEmpty() ? productPath("UTIL") : RepertoireTemporaire();
    QDir().mkpath(folder);
    // Only its owner may read it: it holds salaries.
    QTemporaryFile file(QDir(folder).absoluteFilePath("XXXXXX.SPO"));
    if (!file.open())
        return {};
    file.setAutoRemove(false);
    return SpoolFile::temporary(file.fileName());
}

bool copyToPort(const QString& spool, const QString& port)
{
    constexpr int BlockSize = 1024;
    QFile source(spool);
    QFile target(port);
    if (!source.open(QIODevice::ReadOnly) ||
        !target.open(QIODevice::WriteOnly | QIODevice::ExistingOnly))
        return false;
    while (!source.atEnd()) {
        if (target.write(source.read(BlockSize)) <= 0)
            return false;
    }
    return target.flush();
}

void reportWriteFailure()
{
    interaction().showError(programText(u"IMPINT"), programText(u"IMPDSK"));
}

} // namespace ravo
