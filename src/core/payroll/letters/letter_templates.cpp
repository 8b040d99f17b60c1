#include "core/payroll/letters/letter_templates.h"

#include "core/payroll/letters/employee_entities.h"
#include "core/payroll/letters/zip_archive.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>

namespace ravo {
namespace {

const char contentTypes[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
<Default Extension="xml" ContentType="application/xml"/>
<Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/>
</Types>)";
const char packageRelations[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>)";
const char noRelations[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"></Relationships>)";
const char documentStart[] =
    R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>)";
const char documentEnd[] =
    R"(<w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1134" w:right="1134" w:bottom="1134" w:left="1134" w:header="567" w:footer="567" w:gutter="0"/></w:sectPr></w:body></w:document>)";

QString run(const QString& format, const QString& text)
{
    return "<w:r><w:rPr>" + format + "</w:rPr><w:t xml:space=\"preserve\">" + text.toHtmlEscaped() +
           "</w:t></w:r>";
}

QString paragraph(QString line)
{
    QString format = R"(<w:rFonts w:ascii="Arial" w:hAnsi="Arial"/><w:sz w:val="21"/>)";
    QString place = R"(<w:spacing w:after="120"/>)";
    if (line.startsWith("# ")) {
        format = R"(<w:rFonts w:ascii="Arial" w:hAnsi="Arial"/><w:b/><w:sz w:val="28"/>)";
        place = R"(<w:spacing w:before="480" w:after="480"/><w:jc w:val="center"/>)";
        line.remove(0, 2);
    } else if (line.startsWith("> ")) {
        place = R"(<w:spacing w:after="0"/><w:ind w:left="5100"/>)";
        line.remove(0, 2);
    }
    static const QRegularExpression field(R"(\{(\w+)([^}]*)\})");
    QString runs;
    qsizetype from = 0;
    for (auto match = field.globalMatch(line); match.hasNext();) {
        const QRegularExpressionMatch each = match.next();
        runs += run(format, line.mid(from, each.capturedStart() - from));
        const QString picture = each.captured(2).trimmed();
        const QString code = " MERGEFIELD " + each.captured(1) +
                             (picture.isEmpty() ? "" : " \\# \"" + picture + '"') + ' ';
        runs += "<w:fldSimple w:instr=\"" + code.toHtmlEscaped() + "\">" +
                run(format, u'«' + each.captured(1) + u'»') + "</w:fldSimple>";
        from = each.capturedEnd();
    }
    runs += run(format, line.mid(from));
    return "<w:p><w:pPr>" + place + "</w:pPr>" + runs + "</w:p>";
}

// What a user copies from when he writes a letter of his own.
QString listOfFields()
{
    QStringList lines{"# Les valeurs que vos courriers peuvent reprendre"};
    for (const EntiteSalarie& entity : entitesSalarie()) {
        for (const QString& champ : entity.champs)
            lines << entity.nom + '_' + champ + " : {" + entity.nom + '_' + champ + '}';
    }
    return lines.join('\n');
}

} // namespace

QByteArray letterTemplate(const QString& text)
{
    QString body;
    for (const QString& line : text.trimmed().split('\n'))
        body += paragraph(line);
    return makeArchive({{"[Content_Types].xml", contentTypes},
                        {"_rels/.rels", packageRelations},
                        {"word/_rels/document.xml.rels", noRelations},
                        {"word/document.xml", (documentStart + body + documentEnd).toUtf8()}});
}

bool installLetters()
{
    const QString folder = productPath("COURRIER");
    if (!QDir().mkpath(folder))
        return false;
    const auto add = [&](const QString& name, const QString& text) {
        const QString path = folder + '/' + name + ".docx";
        if (QFile::exists(path))
            return true;
        const QByteArray content = letterTemplate(text);
        StagedFile file(path, content);
        return !content.isEmpty() && file.publish();
    };
    const QDir sources(dataFolder() + "letters");
    for (const QFileInfo& source : sources.entryInfoList({"*.txt"}, QDir::Files)) {
        QFile file(source.filePath());
        if (!file.open(QIODevice::ReadOnly) ||
            !add(source.completeBaseName(), QString::fromUtf8(file.readAll())))
            return false;
    }
    return add("Liste des champs", listOfFields());
}

} // namespace ravo
