#include "core/printing/output/printers.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/output/xml_output.h"
#include "core/printing/records/F_IMPRIMANTE.h"
#include "core/printing/records/F_SEQUENCE.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"

#include <QFile>

namespace ravo {

namespace {

constexpr int ByCode = 1;
constexpr int MostDestinations = 40;

QString printersName()
{
    return PrefixeProgramme() + "0.PRT";
}

QString sequencesName()
{
    return PrefixeProgramme() + "1.PRT";
}

const std::vector<Destination>& standardDestinations()
{
    using enum DestinationType;
    using namespace destination_code;
    const std::pair<int, QByteArray> lineEnd{sequence::LineEnd, "\r\n"};
    const std::pair<int, QByteArray> formFeed{sequence::PageEnd, "\f"};
    static const std::vector<Destination> destinations{
        {"01", "Fichier texte", TextFile, Conversion::NoFrames, 66, false, 0, {formFeed, lineEnd}},
        {"02", "Imprimante texte", Lpt1, Conversion::None, 66, false, 0, {formFeed, lineEnd}},
        {Export, "Fichier d'export", DataFile, Conversion::None, 0, false, 0, {lineEnd}},
        {Spreadsheet, "Tableur", Csv, Conversion::NoFrames, 0, false, 0, {lineEnd}},
        {MailMerge, "Publipostage", Csv, Conversion::NoFrames, 0, false, 0, {lineEnd}},
        {Graphic,
         "Imprimante graphique",
         GraphicPrinter,
         Conversion::None,
         99,
         false,
         2,
         {{sequence::PageEnd, "\f\r\n"}, lineEnd}},
    };
    return destinations;
}

// Opened for each use, so that what another workstation changes is seen at once.
struct PrinterFiles {
    File<F_IMPRIMANTE> printers;
    File<F_SEQUENCE> sequences;

    static bool exist() { return QFile::exists(productPath(printersName())); }

    bool open()
    {
        return exist() && opened(SOUVRIRREPARER(printers, printersName())) &&
               opened(SOUVRIRREPARER(sequences, sequencesName()));
    }

    bool find(const QString& code)
    {
        PrepareCleImprimante(*printers, code);
        return found(SCHERCHER(printers, ByCode));
    }

    // The current printer.
    Destination read()
    {
        const F_IMPRIMANTE& record = *printers;
        Destination destination{record.IM_Code,
                                record.IM_Nom,
                                DestinationType(record.IM_Type),
                                Conversion(record.IM_Conversion),
                                record.IM_Lignes,
                                record.IM_Spool != 0,
                                record.IM_DerniereChoisie};
        PrepareCleSequence(*sequences, destination.code, 0);
        for (const F_SEQUENCE& each : recordsOf(sequences, ByCode, &F_SEQUENCE::SE_Code)) {
            const std::string_view bytes = each.SE_Texte.bytes();
            if (!bytes.empty())
                destination.sequences[each.SE_Numero] =
                    QByteArray(bytes.data(), qsizetype(bytes.size()));
        }
        return destination;
    }

    bool write(const Destination& destination)
    {
        const bool known = find(destination.code);
        const std::map<int, QByteArray> former =
            known ? read().sequences : std::map<int, QByteArray>();
        if (!known)
            PrepareCleImprimante(*printers, destination.code);
        printers->IM_Nom = destination.name;
        printers->IM_Type = Byte(destination.type);
        printers->IM_Conversion = Byte(destination.conversion);
        printers->IM_Lignes = std::int16_t(destination.linesPerPage);
        printers->IM_Spool = destination.throughSpool;
        printers->IM_DerniereChoisie = std::int16_t(destination.chosenPrinter);
        if (!written(known ? SMODIFIER(printers) : SCREER(printers)))
            return false;

        // Each sequence is changed in its place: a failure never leaves the printer without any.
        const auto store = [&](const auto& each) {
            return writeSequence(destination.code, each.first, destination.sequence(each.first));
        };
        return std::ranges::all_of(destination.sequences, store) &&
               std::ranges::all_of(former, store);
    }

    bool writeSequence(const QString& code, int number, const QByteArray& text)
    {
        PrepareCleSequence(*sequences, code, number);
        const bool known = found(SCHERCHER(sequences, ByCode));
        if (text.isEmpty())
            return !known || written(SDETRUIRE(sequences));
        if (!known)
            PrepareCleSequence(*sequences, code, number);
        sequences->SE_Texte.assignBytes(bytesOf(text));
        return known ? written(SMODIFIER(sequences)) : VARINST_CreeAvecExtension(sequences);
    }

    bool remove(const QString& code)
    {
        return !find(code) || (write({code}) && find(code) && written(SDETRUIRE(printers)));
    }
};

bool change(const std::function<bool(PrinterFiles&)>& work)
{
    PrinterFiles files;
    if ((PrinterFiles::exist() || createPrinterFiles()) && files.open()) {
        SBLOQUER(files.printers, true);
        const bool done = work(files);
        SBLOQUER(files.printers, false);
        if (done)
            return true;
    }
    interaction().showError(programText(u"E00000"), programText(u"IMPPRT"));
    return false;
}

} // namespace

bool isPort(DestinationType type)
{
    return (type >= DestinationType::Lpt1 && type <= DestinationType::Com2) ||
           type == DestinationType::Lpt3;
}

bool isDataFile(DestinationType type)
{
    return type >= DestinationType::Worksheet && type <= DestinationType::Separated &&
           type != DestinationType::SpecialFile;
}

QByteArray Destination::sequence(int number) const
{
    const auto found = sequences.find(number);
    return found == sequences.end() ? QByteArray() : found->second;
}

std::optional<Destination> findDestination(const QString& code)
{
    if (code == destination_code::Xml)
        return Destination{.code = code, .type = DestinationType::XmlOnly};
    if (code.isEmpty())
        return std::nullopt;
    if (PrinterFiles files; files.open())
        return files.find(code) ? std::optional(files.read()) : std::nullopt;
    const auto& all = standardDestinations();
    const auto found = std::ranges::find(all, code, &Destination::code);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

std::vector<Destination> allDestinations()
{
    PrinterFiles files;
    if (!files.open())
        return standardDestinations();
    std::vector<Destination> all;
    for (Status at = SPREMIERE(files.printers, ByCode); hasRecord(at);
         at = SAVANCER(files.printers, ByCode))
        all.push_back(files.read());
    return all;
}

bool saveDestination(const Destination& destination)
{
    return change([&](PrinterFiles& files) { return files.write(destination); });
}

bool deleteDestination(const QString& code)
{
    return change([&](PrinterFiles& files) { return files.remove(code); });
}

bool hasRoomForDestination()
{
    return int(allDestinations().size()) < MostDestinations;
}

bool createPrinterFiles()
{
    PrinterFiles files;
    return opened(SCREERFICHIER(F_IMPRIMANTE::table(), printersName(), MostDestinations)) &&
           opened(SCREERFICHIER(F_SEQUENCE::table(), sequencesName(),
                                MostDestinations * sequence::StandardCount)) &&
           files.open() &&
           std::ranges::all_of(standardDestinations(),
                               [&](const Destination& each) { return files.write(each); });
}

bool completeDestinations()
{
    return std::ranges::all_of(standardDestinations(), [](const Destination& each) {
        return findDestination(each.code) || saveDestination(each);
    });
}

} // namespace ravo
