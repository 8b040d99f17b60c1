#include "toolkit/preview/screens/printer_import.h"

#include "core/printing/import/line_import.h"
#include "core/runtime/text_forms.h"
#include "toolkit/preview/screens/printer_record.h"
#include "toolkit/preview/screens/printer_rows.h"

namespace ravo {

namespace {

constexpr int groupeSequences = 253;
constexpr int notationWidth = 40;
enum Issue { Remplacee = 50, Creee, Refusee, HorsPlage };

FormatImport standardFormat()
{
    FormatImport format;
    const auto add = [&](FieldKind kind, int width, int group, int number) {
        DescripteurChamp field;
        field.TypeChamp = kind;
        field.LG = width;
        field.CodeFile = group;
        field.CodeChamp = number;
        format.champ(field);
    };
    add(FieldKind::Text, 2, groupeImprimante, 1);
    add(FieldKind::Text, 20, groupeImprimante, 2);
    add(FieldKind::Byte, 3, groupeImprimante, 4);
    add(FieldKind::Byte, 1, groupeImprimante, 5);
    add(FieldKind::Boolean, 1, groupeImprimante, 6);
    for (int number = 0; number < sequence::StandardCount; ++number)
        add(FieldKind::Text, notationWidth, groupeSequences, number);
    return format.finDeFiche();
}

struct ImportedPrinter {
    Destination printer;
    std::map<int, QString> notations;

    // A printer that ends no line and no page would be of no use.
    std::optional<Destination> completed() const
    {
        Destination whole = printer;
        whole.code = zeroPadded(printer.number(), 2);
        whole.sequences = {{sequence::PageEnd, "\f"}, {sequence::LineEnd, "\r\n"}};
        if (isPort(DestinationType(whole.number())))
            whole.type = DestinationType(whole.number());
        for (const auto& [number, notation] : notations) {
            const std::optional<QByteArray> bytes = sequenceBytes(notation);
            if (!bytes)
                return std::nullopt;
            if (!bytes->isEmpty())
                whole.sequences[number] = *bytes;
        }
        const bool sound = whole.number() > 0 && whole.conversion <= Conversion::None;
        return sound ? std::optional(whole) : std::nullopt;
    }
};

Issue store(const std::optional<Destination>& printer, int first, int last)
{
    if (!printer)
        return Refusee;
    if (printer->number() < first || printer->number() > last)
        return HorsPlage;
    const bool known = findDestination(printer->code).has_value();
    if ((!known && !hasRoomForDestination()) || !saveDestination(*printer))
        return Refusee;
    return known ? Remplacee : Creee;
}

} // namespace

bool importPrinters(const QString& format, const QString& file, int first, int last)
{
    ImportedPrinter read;
    const auto bind = [&](const DescripteurChamp& field) {
        return field.CodeFile == groupeSequences ? ValueRef(read.notations[field.CodeChamp])
                                                 : champImprimante(read.printer, field.CodeChamp);
    };
    const auto end = [&](bool refused) {
        IMPORTE_FixeErreur(refused ? Refusee : store(read.completed(), first, last));
        read = {};
        return SuiteImport::Continuer;
    };
    return IMPORTE_LanceImportation({.format = format,
                                     .formatLivre = standardFormat(),
                                     .fichier = file,
                                     .champs = bind,
                                     .finDeFiche = end,
                                     .rapport = true}) == ResultatImportation::Faite;
}

} // namespace ravo
