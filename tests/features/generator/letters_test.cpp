// Letters and forms of the report generator, printed for the employees of the sample company.
#include "features/reports/payroll/sample_reports.h"

#include "core/database/company/bases.h"
#include "core/database/own-format/own_files.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/payroll/payslips/payslip_run.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/amounts.h"
#include "core/session/records/FTGA.h"
#include "features/generator/catalogue.h"
#include "features/generator/list_bounds.h"
#include "features/generator/registration.h"
#include "features/generator/template_files.h"
#include "features/generator/template_report.h"
#include "features/generator/template_samples.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"
#include "support/print/printed_pdf.h"
#include "toolkit/fields/word-processor/letter_document.h"
#include "toolkit/preview/pdf.h"
#include "toolkit/preview/spool_renderer.h"

#include <QDir>

namespace ravo::test {
namespace {

enum Field { Name = 1, Gross = 2, NameAgain = 3 };

class Letters : public SampleReports {
protected:
    Letters()
    {
        registerReportGenerator();
        installDictionnaireGA();
        EXPECT_TRUE(loadDictionnaireGA());
        EXPECT_TRUE(opened(SCREERFICHIER(FETATS::table(), "RVO.FGA", 10)));
    }

    static ChampsModele fields()
    {
        ChampsModele champs;
        champs[Name] = champs[NameAgain] = colonneSur(entreeDictionnaire(31, 3));
        ColonneGA gross = colonneSur(entreeDictionnaire(GroupeGA::Constantes, 254));
        gross.options.designation =
            std::bit_cast<decltype(gross.options.designation)>(ShortString<13>("BRUT"));
        gross.options.periode = OptionsGA::Mois;
        gross.options.numeroPeriode = 1;
        champs[Gross] = gross;
        for (auto& [numero, champ] : champs)
            champ.numero = numero;
        return champs;
    }

    static void addMark(QTextCursor& cursor, int numero)
    {
        cursor.insertText(QString(QChar::ObjectReplacementCharacter),
                          formatDeMarque({numero, "champ", ""}, {}));
        cursor.insertText(" ", QTextCharFormat());
    }

    static int addToCatalogue(const QString& nom, int genre, LigneGA ligne = LigneGA::Salarie)
    {
        const File<FETATS> catalogue = openCatalogueGA();
        catalogue->ET_Genre = genre;
        catalogue->ET_Type = Byte(ligne);
        openBornes(*catalogue, ligne);
        catalogue->ET_Nom = nom;
        catalogue->ET_Titre = "Courrier";
        EXPECT_TRUE(written(SCREER(catalogue)));
        return int(catalogue.recordNumber());
    }

    // A field that is about the print, with its own title.
    static ColonneGA special(int groupe, int numero, const QString& titre = {})
    {
        ColonneGA field = colonneSur(entreeDictionnaire(groupe, numero));
        if (!titre.isNull())
            field.titre = titre;
        return field;
    }

    // For January.
    QStringList print(int document, int genre = GenreEdition::DocumentGA)
    {
        installPrintOutputs();
        const auto edition = createEdition(genre, document);
        edition->modePeriode = ModePeriode::Dates;
        edition->setPeriode(january);
        edition->output = pagesTo(ModeSortie::Pdf, "lettres.pdf");
        dynamic_cast<TObjetEditionGASimple&>(*edition).avecPartis = true;
        EXPECT_EQ(edition->execute(), ResultatEdition::Faite)
            << user.errors.join(' ').toStdString();
        return pdfPages("lettres.pdf");
    }

    static std::map<QString, QByteArray> filesOf(const QString& nom)
    {
        std::map<QString, QByteArray> files;
        for (const QString& name : QDir("GA").entryList({nom + ".*"}, QDir::Files))
            files[name] = contentOf("GA/" + name);
        return files;
    }

