#include "core/maintenance/installation/model_workbooks.h"

#include "core/forms/field_input.h"
#include "core/platform/archives.h"
#include "core/platform/paths.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"

#include <QDate>
#include <QXmlStreamWriter>

namespace ravo {
namespace {

// The rows of cellXfs below. A code typed in a text column keeps its zeros.
enum Style { General = 0, Text = 1, Date = 2, Title = 3 };

constexpr auto styles = R"(<?xml version="1.0" encoding="UTF-8"?>
<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main">
<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font>
<font><b/><sz val="11"/><name val="Calibri"/></font></fonts>
<fills count="2"><fill><patternFill patternType="none"/></fill>
<fill><patternFill patternType="gray125"/></fill></fills>
<borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs>
<cellXfs count="4"><xf numFmtId="0"/><xf numFmtId="49" applyNumberFormat="1"/>
<xf numFmtId="14" applyNumberFormat="1"/><xf numFmtId="49" fontId="1" applyFont="1"/></cellXfs>
</styleSheet>)";

constexpr auto types = R"(<?xml version="1.0" encoding="UTF-8"?>
<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
<Default Extension="xml" ContentType="application/xml"/>
<Override PartName="/xl/workbook.xml"
 ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/>
<Override PartName="/xl/worksheets/sheet1.xml"
 ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/>
<Override PartName="/xl/styles.xml"
 ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml"/>
</Types>)";

constexpr auto links = R"(<?xml version="1.0" encoding="UTF-8"?>
<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
%1</Relationships>)";
constexpr auto link =
    R"(<Relationship Id="r%1" Target="%2" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/%3"/>
)";

constexpr auto workbook = R"(<?xml version="1.0" encoding="UTF-8"?>
<workbook xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"
 xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships">
<sheets><sheet name="%1" sheetId="1" r:id="r1"/></sheets></workbook>)";

Style styleOf(FieldKind kind)
{
    return kind == FieldKind::Text ? Text : kind == FieldKind::Date ? Date : General;
}

// "A" to "Z", then "AA".
QString nameOf(std::size_t column)
{
    constexpr int letters = 26;
    const int rank = int(column);
    return (rank < letters ? QString() : nameOf(column / letters - 1)) +
           QChar('A' + rank % letters);
}

void writeCell(QXmlStreamWriter& xml, int row, std::size_t column, const QString& text, Style style)
{
    const std::optional<double> number = parseNumber(text);
    const DayNumber day = style == Date ? parseDate(text).value_or(0) : 0;
    const bool asNumber = style == General && number;
    xml.writeStartElement("c");
    xml.writeAttribute("r", nameOf(column) + QString::number(row));
    xml.writeAttribute("s", QString::number(style));
    if (day != 0) {
        const qint64 days = QDate(1899, 12, 30).daysTo(toQDate(day));
        xml.writeTextElement("v", QString::number(days));
    } else if (asNumber) {
        xml.writeTextElement("v", QString::number(*number, 'g', 15));
    } else if (!text.isEmpty()) {
        xml.writeAttribute("t", "inlineStr");
        xml.writeStartElement("is");
        xml.writeTextElement("t", text);
        xml.writeEndElement();
    }
    xml.writeEndElement();
}

// The cells of a choice offer its wordings, and take another text too.
void writeChoices(QXmlStreamWriter& xml, const ListeImport& list)
{
    constexpr int longestList = 255;
    constexpr int lastRow = 1048576;
    std::map<QString, QString> offered; // by their cells
    for (std::size_t i = 0; i < list.champs.size(); ++i) {
        const int table = list.champs[i].descripteur.CodeMulti;
        QStringList wordings;
        for (const CodeTable::Entry& entry : codeTable(table).entries)
            wordings << LibelleCodeTable(table, entry.code).trimmed().replace(',', ' ');
        const QString all = wordings.join(',');
        const QString column = nameOf(i);
        if (!all.isEmpty() && all.size() <= longestList && !all.contains('"'))
            offered[column + "2:" + column + QString::number(lastRow)] = all;
    }
    if (offered.empty())
        return;
    xml.writeStartElement("dataValidations");
    xml.writeAttribute("count", QString::number(offered.size()));
    for (const auto& [cells, wordings] : offered) {
        xml.writeStartElement("dataValidation");
        xml.writeAttribute("type", "list");
        xml.writeAttribute("allowBlank", "1");
        xml.writeAttribute("sqref", cells);
        xml.writeTextElement("formula1", '"' + wordings + '"');
        xml.writeEndElement();
    }
    xml.writeEndElement();
}

QByteArray sheetOf(const ListeImport& list)
{
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.writeStartDocument();
    xml.writeStartElement("worksheet");
    xml.writeDefaultNamespace("http://schemas.openxmlformats.org/spreadsheetml/2006/main");
    xml.writeStartElement("cols");
    for (std::size_t i = 0; i < list.champs.size(); ++i) {
        const auto& [title, field] = list.champs[i];
        const QString rank = QString::number(i + 1);
        xml.writeEmptyElement("col");
        const int width = std::max<int>(int(title.size()), field.LG) + 2;
        xml.writeAttribute("min", rank);
        xml.writeAttribute("max", rank);
        xml.writeAttribute("width", QString::number(width));
        xml.writeAttribute("style", QString::number(styleOf(field.TypeChamp)));
        xml.writeAttribute("customWidth", "1");
    }
    xml.writeEndElement();
    xml.writeStartElement("sheetData");
    const auto writeRow = [&](int row, const std::function<void(std::size_t)>& cell) {
        xml.writeStartElement("row");
        xml.writeAttribute("r", QString::number(row));
        for (std::size_t i = 0; i < list.champs.size(); ++i)
            cell(i);
        xml.writeEndElement();
    };
    int row = 1;
    writeRow(row, [&](std::size_t i) { writeCell(xml, row, i, list.champs[i].titre, Title); });
    for (const QStringList& example : list.exemples) {
        writeRow(++row, [&](std::size_t i) {
            const Style style = styleOf(list.champs[i].descripteur.TypeChamp);
            writeCell(xml, row, i, example.value(int(i)), style);
        });
    }
    xml.writeEndElement();
    writeChoices(xml, list);
    xml.writeEndDocument();
    return bytes;
}

} // namespace

bool installModelWorkbooks()
{
    constexpr int longestSheetName = 31;
    const auto relation = [](int id, const char* target, const char* kind) {
        return QString(link).arg(id).arg(target, kind);
    };
    for (const ListeImport& list : readImportFormat(dataFolder() + "imports/STANDARD.txt")) {
        const ArchiveFiles files = {
            {"[Content_Types].xml", types},
            {"_rels/.rels",
             QString(links).arg(relation(1, "xl/workbook.xml", "officeDocument")).toUtf8()},
            {"xl/workbook.xml",
             QString(workbook).arg(nomDeModele(list.titre).left(longestSheetName)).toUtf8()},
            {"xl/_rels/workbook.xml.rels",
             QString(links)
                 .arg(relation(1, "worksheets/sheet1.xml", "worksheet") +
                      relation(2, "styles.xml", "styles"))
                 .toUtf8()},
            {"xl/styles.xml", styles},
            {"xl/worksheets/sheet1.xml", sheetOf(list)}};
        if (!writeArchive(productPath(modeleDeClasseur(list.titre)), files))
            return false;
    }
    return true;
}

} // namespace ravo
