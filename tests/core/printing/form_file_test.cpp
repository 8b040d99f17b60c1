// The files of drawn forms. Those that are read are put together here byte by byte.
#include "core/printing/form/editing.h"
#include "core/printing/form/form_reading.h"
#include "core/printing/form/form_writing.h"
#include "core/printing/form/sample_form.h"
#include "core/printing/mask/binary.h"
#include "core/printing/mask/mask.h"
#include "job_fixture.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;

const QByteArray End = "\r\n@X\r\n";
constexpr int CrLf = 0x0A0D;

struct Bytes : QByteArray {
    explicit Bytes(int size) : QByteArray(size, 0) {}
    template <typename T>
    Bytes& at(int offset, T value)
    {
        setNumberAt<T>(*this, offset, value);
        return *this;
    }
    Bytes& text(int offset, const QByteArray& text)
    {
        replace(offset, text.size(), text);
        return *this;
    }
};

QByteArray counted(const QByteArray& text)
{
    return char(text.size()) + text;
}

Bytes control(const char* code, char kind, char step)
{
    return Bytes(25)
        .text(4, code)
        .at(9, kind)
        .at(10, step)
        .at<char>(13, kind == ' ')
        .at<char>(15, 1);
}

QByteArray marker(const char* code, char kind, char step)
{
    return '@' + control(code, kind, step).at<char>(2, 1) + End;
}

// One block band, number 3 with join 2, fixed, of this height.
QByteArray fileAround(const QByteArray& fonts, const QByteArray& objects, double version,
                      int height = 1500)
{
    const QByteArray band = Bytes(68)
                                .at<char>(0, 1)
                                .text(1, counted("Corps"))
                                .at<char>(47, 1)
                                .at(48, 900)
                                .at(56, 1)
                                .at(60, height)
                                .at<quint16>(64, 3)
                                .at<quint16>(66, 2);
    const QByteArray page = Bytes(68)
                                .at<char>(0, 1)
                                .at(1, 150 * 15)
                                .at(5, 160 * 15)
                                .at(9, 70 * 15)
                                .at(13, 80 * 15)
                                .at(17, 120)
                                .at(21, 135)
                                .at<char>(25, 5)
                                .at(26, version);
    return fonts + marker("DB", '!', 0) + '@' +
           control("AB", '!', 1)
               .at(0, height)
               .at<char>(8, 0x40)
               .at<char>(12, 3)
               .at<char>(13, 2)
               .at(19, 900) +
           band + End + objects + marker("FB", '!', 2) + marker("DJ", '"', 0) +
           marker("FJ", '"', 2) + '@' + Bytes(25).at<char>(2, 1).text(4, "UY").at(9, '#') +
           "\r\n@" + control("FD", ' ', 2).at<char>(2, 1) + page + End;
}

QByteArray logicalFont()
{
    return Bytes(60)
        .at(0, -13)
        .at(16, 700)
        .at<char>(23, 1)
        .at<char>(27, 34)
        .text(28, "Arial")
        .text(40, "rest");
}

QByteArray variablePrefix()
{
    return '@' + Bytes(25)
                     .at<char>(2, 20)
                     .text(4, "01")
                     .at<quint16>(6, 7)
                     .at<char>(9, 2)
                     .at<char>(17, 5)
                     .at<char>(18, 3);
}

QByteArray object(char mark, char kind, QRect rect, const QByteArray& text,
                  const QByteArray& name = {}, const QByteArray& auxiliary = {})
{
    const int stored = int(text.size() + name.size() + auxiliary.size()) + 87;
    QByteArray textLines = counted(text);
    if (text.size() > 125)
        textLines.insert(126, "\r\n");
    // Offsets of the record, less 385.
    const QByteArray tail = Bytes(84)
                                .at<quint16>(0, 1)
                                .at(2, 100)
                                .at<quint16>(6, 12)
                                .at(8, 77)
                                .at<quint16>(27, 4)
                                .at<char>(30, 9)
                                .at<char>(34, 'z')
                                .at(65, 10);
    return (kind == 1 ? variablePrefix() : QByteArray()) +
           Bytes(22)
               .at(0, mark)
               .at(1, kind)
               .at(2, rect.x())
               .at(6, rect.y())
               .at(10, rect.width())
               .at(14, rect.height())
               .at(18, stored) +
           "\r\n" + textLines + "\r\n" + counted(name) + counted(auxiliary) + tail + End;
}

QByteArray currentFile()
{
    return fileAround("$\x0B" + logicalFont() + End,
                      object('$', 0, {CrLf, CrLf, CrLf, 300}, QByteArray(250, 't'),
                             QByteArray(30, 'n'), QByteArray(20, 'a')) +
                          object('$', 7, {100, 400, 900, 200}, "") +
                          object('%', 3, {0, 0, 200, 200}, "avant") +
                          object('%', 1, {200, 0, 300, 200}, "nom") +
                          object('%', 3, {500, 0, 400, 200}, "a\r\nb") +
                          object('$', 0, {0, 0, 50, 50}, QByteArray(125, 'u')),
                      2.0, CrLf);
}

