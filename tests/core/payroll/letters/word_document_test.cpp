#include "core/payroll/letters/data_collection.h"
#include "core/payroll/letters/letter_templates.h"
#include "core/payroll/letters/word_document.h"
#include "core/payroll/letters/zip_archive.h"
#include "support/company/company_fixture.h"
#include "support/core/sandbox.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

class Letters : public CompanyTest {
protected:
    // A text whose field is cut into runs, as Word stores it, and a header with a field of its own.
    static void writeTemplate(const QString& path)
    {
        const QByteArray body =
            "<w:document xmlns:w=\"w\" xmlns:r=\"r\"><w:body><w:p>"
            "<w:r><w:fldChar w:fldCharType=\"begin\"/></w:r>"
            "<w:r><w:instrText> MERGE</w:instrText></w:r>"
            "<w:r><w:instrText>FIELD Montant \\# \"# ##0,00\" </w:instrText></w:r>"
            "<w:r><w:fldChar w:fldCharType=\"separate\"/></w:r>"
            "<w:r><w:rPr><w:b/></w:rPr><w:t>«Montant»</w:t></w:r>"
            "<w:r><w:fldChar w:fldCharType=\"end\"/></w:r>"
            "<w:fldSimple w:instr=\" PAGE \"><w:r><w:t>7</w:t></w:r></w:fldSimple></w:p>"
            "<w:sectPr><w:headerReference w:type=\"default\" r:id=\"rId5\"/></w:sectPr>"
            "</w:body></w:document>";
        const QByteArray header =
            "<w:hdr xmlns:w=\"w\"><w:p><w:fldSimple w:instr=\" MERGEFIELD Nom \">"
            "<w:r><w:t>«Nom»</w:t></w:r></w:fldSimple></w:p></w:hdr>";
        writeFile(
            path,
            makeArchive(
                {{"[Content_Types].xml",
                  "<Types><Override PartName=\"/word/header1.xml\" ContentType=\"h\"/></Types>"},
                 {"word/_rels/document.xml.rels",
                  "<Relationships><Relationship Id=\"rId5\" Type=\"header\" "
                  "Target=\"header1.xml\"/></Relationships>"},
                 {"word/document.xml", body},
                 {"word/header1.xml", header}}));
    }
    static QString part(const QString& file, const QString& name)
    {
        const auto files = readArchive(file);
        return files ? QString::fromUtf8(files->value(name)) : QString();
    }
};

TEST_F(Letters, EachFieldTakesItsValueInItsOwnFormattingAndEachRecordItsPage)
{
    writeTemplate("modele.docx");
    TQNOLEWord letter;
    ASSERT_TRUE(letter.Ouvre("modele.docx"));
    EXPECT_EQ(letter.champs(), QStringList({"Montant", "Nom"}));
    TDataCollection values(letter.champs());
    for (const auto& [name, amount] : {std::pair("Bois & Cie ; \"B\"", "1234.5"), {"ZOÉ", "0"}}) {
        values.setValeur("Nom", name);
        values.setValeur("Montant", amount);
        values.EcritEnregistrement();
    }
    values.Ferme();
    ASSERT_TRUE(letter.Fusionne(values.fichier(), "deux.docx")) << letter.erreur().toStdString();
    const QString body = part("deux.docx", "word/document.xml");
    EXPECT_THAT(body.toStdString(),
                HasSubstr("<w:b/></w:rPr><w:t xml:space=\"preserve\">1 234,50</w:t>"));
    EXPECT_THAT(body.toStdString(), HasSubstr("PAGE"));
    EXPECT_FALSE(body.contains("MERGEFIELD"));
    EXPECT_EQ(body.count("<w:sectPr"), 2);
    EXPECT_TRUE(part("deux.docx", "word/header1.xml").contains("Bois &amp; Cie"));

    ASSERT_TRUE(letter.FusionneSepares(values.fichier(), {"un.docx", "autre.docx"}));
    EXPECT_TRUE(part("autre.docx", "word/header1.xml").contains("ZOÉ"));
}

TEST_F(Letters, AnAddressHasNoBlankLine)
{
    writeFile("adresse.docx",
              letterTemplate("> {Rue}\n> {Complement}\n> {Ville}\nBâtiment {Complement}"));
    TQNOLEWord letter;
    ASSERT_TRUE(letter.Ouvre("adresse.docx"));
    TDataCollection values(letter.champs());
    for (const auto& [street, town] : {std::pair("17 rue Duguesclin", "Lyon"), {"", ""}}) {
        values.setValeur("Rue", street);
        values.setValeur("Complement", "");
        values.setValeur("Ville", town);
        values.EcritEnregistrement();
    }
    values.Ferme();
    ASSERT_TRUE(letter.FusionneSepares(values.fichier(), {"une.docx", "vide.docx"}));
    const auto paragraphs = [](const QString& file) {
        return part(file, "word/document.xml").count("</w:p>");
    };
    EXPECT_EQ(paragraphs("une.docx"), 3);
    EXPECT_EQ(paragraphs("vide.docx"), 1); // its text stays
}