    // The name and January's gross of each employee, in the order of the report.
    std::map<QString, QString> grossOfEach()
    {
        const Amounts gross = paidInJanuary(Cumul::Brut);
        std::map<QString, QString> amounts;
        for (const F_SAL& salarie : records(files.add<F_SAL>(), 1)) {
            LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Fiche);
            const auto found = gross.find(salarie.SA_Matricule);
            amounts[files.add<F_RENSSAL>()->FP_Identite_.Nom] =
                formatAmount(found == gross.end() ? 0 : double(found->second) / 100);
        }
        return amounts;
    }
};

TEST_F(Letters, EachEmployeeGetsEveryParagraphWithHisValues)
{
    std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    QTextCursor cursor(letter.get());
    ASSERT_TRUE(
        insereImage(cursor, contentOf(dataFolder() + "forms/logo.png"), PlaceImage::DansLaLigne));
    cursor.insertText("\nObjet :\tsalaire {2026}\nBonjour ");
    addMark(cursor, Name);
    for (int line = 1; line <= 110; ++line)
        cursor.insertText(QString("\nArticle n° %1.").arg(line));
    cursor.insertText("\nVotre brut de janvier : ");
    addMark(cursor, Gross);
    addMark(cursor, NameAgain);
    ASSERT_TRUE(saveLettreGA("DOW00001", *letter, fields(), SourceGA::Salaries));
    // Saved again as it was read, its fields have other numbers and the same values.
    const std::optional<LettreGA> read = loadLettreGA("DOW00001");
    ASSERT_TRUE(read);
    ASSERT_TRUE(saveLettreGA("DOW00001", *read->texte, read->champs, read->source));

    const QStringList pages = print(addToCatalogue("DOW00001", 1));
    const std::map<QString, QString> amounts = grossOfEach();
    ASSERT_EQ(pages.size(), 3 * std::ssize(amounts));
    for (const auto& [name, gross] : amounts) {
        const auto first = std::ranges::find_if(
            pages, [&](const QString& page) { return page.contains("Bonjour " + name); });
        ASSERT_NE(first, pages.end()) << qPrintable(name);
        const QString text = QStringList(first, first + 3).join('\n');
        EXPECT_THAT(text, Holds("Objet : salaire {2026}"));
        for (int line = 1; line <= 110; ++line)
            EXPECT_EQ(text.count(QString("Article n° %1.").arg(line)), 1) << line;
        EXPECT_THAT(text, Holds("Votre brut de janvier : " + gross + ' ' + name));
    }

    // Pages that are kept can still be shown once the letter was saved again.
    const auto edition = createEdition(GenreEdition::DocumentGA, 1);
    dynamic_cast<TObjetEditionGASimple&>(*edition).avecPartis = true;
    edition->output = pagesTo(ModeSortie::Spool, "lettres.spo");
    ASSERT_EQ(edition->execute(), ResultatEdition::Faite);
    const std::optional<LettreGA> again = loadLettreGA("DOW00001");
    ASSERT_TRUE(saveLettreGA("DOW00001", *again->texte, again->champs, again->source));
    ASSERT_TRUE(convertSpoolToPdf("lettres.spo", "gardees.pdf"));
    EXPECT_EQ(pdfPages("gardees.pdf"), pages);
}

// An amount that names no period is that of the payslip.
TEST_F(Letters, APayslipIsPrintedWithTheFormOfItsModel)
{
    Form form = baseForm();
    for (const int field : {Name, Gross}) {
        TObjetItem item = newFormObject(
            FormKind::Variable, {twipsOfTenths(200), twipsOfTenths(field * 200)}, form.page);
        item.object.width = twipsOfTenths(1000);
        item.setFieldNumber(field);
        form.bands[0].objects.push_back(item);
    }
    ChampsModele champs = fields();
    champs[Gross].options.periode = OptionsGA::Aucune;
    ASSERT_TRUE(saveFormulaireGA("BUL00001", form, champs, SourceGA::Salaries));
    addToCatalogue("BUL00001", 200);
    const auto printed = [](const char* form) {
        const File<F_BMOD> models = openFile<F_BMOD>();
        for ([[maybe_unused]] const F_BMOD& model : records(models, 1)) {
            models->BM_ChoixTypeBulletin = Byte(FormeBulletin::Dessinee);
            models->BM_CodeBulletinPerso = form;
            EXPECT_TRUE(written(SMODIFIER(models)));
        }
        FileOwner owner;
        EditionDesBulletins edition(owner);
        for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
            edition.prepare();
        std::optional<SpoolFile> document = edition.document();
        if (document) {
            EXPECT_TRUE(contentOf(document->path()).contains("$MENTION$"));
            EXPECT_TRUE(convertSpoolToPdf(document->path(), "bulletins.pdf"));
        }
        const QStringList refused = edition.commit(false).refus;
        return document ? pdfPages("bulletins.pdf") : refused;
    };

    calculateFebruary();
    const Amounts gross = paidInFebruary(Cumul::Brut);
    const QStringList pages = printed("BUL00001");
    ASSERT_EQ(pages.size(), std::ssize(gross));
    EXPECT_THAT(pages.front(), Holds(formatAmount(double(gross.begin()->second) / 100)));
    // Which a deletion of the form would name.
    EXPECT_THAT(utilisateursDuFormulaire("BUL00001").join(", "), Holds("bulletin modèle "));
    EXPECT_THAT(utilisateursDuFormulaire("BUL00009"), ::testing::IsEmpty());
    EXPECT_THAT(printed("BUL00009"), ::testing::Contains(Holds("BUL00009")));
}

TEST_F(Letters, AFormPrintsTheSameTwiceAndKeepsItsFiles)
{
    Form form = baseForm();
    const auto add = [&](FormKind kind, int tenths, int field = 0) -> TObjetItem& {
        TObjetItem item =
            newFormObject(kind, {twipsOfTenths(200), twipsOfTenths(tenths)}, form.page);
        item.object.width = twipsOfTenths(1000);
        item.setFieldNumber(field);
        form.bands[0].objects.push_back(item);
        return form.bands[0].objects.back();
    };
    add(FormKind::Variable, 2000, Gross); // after the page break, and placed first
    form.bands[0].objects.push_back(
        newFormObject(FormKind::PageBreak, {0, twipsOfTenths(1500)}, form.page));
    TObjetItem& column = add(FormKind::Column, 300);
    column.cells = {newColumnCell(column, FormKind::Variable)};
    column.cells[0].setFieldNumber(Name);
    ASSERT_TRUE(saveFormulaireGA("FOR00001", form, fields(), SourceGA::Salaries));

    const auto before = filesOf("FOR00001");
    const int document = addToCatalogue("FOR00001", 6);
    const QStringList pages = print(document);
    const std::map<QString, QString> amounts = grossOfEach();
    ASSERT_EQ(pages.size(), 2 * std::ssize(amounts));
    for (qsizetype page = 0; page < pages.size(); page += 2)
        EXPECT_EQ(pages[page + 1].trimmed(), amounts.at(pages[page].trimmed()));
    EXPECT_EQ(print(document), pages);

    // At the top of a list, its values are those of the first employee of the page.
    const std::unique_ptr<QTextDocument> notice = nouvelleLettre();
    notice->setPlainText("Confidentiel");
    ASSERT_TRUE(saveLettreGA("DOW00001", *notice, {}, SourceGA::Salaries));
    ListeGA liste;
    liste.colonnes = {fields().at(Name)};
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", liste));
    const File<FETATS> catalogue = openCatalogueGA();
    catalogue->ET_Nom = "LST00001";
    catalogue->ET_Titre = "Liste";
    catalogue->ET_Entete = "FOR00001";
    catalogue->ET_Pied = catalogue->ET_Fin = "DOW00001";
    ASSERT_TRUE(written(SCREER(catalogue)));
    const QStringList list = print(int(catalogue.recordNumber()), GenreEdition::ListeGA);
    const auto& [name, gross] = *amounts.begin();
    EXPECT_THAT(list.front(), Holds(name));
    EXPECT_THAT(list.front(), Holds(gross));
    EXPECT_EQ(list.front().count(name), 2);
    EXPECT_EQ(list.front().count("Confidentiel"), 2);
    EXPECT_EQ(filesOf("FOR00001"), before);
}

TEST_F(Letters, AListInALetterIsAboutItsEmployee)
{
    ListeGA items;
    items.colonnes = {special(GroupeGA::Rubriques, 33, "Rubrique"),
                      special(GroupeGA::Rubriques, 243, "Montant")};
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", items));
    addToCatalogue("LST00001", GenreDocumentGA::Liste, LigneGA::Rubrique);

    ChampsModele champs = fields();
    enum { List = 10, OtherList = 11 };
    champs[List] = champs[OtherList] =
        special(GroupeGA::Textes, GroupeGA::liste, "GA\\LST00001.TXT");
    const std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    QTextCursor cursor(letter.get());
    cursor.insertText("Bonjour ");
    addMark(cursor, Name);
    for (int line = 1; line <= 45; ++line)
        cursor.insertText(QString("\nArticle n° %1.").arg(line));
    cursor.insertText("\n");
    addMark(cursor, List);
    cursor.insertText("\nCordialement ");
    addMark(cursor, OtherList); // only the first prints
    ASSERT_TRUE(saveLettreGA("DOW00001", *letter, champs, SourceGA::Salaries));

    const int document = addToCatalogue("DOW00001", GenreDocumentGA::Lettre);
    const QStringList pages = print(document);
    const std::map<QString, QString> amounts = grossOfEach();
    for (const auto& [name, gross] : amounts) {
        const auto first = std::ranges::find_if(
            pages, [&](const QString& page) { return page.contains("Bonjour " + name); });
        ASSERT_NE(first, pages.end()) << qPrintable(name);
        auto last = first;
        while (!last->contains("Cordialement"))
            ASSERT_NE(++last, pages.end());
        const QString text = QStringList(first, last + 1).join('\n');
        EXPECT_EQ(text.count("Bonjour"), 1);
        if (cents(gross) == 0) // he was not paid
            continue;
        EXPECT_EQ(text.count("Salaire de base"), 1) << qPrintable(text);
        EXPECT_THAT(text, Holds(gross));
        EXPECT_EQ(text.count("Montant") - text.count("Montant net"),
                  last - first + 1); // the titles are on each page
    }

    const PrintedPdf pdf;
    printSpecimenGA(*etatDuCatalogue(document));
    EXPECT_EQ(pdf.text().count("Montant"), 1);
    EXPECT_THAT(pdf.text(), Holds("Cordialement"));
}

TEST_F(Letters, ADocumentAroundAnotherKnowsTheGroupThatPrints)
{
    ChampsModele champs;
    champs[1] = special(GroupeGA::Textes, GroupeGA::texteLibre, "Site");
    champs[2] = special(GroupeGA::Ruptures, GroupeGA::codeDeRupture);
    champs[3] = special(GroupeGA::Ruptures, GroupeGA::libelleDeRupture);
    champs[4] = special(GroupeGA::Effectifs, GroupeGA::effectif);
    champs[5] = special(GroupeGA::Totaux, GroupeGA::libelleDuTotal);
    const std::unique_ptr<QTextDocument> heading = nouvelleLettre();
    QTextCursor cursor(heading.get());
    for (const auto& [numero, champ] : champs)
        addMark(cursor, numero);
    ASSERT_TRUE(saveLettreGA("DOW00001", *heading, champs, SourceGA::Salaries));
    const std::unique_ptr<QTextDocument> body = nouvelleLettre();
    QTextCursor text(body.get());
    text.insertText("Bonjour ");
    addMark(text, Name);
    ASSERT_TRUE(saveLettreGA("DOW00002", *body, fields(), SourceGA::Salaries));
    const int document = addToCatalogue("DOW00002", GenreDocumentGA::Lettre);
    const File<FETATS> catalogue = openCatalogueGA();
    ASSERT_TRUE(found(readRecord(catalogue, document)));
    catalogue->ET_Entete = catalogue->ET_Pied = "DOW00001";
    ASSERT_TRUE(written(SMODIFIER(catalogue)));

    installPrintOutputs();
    const auto edition = createEdition(GenreEdition::DocumentGA, document);
    dynamic_cast<TObjetEditionGASimple&>(*edition).avecPartis = true;
    TRIS_AjouteCritereSansMarque(edition->traitement, GenreCritere::Etablissement, 1, true);
    edition->output = pagesTo(ModeSortie::Pdf, "lettres.pdf");
    ASSERT_EQ(edition->execute(), ResultatEdition::Faite);
    std::map<QString, int> employees;
    for (const F_SAL& salarie : records(files.add<F_SAL>(), 1))
        ++employees[salarie.ET_Etablissement.text().trimmed()];
    std::map<QString, int> letters;
    for (const QString& page : pdfPages("lettres.pdf")) {
        const QStringList words = page.simplified().split(u' ');
        ASSERT_GT(words.size(), 4) << qPrintable(page);
        EXPECT_EQ(words[0], "Site");
        ++letters[words[1]];
        EXPECT_THAT(page, Holds(' ' + QString::number(employees[words[1]])));
        EXPECT_EQ(page.count("Site"), 2);
    }
    EXPECT_EQ(letters, employees);
}

TEST_F(Letters, EachPageHasItsOwnHeadingAndFoot)
{
    enum { Twice = 5 };
    ChampsModele champs = fields();
    champs[Twice] = colonneSur(nullptr);
    champs[Twice].numero = Twice;
    champs[Twice].calcul = "#2*2"; // of an amount that the text does not show
    const std::unique_ptr<QTextDocument> around = nouvelleLettre();
    QTextCursor cursor(around.get());
    cursor.insertText("AUTOUR ");
    addMark(cursor, Name);
    addMark(cursor, Twice);
    ASSERT_TRUE(saveLettreGA("DOW00001", *around, champs, SourceGA::Salaries));
    const std::unique_ptr<QTextDocument> body = nouvelleLettre();
    QTextCursor text(body.get());
    text.insertText("Bonjour ");
    addMark(text, Name);
    for (int line = 1; line <= 60; ++line)
        text.insertText(QString("\nArticle n° %1.").arg(line));
    ASSERT_TRUE(saveLettreGA("DOW00002", *body, fields(), SourceGA::Salaries));
    ListeGA liste;
    liste.colonnes = {fields().at(Name)};
    ASSERT_TRUE(GAEDITE_EnregistreListe("LST00001", liste));

    const int letter = addToCatalogue("DOW00002", GenreDocumentGA::Lettre);
    const int list = addToCatalogue("LST00001", GenreDocumentGA::Liste);
    const File<FETATS> catalogue = openCatalogueGA();
    for (const int document : {letter, list}) {
        ASSERT_TRUE(found(readRecord(catalogue, document)));
        catalogue->ET_Entete = catalogue->ET_Pied = "DOW00001";
        ASSERT_TRUE(written(SMODIFIER(catalogue)));
    }
    const std::map<QString, QString> amounts = grossOfEach();
    const auto aroundOf = [&](const QString& name) {
        return "AUTOUR " + name + ' ' + formatAmount(2.0 * double(cents(amounts.at(name))) / 100);
    };
    const QStringList pages = print(letter);
    ASSERT_EQ(pages.size(), 2 * std::ssize(amounts));
    for (qsizetype first = 0; first < pages.size(); first += 2) {
        const QString name = pages[first].section("Bonjour ", 1).section(u'\n', 0, 0).trimmed();
        ASSERT_TRUE(amounts.contains(name)) << qPrintable(pages[first]);
        for (const QString& page : {pages[first], pages[first + 1]})
            EXPECT_EQ(page.count(aroundOf(name)), 2) << qPrintable(page);
    }
    EXPECT_EQ(print(list, GenreEdition::ListeGA).back().count(aroundOf(amounts.begin()->first)), 2);
}

TEST_F(Letters, AMissingDocumentIsNeitherSkippedNorReplaced)
{
    ChampsModele champs = fields();
    champs[10] = special(GroupeGA::Textes, GroupeGA::liste, "LST00001.TXT");
    const std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    QTextCursor cursor(letter.get());
    addMark(cursor, 10);
    ASSERT_TRUE(saveLettreGA("DOW00001", *letter, champs, SourceGA::Salaries));
    const int document = addToCatalogue("DOW00001", GenreDocumentGA::Lettre);
    EXPECT_EQ(utilisateursDesDocuments().at("LST00001"), QStringList("Courrier"));

    const auto edition = createEdition(GenreEdition::DocumentGA, document);
    edition->output = pagesTo(ModeSortie::Pdf, "lettres.pdf");
    EXPECT_NE(edition->execute(), ResultatEdition::Faite);
    EXPECT_THAT(user.messages.back().text(), Holds("LST00001"));
    EXPECT_EQ(GA_NouveauNom(GenreDocumentGA::Liste), "LST00002");
}

TEST_F(Letters, ALetterWithoutItsDocumentHasItsFixedText)
{
    const std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    QTextCursor cursor(letter.get());
    cursor.insertText("Objet :\tsalaire [2026]\nBonjour ");
    addMark(cursor, Name);
    addMark(cursor, Gross);
    addMark(cursor, Name);
    ASSERT_TRUE(saveLettreGA("DOW00001", *letter, fields(), SourceGA::Salaries));
    ASSERT_TRUE(QFile::remove("GA/DOW00001.HED"));
    // It was also written by an earlier version.
    writeFile("SOCIETE.BBL", structureLibrary(std::array{LibraryMember{"FTGA", &FTGA::table()}}));
    writeFile("GA/DOW00001.TXT", "TT010597" + contentOf("GA/DOW00001.TXT").mid(8));

    const QStringList pages = print(addToCatalogue("DOW00001", GenreDocumentGA::Lettre));
    const std::map<QString, QString> amounts = grossOfEach();
    ASSERT_EQ(pages.size(), std::ssize(amounts));
    for (const auto& [name, gross] : amounts)
        EXPECT_THAT(pages, testing::Contains(Holds(name + ' ' + gross + ' ' + name)));
    EXPECT_THAT(pages.front().simplified(), Holds("Objet : salaire [2026]"));
    EXPECT_TRUE(contentOf("GA/DOW00001.TXT").startsWith("TT090209"));
    EXPECT_TRUE(QFile::exists("GA/DOW00001.HED"));

    // Any other file is left as it is.
    const QByteArray other = "TT010597 Bonjour";
    writeFile("GA/DOW00002.TXT", other);
    EXPECT_FALSE(loadLettreGA("DOW00002"));
    EXPECT_EQ(contentOf("GA/DOW00002.TXT"), other);
}

TEST_F(Letters, TheDeliveredModelsPrintOnePageForEachEmployee)
{
    ASSERT_TRUE(installLettresGA());
    const std::map<QString, QString> amounts = grossOfEach();
    for (const int document : {1, 2}) {
        const QStringList pages = print(document);
        EXPECT_EQ(pages.size(), std::ssize(amounts)) << document;
        for (const auto& [name, gross] : amounts)
            EXPECT_THAT(pages, testing::Contains(Holds(name))) << document;
    }
}

TEST_F(Letters, ASpecimenShowsTheRoomOfEachField)
{
    ASSERT_TRUE(installLettresGA());
    const PrintedPdf pdf;
    for (const int document : {1, 2}) {
        printSpecimenGA(*etatDuCatalogue(document));
        ASSERT_EQ(pdf.pages().size(), 1);
        EXPECT_THAT(pdf.text(), Holds(document == 1 ? "Matricule : XXXXXXXXXX" : "Nom XXXXXXX"));
    }
}

TEST_F(Letters, ASaveLeavesTheOldLetterOrTheNew)
{
    const auto letterOf = [](const QString& text) {
        std::unique_ptr<QTextDocument> letter = nouvelleLettre();
        QTextCursor cursor(letter.get());
        cursor.insertText(text);
        addMark(cursor, Name);
        return letter;
    };
    const auto save = [&](const QString& text) {
        return saveLettreGA("DOW00002", *letterOf(text), fields(), SourceGA::Salaries);
    };
    ASSERT_TRUE(save("Ancienne"));
    const auto checkWhole = [] {
        const std::optional<LettreGA> letter = loadLettreGA("DOW00002");
        ASSERT_TRUE(letter);
        const std::vector<int> marks = champsDeLaLettre(*letter->texte);
        ASSERT_EQ(marks.size(), 1u);
        ASSERT_TRUE(letter->champs.contains(marks[0]));
        EXPECT_EQ(letter->champs.at(marks[0]).titre, "Nom");
    };
    EXPECT_GT(failEachWrite([&] { return save("Nouvelle"); }, checkWhole), 0);
    EXPECT_GT(killAtEachWrite([&] { return save("Autre"); }, checkWhole), 0);

    const QByteArray definitions = contentOf("GA/DOW00002.TGA");
    QFile::remove("GA/DOW00002.TGA");
    EXPECT_FALSE(loadLettreGA("DOW00002")); // rather than print blanks
    writeFile("GA/DOW00002.TGA", definitions);
    EXPECT_TRUE(loadLettreGA("DOW00002"));
    const QByteArray whole = contentOf("GA/DOW00002.TXT");
    writeFile("GA/DOW00002.TXT", whole.chopped(1));
    EXPECT_FALSE(loadLettreGA("DOW00002"));
    EXPECT_FALSE(loadLettreGA("../GA/DOW00002"));
    EXPECT_FALSE(saveLettreGA("../X", *letterOf(""), fields(), 11));
}

} // namespace
} // namespace ravo::test