TEST(FormFile, IsReadByItsLengthsAndWrittenBackByteForByte)
{
    const FormReading reading = readForm(currentFile());
    ASSERT_TRUE(reading);
    const FormPage& page = reading.form.page;
    EXPECT_EQ(page.orientation, Orientation::Paysage);
    EXPECT_THAT(page.margins, ElementsAre(150, 160, 70, 80));
    EXPECT_EQ(std::tuple(page.gridX, page.gridY, page.display), std::tuple(120, 135, 5));

    ASSERT_EQ(reading.form.bands.size(), 1u);
    const FormBand& band = reading.form.bands[0];
    EXPECT_EQ(std::tuple(band.title, band.height, band.position, band.block, band.join),
              std::tuple(QByteArray("Corps"), CrLf, 900, 3, 2));
    ASSERT_EQ(band.objects.size(), 3u);
    const FormObject& text = band.objects[0].object;
    EXPECT_EQ(band.objects[0].rect(), QRect(CrLf, CrLf, CrLf, 300));
    EXPECT_EQ(text.text + text.name + text.auxiliary,
              QByteArray(250, 't') + QByteArray(30, 'n') + QByteArray(20, 'a'));
    EXPECT_EQ(std::tuple(text.font.face, text.font.height, text.fileNumber),
              std::tuple(QByteArray("Arial"), -13, 12));
    const std::vector<TObjetItem>& cells = band.objects[1].cells;
    ASSERT_EQ(cells.size(), 3u);
    EXPECT_EQ(cells[1].fieldNumber(), 7);
    EXPECT_EQ(cells[2].object.text, "a\r\nb");

    EXPECT_EQ(formFile(reading.form), currentFile());
}

TEST(FormFile, OfAnOlderVersionIsConverted)
{
    const auto record = [](char kind, int size) {
        QByteArray bytes = Bytes(194)
                               .at(0, '$')
                               .at(1, kind)
                               .at(2, CrLf)
                               .at(6, 60)
                               .at(10, 700)
                               .at(14, 200)
                               .text(18, counted("Ancien"))
                               .at<char>(99, 2)
                               .at<char>(100, 45)
                               .at<char>(105, 1)
                               .at(108, CrLf)
                               .text(116, logicalFont())
                               .at(176, 120)
                               .at<quint16>(180, 9)
                               .at(186, 90);
        return (kind == 1 ? variablePrefix() : QByteArray()) + bytes.left(size).insert(99, "\r\n") +
               End;
    };
    for (const auto& [version, size] : {std::pair{1.01, 194}, {1.0, 186}, {0.9, 180}}) {
        SCOPED_TRACE(version);
        const FormReading reading =
            readForm(fileAround({}, record(1, size) + record(2, size), version));
        ASSERT_TRUE(reading);
        const std::vector<TObjetItem>& objects = reading.form.bands.at(0).objects;
        ASSERT_EQ(objects.size(), 2u);
        const FormObject& variable = objects[0].object;
        EXPECT_EQ(objects[0].rect(), QRect(CrLf, 60, 700, 200));
        EXPECT_EQ(objects[0].fieldNumber(), 7);
        EXPECT_EQ(variable.text + variable.font.face, "AncienArial");
        EXPECT_THAT(variable.sides, ElementsAre(false, false, true, false));
        EXPECT_EQ(variable.thickness, size == 194 ? 45 : 0);
        EXPECT_EQ(variable.cornerWidth, size == 194 ? 90 : 0);
        EXPECT_EQ(variable.fileNumber, size > 180 ? 9 : 0);
        EXPECT_EQ(objects[1].object.thickness, 45);
        EXPECT_EQ(readForm(formFile(reading.form)).form, reading.form);
    }
    for (const double version : {1.02, 1.5, 2.5})
        EXPECT_FALSE(readForm(fileAround({}, {}, version)));
}

TEST(FormFile, CutShortOrWithAFalseLengthIsRefused)
{
    const QByteArray file = formFile(sampleForm());
    for (qsizetype length = 0; length < file.size(); ++length)
        ASSERT_FALSE(readForm(file.left(length))) << length;
    EXPECT_FALSE(readForm(file + "\r\n"));

    const QByteArray small = currentFile();
    const int text = int(small.indexOf("\5avant")), head = text - 24;
    const int title = int(small.indexOf("\5Corps"));
    // The stored size, then the lengths of the text, the name and the auxiliary text.
    for (const int offset : {head + 18, head + 19, head + 21, text, text + 8, text + 9}) {
        for (int change = 1; change < 256; ++change) {
            QByteArray damaged = small;
            damaged[offset] = char(damaged[offset] + change);
            ASSERT_FALSE(readForm(damaged)) << offset - head << " + " << change;
        }
    }
    EXPECT_FALSE(readForm(QByteArray(small).replace(title, 1, "\x2E")));
    EXPECT_FALSE(readForm(object('$', 0, {0, 0, 9, 9}, "avant toute bande") + small));
    EXPECT_FALSE(readForm(fileAround({}, object('%', 3, {0, 0, 9, 9}, "sans colonne"), 2.0)));
    EXPECT_FALSE(readForm(fileAround({}, object('$', 0, {0, 1 << 30, 9, 9}, "loin"), 2.0)));
}