class Fields : public Letters {
protected:
    // An instruction with its merge fields in braces, as Word nests them.
    static QString field(const QString& instruction)
    {
        const auto mark = [](const char* type) {
            return QString(R"(<w:r><w:fldChar w:fldCharType="%1"/></w:r>)").arg(type);
        };
        QString runs = mark("begin");
        for (const QString& part : instruction.split(u'{')) {
            const qsizetype end = part.indexOf(u'}');
            if (end >= 0)
                runs += field(part.left(end));
            runs +=
                "<w:r><w:instrText>" + part.mid(end + 1).toHtmlEscaped() + "</w:instrText></w:r>";
        }
        return runs + mark("separate") + "<w:r><w:t>ANCIEN</w:t></w:r>" + mark("end");
    }
    // What the field shows; or why its template is refused.
    static QString shown(const QString& instruction)
    {
        writeFile("champ.docx", makeArchive({{"[Content_Types].xml", "<Types/>"},
                                             {"word/_rels/document.xml.rels", "<Relationships/>"},
                                             {"word/document.xml",
                                              ("<w:document xmlns:w=\"w\"><w:body><w:p>[" +
                                               field(instruction) + "]</w:p></w:body></w:document>")
                                                  .toUtf8()}}));
        TQNOLEWord letter;
        if (!letter.Ouvre("champ.docx"))
            return letter.erreur();
        TDataCollection values(letter.champs());
        for (const auto& [name, value] : {std::pair("Civilite", "Madame"),
                                          {"Montant", "1234.5"},
                                          {"Brut", "12 450,50"},
                                          {"Date", "03/02/2026"}})
            values.setValeur(name, value);
        values.EcritEnregistrement();
        values.Ferme();
        EXPECT_TRUE(letter.Fusionne(values.fichier(), "lettre.docx"));
        static const QRegularExpression tags("<[^>]*>");
        return part("lettre.docx", "word/document.xml").remove(tags).trimmed();
    }
};

TEST_F(Fields, AreWorkedOutOrTheTemplateIsRefused)
{
    for (const auto& [instruction, text] : {
             std::pair(R"( IF {MERGEFIELD Civilite} = "Madame" "Chère" "Cher" )", "[Chère]"),
             {R"(IF {MERGEFIELD Civilite}="Monsieur" "Cher Monsieur")", "[]"},
             {R"(IF {MERGEFIELD Montant} >= 1000 "{MERGEFIELD Montant \# "0,00 €"} !" "peu" )",
              "[1 234,50 € !]"},
             {R"(IF {MERGEFIELD Brut} > 3000 "cadre" "autre")", "[cadre]"},
             {R"(IF {MERGEFIELD Date} < 01/01/2027 "avant" "après")", "[avant]"},
             {R"( MERGEFIELD Date \@ "d MMMM yyyy" )", "[3 février 2026]"},
             {R"( MERGEFIELD Date \@ "jj/MM/aa" \* MERGEFORMAT )", "[03/02/26]"},
             {R"( MERGEFIELD Civilite \* Upper )", "[MADAME]"},
         })
        EXPECT_EQ(shown(instruction).replace(QChar(0x202F), u' ').replace(QChar(0xA0), u' '), text);
    for (const char* unknown :
         {R"( = {MERGEFIELD Montant} * 2 )", R"( MERGEFIELD Date \@ "HH:mm" )",
          R"( MERGEFIELD Montant \# "0;-0" )", " NEXT "})
        EXPECT_TRUE(shown(unknown).contains("ne peut être calculé")) << unknown;
}

// A word processor asks for such a picture as it opens the letter.
TEST_F(Letters, NoValueGoesIntoTheAddressOfARemotePicture)
{
    const QString begin = R"(<w:r><w:fldChar w:fldCharType="begin"/></w:r>)";
    const QString end = R"(<w:r><w:fldChar w:fldCharType="end"/></w:r>)";
    const auto code = [](const QString& text) {
        return "<w:r><w:instrText>" + text + "</w:instrText></w:r>";
    };
    writeFile("espion.docx",
              makeArchive({{"[Content_Types].xml", "<Types/>"},
                           {"word/_rels/document.xml.rels", "<Relationships/>"},
                           {"word/document.xml",
                            ("<w:document xmlns:w=\"w\"><w:body><w:p>" + begin +
                             code(" INCLUDEPICTURE \"http://ailleurs/") + begin +
                             code("MERGEFIELD Montant") + end + code("\" ") + end + begin +
                             code("MERGEFIELD Nom") + end + "</w:p></w:body></w:document>")
                                .toUtf8()}}));
    TQNOLEWord letter;
    ASSERT_TRUE(letter.Ouvre("espion.docx"));
    EXPECT_EQ(letter.champs(), QStringList({"Nom"}));
}

TEST_F(Letters, WhatCannotBeMergedIsSaid)
{
    writeFile("ancien.doc", "\xD0\xCF\x11\xE0");
    writeFile("abime.docx", "PK");
    writeFile("sans.docx", letterTemplate("Bonjour"));
    writeFile("profond.docx",
              makeArchive({{"[Content_Types].xml", "<Types/>"},
                           {"word/_rels/document.xml.rels", "<Relationships/>"},
                           {"word/document.xml", QByteArray("<a>").repeated(100000) +
                                                     QByteArray("</a>").repeated(100000)}}));
    for (const auto& [file, words] : {std::pair("ancien.doc", "ancien format"),
                                      {"abime.docx", "ne peut être lu"},
                                      {"sans.docx", "aucun champ"},
                                      {"profond.docx", "ne peut être lu"},
                                      {"absent.docx", "ne peut être lu"}}) {
        TQNOLEWord letter;
        EXPECT_FALSE(letter.Ouvre(file));
        EXPECT_TRUE(letter.erreur().contains(words)) << letter.erreur().toStdString();
    }
    EXPECT_FALSE(nomDeCourrier("a/b: \"c\"").section('/', -1).contains(':'));
}

} // namespace
} // namespace ravo::test
