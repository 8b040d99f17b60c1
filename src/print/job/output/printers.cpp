#include "print/job/output/printers.h"

namespace ravo {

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

std::optional<Destination> findDestination(const QString& code)
{
    const auto& all = standardDestinations();
    const auto found = std::ranges::find(all, code, &Destination::code);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

} // namespace ravo