TEST(FormFile, AnyChangedByteIsRefusedOrGivesAFormThatCanBeSaved)
{
    const QByteArray file = currentFile();
    for (qsizetype offset = 0; offset < file.size(); ++offset) {
        QByteArray damaged = file;
        damaged[offset] = char(~damaged[offset]);
        if (const FormReading reading = readForm(damaged)) {
            ASSERT_TRUE(readForm(formFile(reading.form))) << offset;
        }
    }
}

TEST(FormFile, ACompiledMaskIsNotAForm)
{
    for (const char* name : {"RAPPSTD", "BULLETIN", "CONVENTIONS"}) {
        const auto forms = compileMaskFile(shippedMaskSources().at(name));
        EXPECT_EQ(readForm(forms.at(MaskForm::Page)).status, FormReading::CompiledMask) << name;
    }
}

TEST(FormFile, KeepsTheSampleWhereverItsFontsAreAndSavesBandsByKind)
{
    for (const bool fontsFirst : {true, false}) {
        Form form = sampleForm();
        form.page.fontsFirst = fontsFirst;
        const QByteArray file = formFile(form);
        EXPECT_EQ(file.startsWith("$\x0B"), fontsFirst);
        EXPECT_EQ(readForm(file).form, form);
        std::ranges::reverse(form.bands);
        EXPECT_EQ(formFile(form), file);
    }
}

class FormAsMask : public JobTest {
protected:
    int pagesOf(const Form& form)
    {
        writeFile("Newetats/ESSAI.FOR", formFile(form));
        options.output = pagesTo(ModeSortie::Spool, "out.spo");
        EXPECT_EQ(launch(), ResultatEdition::Faite);
        EXPECT_THAT(user.errors, testing::IsEmpty());
        return IMPRESS_DerniereLivraison().pages;
    }
};

TEST_F(FormAsMask, RunsWithoutAHeaderAndEndsOnNoBlankPage)
{
    Form form = newForm();
    form.bands = {{.height = CrLf, .objects = {newFormObject(FormKind::Frame, {}, form.page)}}};
    rows = 7;
    EXPECT_EQ(pagesOf(form), 2); // six bands fit on a sheet
    EXPECT_EQ(contentOf("out.spo").count("$\3"), rows);

    TObjetItem undefined = newFormObject(FormKind::Variable, {}, form.page);
    undefined.setFieldNumber(3);
    form.bands[0].objects = {undefined, newFormObject(FormKind::PageBreak, {}, form.page)};
    EXPECT_EQ(pagesOf(form), rows);
}

TEST(FormMaskWriter, WritesTheBlocksAloneAndNumbersTheirFields)
{
    Form form = sampleForm();
    FormBand& badge = form.bands[1];
    badge.objects.insert(badge.objects.begin() + 2,
                         newFormObject(FormKind::PageBreak, {}, form.page));
    for (int number = 40; TObjetItem * variable : variablesOf(form))
        variable->setFieldNumber(++number);

    FormMaskWriter writer(5);
    const QByteArray fonts = writer.EcritPreambule(form);
    EXPECT_EQ(writer.EcritPreambule(form), "");
    const FormMaskWriter::Description written = writer.EcritDescription(form, 1000);
    std::vector<std::pair<int, int>> numbers;
    for (const auto& [number, item] : written.fields)
        numbers.emplace_back(number, item.fieldNumber());
    EXPECT_THAT(numbers,
                ElementsAre(std::pair(6, 41), std::pair(7, 42), std::pair(8, 0), std::pair(9, 43)));
    EXPECT_EQ(writer.lastField(), 9);
    EXPECT_EQ(written.band.height, badge.height);

    std::vector<TObjetItem> objects = readClipboard(fonts + written.bytes);
    ASSERT_EQ(objects.size(), badge.objects.size());
    EXPECT_EQ(objects[0].rect(), badge.objects[0].rect().translated(0, 1000));
    EXPECT_EQ(objects[1].cells[2].fieldNumber(), 7);
    EXPECT_EQ(objects[4].fieldNumber(), 9);
    EXPECT_EQ(objects[4].object.font, badge.objects[4].object.font);
}

} // namespace
} // namespace ravo::test
