#include "app/shell/tools/guide_search.h"

#include "core/runtime/text_forms.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

namespace ravo {
namespace {

constexpr const char* listOfWords = "mots";
constexpr qsizetype shortestRoot = 5;
constexpr qsizetype longestEnding = 4;
constexpr std::ptrdiff_t mostAnswers = 12;
constexpr double familyCertainty = 0.5;

struct Paragraph {
    QString chapter;
    QString section;
    QString place; // the section, and the paragraph's own words, as links name them
    QString name;
    QString text;
    QString menu;                  // "Tout est dans le menu…", which the chapter says once
    bool isItem = false;           // of a list
    QString items{};               // of the list that it introduces
    QString subject{};             // how it begins, and its words in the list, folded
    QList<QStringList> subjects{}; // each of these, as it is looked for
    QString words{};
    double weight = 0;
};

// Without the small words; a plural finds the singular too, and "13ème" finds "13e".
QStringList wordsToFind(const QString& typed)
{
    static const QRegularExpression others("[^A-Z0-9]+");
    static const QRegularExpression ordinal("(?<=\\d) ?EME\\b");
    static const QStringList small{"A",   "AU",   "AUX", "D",   "DE", "DES", "DU",  "ELLE",
                                   "EN",  "ET",   "IL",  "L",   "LA", "LE",  "LES", "OU",
                                   "PAR", "POUR", "QUI", "SUR", "UN", "UNE"};
    QStringList words;
    for (QString word : foldText(typed).replace(ordinal, "E").split(others, Qt::SkipEmptyParts)) {
        if (word.size() >= shortestRoot && (word.endsWith('S') || word.endsWith('X')))
            word.chop(1);
        if (!small.contains(word))
            words << word;
    }
    return words;
}

QString readChapter(const QString& file)
{
    QFile source(file);
    return source.open(QIODevice::ReadOnly) ? QString::fromUtf8(source.readAll()) : QString();
}

// The steps that follow a paragraph, and what it announces, are shown with it.
void addToItsIntroduction(std::vector<Paragraph>& all, const QString& section, const QString& item)
{
    const auto last =
        std::find_if(all.rbegin(), all.rend(), [](const Paragraph& one) { return !one.isItem; });
    if (last != all.rend() && last->section == section &&
        (item.front().isDigit() || last->text.endsWith(':')))
        last->items += (last->items.isEmpty() ? "\n\n" : "\n") + item;
}

// Tables and pictures are no answers.
void addParagraphs(std::vector<Paragraph>& all, const QString& chapter, const QString& markdown)
{
    static const QRegularExpression between("\\n\\s*\\n|\\n(?=- |\\d\\. )");
    static const QRegularExpression subject("^(?:- |\\d\\. )?\\*\\*(.+?)\\*\\*",
                                            QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression bullet("^(- |\\d\\. )");
    QString section;
    QString menu;
    for (QString text : markdown.split(between, Qt::SkipEmptyParts)) {
        text = text.trimmed().replace("](#", "](" + chapter + ".md#");
        if (text.startsWith('#')) {
            section = text.section(' ', 1);
            continue;
        }
        if (text.startsWith('|') || text.startsWith('!'))
            continue;
        if (text.startsWith("Tout ")) {
            menu = "\n" + text;
            continue;
        }
        const bool isItem = text.contains(bullet);
        if (isItem)
            addToItsIntroduction(all, section, text);
        const QString beginning = subject.match(text).captured(1);
        all.push_back({.chapter = chapter,
                       .section = section,
                       .place = placeName(section),
                       .name = placeName(QString(text).remove(bullet)),
                       .text = text,
                       .menu = menu,
                       .isItem = isItem,
                       .subject = foldText(beginning),
                       .subjects = {wordsToFind(beginning)}});
    }
}

void addWordsOfTheList(std::vector<Paragraph>& all, const QString& list)
{
    static const QRegularExpression row("^\\| (.+) \\| \\[(.+)\\]\\((.+)\\.md#?(.*)\\) \\|$",
                                        QRegularExpression::MultilineOption);
    for (const QRegularExpressionMatch& word : row.globalMatch(list)) {
        const QString section = word.captured(4);
        const QString beginning = placeName(word.captured(2));
        const auto place = std::ranges::find_if(all, [&](const Paragraph& paragraph) {
            return paragraph.chapter == word.captured(3) &&
                   (section.isEmpty() || paragraph.place == section) &&
                   (paragraph.name.startsWith(beginning) || paragraph.place == beginning);
        });
        if (place != all.end()) {
            place->subject += ' ' + foldText(word.captured(1));
            for (const QString& one : word.captured(1).split(", "))
                place->subjects << wordsToFind(one);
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

// With the double letters that the guide gives it: "accompte" is "acompte".
QString spelled(const std::vector<Paragraph>& all, const QString& word)
{
    static const QRegularExpression letter("([A-Z])\\1*");
    const QRegularExpression asTyped("\\b" + word);
    const QRegularExpression anyDoubles("\\b" + QString(word).replace(letter, "\\1+") + "\\b");
    QString inGuide = word;
    for (const Paragraph& paragraph : all) {
        if (paragraph.words.contains(asTyped))
            return word;
        if (const auto found = anyDoubles.match(paragraph.words); found.hasMatch())
            inGuide = found.captured();
    }
    return inGuide;
}

// A word counts for more when few paragraphs have it. Returns how much.
double weigh(std::vector<Paragraph>& all, const QRegularExpression& word, double certainty)
{
    std::vector<Paragraph*> having;
    for (Paragraph& paragraph : all) {
        if (paragraph.words.contains(word))
            having.push_back(&paragraph);
    }
    if (having.empty())
        return 0;
    const double weight = certainty * std::log(1 + double(all.size()) / double(having.size()));
    for (Paragraph* paragraph : having)
        paragraph->weight += paragraph->subject.contains(word) ? 2 * weight : weight;
    return weight;
}

// One that no paragraph has finds those of its family: "démissionné" finds "démission".
double weigh(std::vector<Paragraph>& all, const QString& word)
{
    for (const QString ending : {"[SX]?\\b", ""}) {
        if (const double weight = weigh(all, QRegularExpression("\\b" + word + ending), 1))
            return weight;
    }
    const qsizetype shortest =
        std::max(std::min(word.size(), shortestRoot), word.size() - longestEnding);
    for (qsizetype length = word.size() - 1; length >= shortest; --length) {
        if (const double weight =
                weigh(all, QRegularExpression("\\b" + word.left(length)), familyCertainty))
            return weight;
    }
    return 0;
}

// From 0 to 1: the part of their letters that two words of one family share.
double likeness(const QString& one, const QString& other)
{
    if (one == other)
        return 1;
    const auto [end, otherEnd] = std::ranges::mismatch(one, other);
    const qsizetype root = end - one.begin();
    const qsizetype longest = std::max(one.size(), other.size());
    return root < shortestRoot || 2 * root < longest ? 0 : double(root) / double(longest);
}

// From 0 to 1: how much of the typed words and of these is the same.
double closeness(const QStringList& typed, const QStringList& words)
{
    double shared = 0;
    for (const QString& word : typed) {
        double most = 0;
        for (const QString& other : words)
            most = std::max(most, likeness(word, other));
        shared += most;
    }
    return 2 * shared / double(typed.size() + words.size());
}

// What is about these words, the best first: they, and nothing else, are its subject.
void keepAnswers(std::vector<Paragraph>& all, const QString& words)
{
    QStringList known;
    double most = 0;
    for (const QString& typed : wordsToFind(words)) {
        const QString word = spelled(all, typed);
        if (const double weight = weigh(all, word)) {
            known << word;
            most += weight;
        }
    }
    std::erase_if(all, [](const Paragraph& paragraph) { return paragraph.weight == 0; });
    for (Paragraph& paragraph : all) {
        double closest = 0;
        for (const QStringList& subject : paragraph.subjects)
            closest = std::max(closest, closeness(known, subject));
        paragraph.weight = paragraph.weight / most + closest;
    }
    std::ranges::stable_sort(all, std::greater(), &Paragraph::weight);
    const auto isFar = [&](const Paragraph& one) { return one.weight < all.front().weight / 2; };
    all.erase(std::ranges::find_if(all, isFar), all.end());
    all.erase(all.begin() + std::min(std::ssize(all), mostAnswers), all.end());
}

QString linkTo(const Paragraph& paragraph)
{
    return QString("[%1](%2.md#%3)").arg(paragraph.section, paragraph.chapter, paragraph.place);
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
    std::vector<Paragraph> all = readGuide(contentsFile);
    for (Paragraph& paragraph : all)
        paragraph.words = foldText(paragraph.text) + ' ' + paragraph.subject;
    keepAnswers(all, words);

    QString page = "# " + words.toHtmlEscaped() + "\n\n";
    if (all.empty())
        page += "Le guide n'a pas ce mot. Essayez-en un autre, ou [la liste des mots](mots.md).";
    QString last;
    for (const Paragraph& paragraph : all) {
        if (page.contains(paragraph.text)) // with its introduction
            continue;
        if (const QString link = linkTo(paragraph); link != last)
            page += "### " + (last = link) + paragraph.menu + "\n\n";
        page += paragraph.text + paragraph.items + "\n\n";
    }
    return page;
}

} // namespace ravo
