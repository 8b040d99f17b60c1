#include "app/shell/tools/guide_search.h"

#include "core/runtime/text_forms.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

namespace ravo {
namespace {

constexpr const char* listOfWords = "mots";
constexpr int shortestPlural = 5;

struct Paragraph {
    QString chapter;
    QString section;
    QString text;
    QString subject{};    // how it begins, and its words in the list
    QStringList listed{}; // these words, folded
    int found = 0;
};

enum Rank { Listed, Subject, Mentioned };

QString readChapter(const QString& file)
{
    QFile source(file);
    return source.open(QIODevice::ReadOnly) ? QString::fromUtf8(source.readAll()) : QString();
}

// Tables and pictures are no answers.
void addParagraphs(std::vector<Paragraph>& all, const QString& chapter, const QString& markdown)
{
    static const QRegularExpression between("\\n\\s*\\n|\\n(?=- |\\d\\. )");
    static const QRegularExpression subject("^(?:- |\\d\\. )?\\*\\*(.+?)\\*\\*",
                                            QRegularExpression::DotMatchesEverythingOption);
    QString section;
    for (QString text : markdown.split(between, Qt::SkipEmptyParts)) {
        text = text.trimmed();
        if (text.startsWith('#'))
            section = text.section(' ', 1);
        else if (!text.startsWith('|') && !text.startsWith('!'))
            all.push_back({chapter, section, text, subject.match(text).captured(1)});
    }
}

QString beginning(const Paragraph& paragraph)
{
    static const QRegularExpression bullet("^(- |\\d\\. )");
    return placeName(QString(paragraph.text).remove(bullet));
}

void addWordsOfTheList(std::vector<Paragraph>& all, const QString& list)
{
    static const QRegularExpression row("^\\| (.+) \\| \\[(.+)\\]\\((.+)\\.md#?(.*)\\) \\|$",
                                        QRegularExpression::MultilineOption);
    for (const QRegularExpressionMatch& word : row.globalMatch(list)) {
        const auto place = std::ranges::find_if(all, [&](const Paragraph& paragraph) {
            return paragraph.chapter == word.captured(3) &&
                   (word.captured(4).isEmpty() ||
                    placeName(paragraph.section) == word.captured(4)) &&
                   beginning(paragraph).startsWith(placeName(word.captured(2)));
        });
        if (place != all.end()) {
            place->subject += ' ' + word.captured(1);
            place->listed << foldText(word.captured(1));
        }
    }
}

std::vector<Paragraph> readGuide(const QString& contentsFile)
{
    static const QRegularExpression link("\\(guide/([\\w-]+)\\.md");
    const QString folder = QFileInfo(contentsFile).path() + "/guide/";
    QStringList chapters;
    for (const QRegularExpressionMatch& found : link.globalMatch(readChapter(contentsFile)))
        chapters << found.captured(1);
    chapters.removeDuplicates();
    chapters.removeOne(listOfWords);

    std::vector<Paragraph> all;
    for (const QString& chapter : chapters)
        addParagraphs(all, chapter, readChapter(folder + chapter + ".md"));
    addWordsOfTheList(all, readChapter(folder + listOfWords + ".md"));
    return all;
}

// Each finds the words that begin with it; a plural finds the singular too.
std::vector<QRegularExpression> wordsToFind(const QString& typed)
{
    static const QRegularExpression others("[^A-Z0-9]+");
    static const QStringList small{"A",  "AU", "AUX", "D",  "DE",  "DES",  "DU",  "EN", "ET", "L",
                                   "LA", "LE", "LES", "OU", "PAR", "POUR", "SUR", "UN", "UNE"};
    std::vector<QRegularExpression> words;
    for (QString word : foldText(typed).split(others, Qt::SkipEmptyParts)) {
        if (small.contains(word))
            continue;
        if (word.size() >= shortestPlural && (word.endsWith('S') || word.endsWith('X')))
            word.chop(1);
        words.emplace_back("\\b" + word);
    }
    return words;
}

int countFound(const std::vector<QRegularExpression>& words, const QString& text)
{
    const QString folded = foldText(text);
    return int(std::ranges::count_if(
        words, [&](const QRegularExpression& word) { return folded.contains(word); }));
}

QString linkTo(const Paragraph& paragraph)
{
    return QString("[%1](%2.md#%3)")
        .arg(paragraph.section, paragraph.chapter, placeName(paragraph.section));
}

} // namespace

QString placeName(const QString& text)
{
    static const QRegularExpression marks("[^\\w\\s-]",
                                          QRegularExpression::UseUnicodePropertiesOption);
    QString name = text.toLower();
    return name.remove(marks).simplified().replace(' ', '-');
}

QString withNamedLinks(QString markdown)
{
    static const QRegularExpression link("\\[([^\\]]+)\\]\\(([^)\\s#]*\\.md)?(#[^)\\s]*)?\\)");
    qsizetype from = 0;
    for (QRegularExpressionMatch found; (found = link.match(markdown, from)).hasMatch();) {
        const QString place = found.captured(3).isEmpty() ? "#" : found.captured(3);
        const QString named =
            QString("[%1](%2%3/%4)")
                .arg(found.captured(1), found.captured(2), place, placeName(found.captured(1)));
        markdown.replace(found.capturedStart(), found.capturedLength(), named);
        from = found.capturedStart() + named.size();
    }
    return markdown;
}

QString paragraphsAbout(const QString& words, const QString& contentsFile)
{
    const std::vector<QRegularExpression> toFind = wordsToFind(words);
    std::vector<Paragraph> all = readGuide(contentsFile);
    int most = 1;
    for (Paragraph& paragraph : all) {
        paragraph.found = countFound(toFind, paragraph.text + ' ' + paragraph.subject);
        most = std::max(most, paragraph.found);
    }
    std::erase_if(all, [&](const Paragraph& paragraph) { return paragraph.found < most; });
    const auto rank = [&, typed = foldText(words.simplified())](const Paragraph& paragraph) {
        if (paragraph.listed.contains(typed))
            return Listed;
        return countFound(toFind, paragraph.subject) == most ? Subject : Mentioned;
    };
    std::ranges::stable_sort(all, {}, rank);

    QString page = "# " + words.toHtmlEscaped() + "\n\n";
    if (all.empty())
        page += "Le guide n'a pas ce mot. Essayez-en un autre, ou [la liste des mots](mots.md).";
    QString last;
    for (Paragraph& paragraph : all) {
        if (const QString link = linkTo(paragraph); link != last)
            page += "### " + (last = link) + "\n\n";
        page += paragraph.text.replace("](#", "](" + paragraph.chapter + ".md#") + "\n\n";
    }
    return page;
}

} // namespace ravo
