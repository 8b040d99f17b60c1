// A missing text is empty, and so goes unnoticed: this reads the sources for the texts that they
// ask for by a literal key, or by a number that is written out or named in the file or in its
// headers.
#include "core/platform/paths.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "support/core/sandbox.h"

#include <QDirIterator>
#include <QRegularExpression>

namespace ravo {
namespace {

using Numbers = QMultiHash<QString, int>;

QString sourceFolder()
{
    return QFileInfo(QFileInfo(dataFolder() + "messages").canonicalPath()).path() + "/src/";
}

QString codeOf(const QString& path)
{
    static const QRegularExpression comment("//.*");
    return QString::fromUtf8(test::contentOf(path)).remove(comment);
}

Numbers numbersNamedIn(const QString& code)
{
    static const QRegularExpression definition(
        R"((?:constexpr int|[{,])\s*(\w+) = (\d+)\s*(?=[;,}]))");
    Numbers numbers;
    for (const QRegularExpressionMatch& match : definition.globalMatch(code))
        numbers.insert(match.captured(1), match.captured(2).toInt());
    return numbers;
}

Numbers numbersOfHeaders(const QString& code)
{
    static const QRegularExpression include("#include \"(.*)\"");
    static QHash<QString, Numbers> read;
    Numbers numbers;
    for (const QRegularExpressionMatch& match : include.globalMatch(code)) {
        const QString path = sourceFolder() + match.captured(1);
        if (!read.contains(path) && QFile::exists(path))
            read[path] = numbersNamedIn(codeOf(path));
        numbers += read.value(path);
    }
    return numbers;
}

struct Reader {
    const char* call; // up to the argument that is the number
    bool (*exists)(int number);
};

const Reader readers[] = {
    {R"((?:MAIN_AfficheMessage|numberedMessage)\(\s*[\w:]+,)",
     [](int n) { return n == 0 || !numberedMessage(0, n, "-").text().isEmpty(); }},
    {R"(MERREUR\()", [](int n) { return hasProgramText(textKey(u"E", n, 5)); }},
    {R"(LibelleCodeC\()", [](int n) { return !LibelleCodeC(n).isEmpty(); }},
    // Unless the caller has a text to fall back on.
    {R"(DonneTexte\((?![\w:]+,))", [](int n) { return !DonneTexte(n).isEmpty(); }},
    {R"((?:LibelleCodeTable|codeTable)\()", [](int n) { return !codeTable(n).entries.empty(); }},
};

// The argument itself, or both sides of a choice.
QStringList numberArguments(const QString& code, const char* call)
{
    const QRegularExpression use(
        QString(R"(\b%1\s*(?:[^;?,]*\?\s*([\w:]+)\s+:\s*)?([\w:]+)\s*[,)])").arg(call));
    QStringList arguments;
    for (const QRegularExpressionMatch& match : use.globalMatch(code))
        arguments << match.captured(1) << match.captured(2);
    arguments.removeAll({});
    return arguments;
}

QStringList missingTexts(const QString& code)
{
    static const QRegularExpression byKey(R"re(\bprogramText\(\s*u"([^"]+)"\s*\))re");
    QStringList missing;
    for (const QRegularExpressionMatch& match : byKey.globalMatch(code)) {
        if (!hasProgramText(match.captured(1)))
            missing << match.captured(1);
    }
    const Numbers numbers = numbersNamedIn(code) + numbersOfHeaders(code);
    for (const Reader& reader : readers) {
        for (const QString& argument : numberArguments(code, reader.call)) {
            // Scopes are not followed: of several numbers of one name, one must do.
            const QList<int> meant = argument.front().isDigit()
                                         ? QList{argument.toInt()}
                                         : numbers.values(argument.section("::", -1));
            if (!meant.isEmpty() && std::ranges::none_of(meant, reader.exists))
                missing << argument;
        }
    }
    return missing;
}

TEST(UsedTexts, AMissingOneIsFoundInEachForm)
{
    EXPECT_EQ(missingTexts(R"(
        #include "core/runtime/standard_messages.h"
        constexpr int inconnu = 99998;
        enum Message { Present = 102, Absent = 99999 };
        programText(u"C001") + programText(u"?ABSE");
        MAIN_AfficheMessage(Boite::Information, found(x) ? Message::Absent : Present, code);
        MAIN_AfficheMessage(box, MessageStandard::CodeInconnu);
        MERREUR(99997);
        LibelleCodeC(inconnu) + LibelleCodeC(inconnu + rank) + LibelleCodeTable(inconnu, 1);)")
                  .join(' '),
              "?ABSE Message::Absent 99997 inconnu inconnu");
}

// Reading the program's texts also refuses a key that is defined twice.
TEST(UsedTexts, AllThoseOfTheSourcesAndMasksExist)
{
    QDirIterator sources(sourceFolder(), {"*.cpp", "*.h"}, QDir::Files,
                         QDirIterator::Subdirectories);
    ASSERT_TRUE(sources.hasNext());
    while (sources.hasNext()) {
        const QString path = sources.next();
        EXPECT_EQ(missingTexts(codeOf(path)).join(' '), "") << path.toStdString();
    }

    const QRegularExpression table(R"(\btable=(\d+))");
    QDirIterator masks(dataFolder() + "masks", {"*.mask", "*.inc"}, QDir::Files,
                       QDirIterator::Subdirectories);
    while (masks.hasNext()) {
        const QString path = masks.next();
        for (const QRegularExpressionMatch& match : table.globalMatch(codeOf(path)))
            EXPECT_FALSE(codeTable(match.captured(1).toInt()).entries.empty())
                << (path + ' ' + match.captured()).toStdString();
    }
}

} // namespace
} // namespace ravo
