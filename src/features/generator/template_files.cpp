#include "features/generator/template_files.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/form/form_reading.h"
#include "core/printing/form/form_writing.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "features/generator/documents.h"
#include "features/generator/list_mask.h"
#include "features/generator/template_editor.h"
#include "toolkit/fields/word-processor/letter_document.h"

#include <QFile>
#include <QRegularExpression>
#include <QTextBlock>
#include <QtEndian>

#include <set>

namespace ravo {

namespace {

constexpr QByteArrayView letterTag = "TT090209", formTag = "FO090209";
constexpr int Reserved = 132;
constexpr int MostLines = 500;
constexpr int TabWidth = 9;
// The number of a mark or a variable that has lost its field: it prints a blank.
constexpr int WithoutField = 9999;

QString fileOf(const QString& nom, const char* extension)
{
    return "GA/" + nom + extension;
}

std::optional<QByteArray> contentOf(const QString& nom, const char* extension)
{
    constexpr qint64 Largest = 64 << 20;
    QFile file(productPath(fileOf(nom, extension)));
    if (!isPlainFileName(nom) || !file.open(QIODevice::ReadOnly) || file.size() > Largest)
        return std::nullopt;
    return file.readAll();
}

// --- The summaries

QByteArray number(int value, int width)
{
    return QByteArray::number(value).rightJustified(width, ' ');
}

// What ends both sorts of summary: the source, and the numbers of the fields.
QByteArray summaryEnd(int source, const std::vector<int>& numbers)
{
    QByteArray list;
    for (const int each : numbers)
        list.append(char(each & 0xFF)).append(char(each >> 8));
    const int last = numbers.empty() ? 0 : std::ranges::max(numbers);
    return number(source, 5) + number(int(numbers.size()), 5) + number(last, 10) + list;
}

// A paragraph as fixed text: a field is "[____]", as wide as its value. Their numbers join `marks`.
// A list takes the whole line.
std::optional<QByteArray> rendition(const QTextBlock& paragraph, const ChampsModele& champs,
                                    std::vector<int>& marks)
{
    QByteArray line;
    const std::size_t before = marks.size();
    for (auto part = paragraph.begin(); !part.atEnd(); ++part) {
        const QTextFragment fragment = part.fragment();
        const std::optional<MarqueChamp> mark = markOf(fragment.charFormat());
        const auto field = mark ? champs.find(mark->numero) : champs.end();
        if (field != champs.end()) {
            if (!listeDuChamp(field->second).isEmpty()) {
                marks.resize(before);
                marks.push_back(field->first);
                return std::nullopt;
            }
            for (int count = fragment.length(); count > 0; --count) {
                line += '[' + QByteArray(std::max(field->second.largeur - 2, 0), '_') + ']';
                marks.push_back(field->first);
            }
        } else if (!mark && !fragment.charFormat().isImageFormat()) {
            line += toCp1252(fragment.text()).replace('\t', QByteArray(TabWidth, ' '));
        }
    }
    return line;
}

QByteArray letterSummary(const QString& nom, const QTextDocument& texte, const ChampsModele& champs,
                         const std::map<int, int>& numbers, int source)
{
    std::vector<std::optional<QByteArray>> lines;
    std::vector<int> marks;
    qsizetype width = 0;
    for (QTextBlock each = texte.begin(); each.isValid() && std::ssize(lines) < MostLines;
         each = each.next()) {
        lines.push_back(rendition(each, champs, marks));
        width = std::max(width, lines.back() ? lines.back()->size() : 2);
    }
    marks.resize(std::min<std::size_t>(marks.size(), ListeGA::colonnesMaximum));
    for (int& mark : marks)
        mark = numbers.at(mark);
    QByteArray bytes = letterTag.toByteArray() + horodatageGA(nom) + number(1, 5) +
                       number(int(width), 5) + number(int(lines.size()), 5) +
                       QByteArray("00000").repeated(qsizetype(lines.size())) +
                       QByteArray(Reserved, '0') + summaryEnd(source, marks);
    for (const std::optional<QByteArray>& line : lines)
        bytes += line ? line->leftJustified(width, ' ') : '[' + QByteArray(width - 2, '_') + ']';
    return bytes;
}

struct Summary {
    int source = 0;
    std::vector<int> fields{};
    QByteArrayList lines{}; // of a letter
};

int numberAt(const QByteArray& bytes, qsizetype at)
{
    bool valid = false;
    const int value = bytes.mid(at, 5).trimmed().toInt(&valid);
    return valid ? value : -1;
}

// Nothing for one that is damaged. `fixed` is what precedes its end in the file, and `after` what
// follows it.
std::optional<Summary> readSummary(const QByteArray& bytes, qsizetype fixed, qsizetype after)
{
    constexpr int Numbers = 20;
    const int source = numberAt(bytes, fixed), count = numberAt(bytes, fixed + 5);
    if (source < 0 || source > 255 || count < 0 || count > ListeGA::colonnesMaximum ||
        bytes.size() != fixed + Numbers + 2 * count + after)
        return std::nullopt;
    Summary summary{source};
    for (int rank = 0; rank < count; ++rank)
        summary.fields.push_back(
            qFromLittleEndian<quint16>(bytes.constData() + fixed + Numbers + 2 * rank));
    return summary;
}

std::optional<Summary> letterSummaryOf(const QByteArray& bytes)
{
    const int first = numberAt(bytes, 28), last = numberAt(bytes, 33), count = numberAt(bytes, 38);
    if (!hasMarkGA(bytes, letterTag) || first < 1 || last < first - 1 || count < 0 ||
        count > MostLines)
        return std::nullopt;
    const int width = last - first + 1;
    const qsizetype text = qsizetype(count) * width;
    std::optional<Summary> summary = readSummary(bytes, 43 + 5 * count + Reserved, text);
    for (int line = 0; summary && line < count; ++line)
        summary->lines << QByteArray(first - 1, ' ') +
                              bytes.mid(bytes.size() - text + qsizetype(line) * width, width);
    return summary;
}

bool endsPage(const ChampsModele& champs, int numero)
{
    const auto field = champs.find(numero);
    return field != champs.end() && field->second.champ &&
           field->second.champ->CR_Groupe == GroupeGA::Textes &&
           field->second.champ->CR_Numero == GroupeGA::saut;
}

// The letter that the fixed text of its summary describes.
std::unique_ptr<QTextDocument> letterFrom(const Summary& summary, const ChampsModele& champs)
{
    constexpr int UsualColumns = 80, UsualPoints = 10;
    static const QRegularExpression place("\\[_*\\]");
    const qsizetype columns = summary.lines.isEmpty() ? 0 : summary.lines.front().size();
    QTextCharFormat text;
    text.setFontFamilies({"Liberation Mono"});
    text.setFontPointSize(double(UsualPoints * UsualColumns) /
                          double(std::max<qsizetype>(columns, UsualColumns)));

    std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    letter->setUndoRedoEnabled(false);
    QTextCursor cursor(letter.get());
    cursor.setBlockCharFormat(text);
    auto field = summary.fields.begin();
    bool first = true, newPage = false;
    for (const QByteArray& bytes : summary.lines) {
        QString line = fromCp1252(bytes);
        while (line.endsWith(u' '))
            line.chop(1);
        if (line.startsWith(u'[') && field != summary.fields.end() && endsPage(champs, *field)) {
            ++field;
            newPage = true;
            continue;
        }
        QTextBlockFormat paragraph;
        if (std::exchange(newPage, false))
            paragraph.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
        if (!std::exchange(first, false))
            cursor.insertBlock(paragraph, text);
        qsizetype from = 0;
        for (const auto& match : place.globalMatch(line)) {
            if (field == summary.fields.end())
                break;
            const int numero = *field++;
            const auto known = champs.find(numero);
            cursor.insertText(line.mid(from, match.capturedStart() - from), text);
            if (known != champs.end())
                cursor.insertText(
                    QString(QChar::ObjectReplacementCharacter),
                    formatDeMarque({numero, known->second.titre, decritPourCopie(known->second)},
                                   text));
            from = match.capturedEnd();
        }
        cursor.insertText(line.mid(from), text);
    }
    letter->setUndoRedoEnabled(true);
    letter->setModified(false);
    return letter;
}

std::optional<Summary> formSummaryOf(const QByteArray& bytes)
{
    return hasMarkGA(bytes, formTag) ? readSummary(bytes, 28, 0) : std::nullopt;
}

// --- The fields

std::vector<int> fieldsOf(const Form& form)
{
    Form copy = form;
    std::vector<int> numbers;
    for (const TObjetItem* variable : variablesOf(copy))
        numbers.push_back(variable->fieldNumber());
    return numbers;
}

// With the fields that their calculations name, which need not be in the document themselves.
std::vector<int> withCited(std::vector<int> used, const ChampsModele& champs)
{
    for (std::size_t rank = 0, count = used.size(); rank < count; ++rank) {
        const auto field = champs.find(used[rank]);
        if (field == champs.end() || field->second.champ)
            continue;
        for (const int cited : champsCites(field->second.calcul)) {
            if (champs.contains(cited) && std::ranges::count(used, cited) == 0)
                used.push_back(cited);
        }
    }
    return used;
}

// Adds the fields in use to the template's, and answers their new numbers. `onDisk` are those of
// the document as it is stored.
std::optional<std::map<int, int>> storeFields(const QString& nom, const std::vector<int>& onDisk,
                                              const std::vector<int>& inDocument,
                                              const ChampsModele& champs)
{
    const std::vector<int> stored = withCited(onDisk, definitionsGA(nom));
    const std::vector<int> used = withCited(inDocument, champs);
    std::vector<ColonneGA> columns;
    std::map<int, int> numbers;
    for (const int old : used) {
        const auto field = champs.find(old);
        if (numbers.contains(old) || field == champs.end())
            continue;
        numbers[old] = int(columns.size());
        columns.push_back(field->second);
        columns.back().numero = old;
    }
    const std::optional<int> first = addDefinitionsGA(nom, stored, columns);
    if (!first)
        return std::nullopt;
    for (auto& [old, rank] : numbers)
        rank += *first;
    for (const int old : used)
        numbers.try_emplace(old, WithoutField);
    return numbers;
}

bool storable(const QString& nom, const std::vector<int>& used, const ChampsModele& champs)
{
    MakeDir("GA");
    return isPlainFileName(nom) && std::ssize(withCited(used, champs)) <= ListeGA::colonnesMaximum;
}

// Whether every mark or variable still has its field: without its definition it would print a
// blank.
bool complete(const std::vector<int>& used, const ChampsModele& champs)
{
    return std::ranges::all_of(used, [&](int number) {
        return number == 0 || number == WithoutField || champs.contains(number);
    });
}

// Keeps the fields in use, with short numbers: those on the disk are of use to a save alone.
std::map<int, int> renumber(ChampsModele& champs, const std::vector<int>& inDocument)
{
    std::map<int, int> numbers;
    for (const int numero : withCited(inDocument, champs)) {
        if (champs.contains(numero))
            numbers.try_emplace(numero, int(numbers.size()) + 1);
    }
    ChampsModele kept;
    for (const auto& [old, numero] : numbers) {
        ColonneGA& champ = kept[numero] = champs.at(old);
        champ.numero = numero;
        champ.calcul = renumeroteCalcul(champ.calcul, numbers);
    }
    champs = std::move(kept);
    return numbers;
}

// --- The print

// The rank of a field among those printed, from 1, and its cell in the mask.
QString cellOf(ImpressionModele& print, const ChampsModele& champs, int numero)
{
    const auto field = champs.find(numero);
    if (field == champs.end())
        return {};
    auto& columns = print.champs.colonnes;
    const auto rankOf = [&](int wanted) {
        const auto known = std::ranges::find(columns, wanted, &ColonneGA::numero);
        const int rank = int(known - columns.begin()) + 1;
        if (known == columns.end()) {
            columns.push_back(champs.at(wanted));
            columns.back().numero = wanted;
        }
        return rank;
    };
    const int rank = rankOf(numero);
    for (const int each : withCited({numero}, champs))
        rankOf(each);
    const ColonneGA& shown = field->second;
    QString cell = GA_ChampDuMasque(shown, rank);
    const bool isText = shown.champ && TypeValeurGA(shown.champ->CR_Type) <= TypeValeurGA::Chaine;
    return isText ? cell.replace(u'}', QString(" %1}").arg(int(shown.largeur))) : cell;
}

// The widest value of a field, which may still be cut between two lines.
QString widestValue(const ChampsModele& champs, int numero)
{
    constexpr int Word = 9;
    const auto field = champs.find(numero);
    QString value(field == champs.end() ? 0 : field->second.largeur, u'0');
    for (qsizetype at = Word; at < value.size(); at += Word + 1)
        value[at] = u' ';
    return value;
}

} // namespace

QString listeDuChamp(const ColonneGA& champ)
{
    const bool isList = champ.champ && champ.champ->CR_Groupe == GroupeGA::Textes &&
                        champ.champ->CR_Numero == GroupeGA::liste;
    return isList ? champ.titre.text().section(u'\\', -1).section(u'.', 0, 0) : QString();
}

std::optional<LettreGA> loadLettreGA(const QString& nom)
{
    const auto file = contentOf(nom, ".TXT"), document = contentOf(nom, ".HED");
    const std::optional<Summary> summary = file ? letterSummaryOf(*file) : std::nullopt;
    if (!summary || !updateGA(nom, *file, letterTag))
        return std::nullopt;
    LettreGA letter{.texte = nullptr, .champs = definitionsGA(nom), .source = summary->source};
    letter.texte = document ? readLettre(*document) : letterFrom(*summary, letter.champs);
    if (!letter.texte || !complete(champsDeLaLettre(*letter.texte), letter.champs))
        return std::nullopt;
    const std::map<int, int> numbers = renumber(letter.champs, champsDeLaLettre(*letter.texte));
    letter.texte->setUndoRedoEnabled(false);
    visiteMarques(*letter.texte, [&](QTextCursor& selection, MarqueChamp mark) {
        if (const auto number = numbers.find(mark.numero); number != numbers.end()) {
            mark.numero = number->second;
            selection.setCharFormat(formatDeMarque(mark, selection.charFormat()));
        }
    });
    letter.texte->setUndoRedoEnabled(true);
    letter.texte->setModified(false);
    return letter;
}

bool saveLettreGA(const QString& nom, const QTextDocument& texte, const ChampsModele& champs,
                  int source)
{
    const std::vector<int> used = champsDeLaLettre(texte);
    if (!storable(nom, used, champs))
        return false;
    const std::optional<QByteArray> former = contentOf(nom, ".HED");
    const std::unique_ptr<QTextDocument> stored = former ? readLettre(*former) : nullptr;
    const auto numbers =
        storeFields(nom, stored ? champsDeLaLettre(*stored) : std::vector<int>(), used, champs);
    return numbers && replaceFile(fileOf(nom, ".HED"), writeLettre(texte, *numbers)) &&
           replaceFile(fileOf(nom, ".TXT"), letterSummary(nom, texte, champs, *numbers, source));
}

std::optional<FormulaireGA> loadFormulaireGA(const QString& nom)
{
    const auto file = contentOf(nom, ".TXT"), document = contentOf(nom, ".FOR");
    const std::optional<Summary> summary = file ? formSummaryOf(*file) : std::nullopt;
    FormReading reading = summary && document ? readForm(*document) : FormReading();
    if (!reading || !updateGA(nom, *file, formTag))
        return std::nullopt;
    FormulaireGA form{std::move(reading.form), definitionsGA(nom), summary->source};
    if (!complete(fieldsOf(form.dessin), form.champs))
        return std::nullopt;
    const std::map<int, int> numbers = renumber(form.champs, fieldsOf(form.dessin));
    for (TObjetItem* variable : variablesOf(form.dessin)) {
        if (const auto number = numbers.find(variable->fieldNumber()); number != numbers.end())
            variable->setFieldNumber(number->second);
    }
    return form;
}

bool saveFormulaireGA(const QString& nom, const Form& dessin, const ChampsModele& champs,
                      int source)
{
    const std::vector<int> used = fieldsOf(dessin);
    if (!storable(nom, used, champs))
        return false;
    const std::optional<QByteArray> former = contentOf(nom, ".FOR");
    const FormReading stored = former ? readForm(*former) : FormReading();
    const auto numbers = storeFields(nom, fieldsOf(stored.form), used, champs);
    if (!numbers)
        return false;
    Form renumbered = dessin;
    for (TObjetItem* variable : variablesOf(renumbered))
        variable->setFieldNumber(numbers->at(variable->fieldNumber()));
    std::vector<int> list;
    for (const auto& [old, number] : *numbers) {
        if (number != WithoutField && std::ranges::count(used, old) != 0)
            list.push_back(number);
    }
    std::ranges::sort(list);
    return replaceFile(fileOf(nom, ".FOR"), formFile(renumbered)) &&
           replaceFile(fileOf(nom, ".TXT"),
                       formTag.toByteArray() + horodatageGA(nom) + summaryEnd(source, list));
}

namespace {

// Those paragraphs on sheets of that height, with their numbers in the whole letter.
std::vector<PageDeLettre> piecesOf(const QTextDocument& letter, int first, int last, double height)
{
    if (first > last)
        return {};
    const std::unique_ptr<QTextDocument> part = extraitDeLettre(letter, first, last);
    layOutPage(*part, LargeurLettre);
    std::vector<PageDeLettre> pages = pagesDeLettre(*part, height);
    for (PageDeLettre& page : pages) {
        page.premier += first - 1;
        page.dernier += first - 1;
    }
    return pages;
}

// What follows a list stays whole when it is short, and otherwise flows from page to page.
double heightOfPieces(const QTextDocument& letter, int first, double page)
{
    constexpr int MostPieces = 40;
    double total = 0;
    for (const PageDeLettre& each : piecesOf(letter, first, letter.blockCount(), page))
        total += each.hauteur;
    return total <= page / 2 ? page : std::clamp(total / MostPieces, page / 4, page);
}

// Where the letter's list prints: between these paragraphs. It takes the place of its own, unless
// that one has a text too.
struct PlaceOfList {
    int after = 0, next = 0;
};
std::optional<PlaceOfList> placeOfList(QTextDocument& letter, const ChampsModele& champs,
                                       QString& liste, QString& manque)
{
    std::optional<PlaceOfList> place;
    visiteMarques(letter, [&](QTextCursor& selection, const MarqueChamp& mark) {
        const auto field = champs.find(mark.numero);
        const QString name = field == champs.end() ? QString() : listeDuChamp(field->second);
        if (name.isEmpty())
            return;
        if (!etatNomme(name) || !GAEDITE_ChargeListe(name)) {
            manque = name;
        } else if (!place) {
            const int paragraph = selection.blockNumber() + 1;
            const bool alone = selection.block().text().trimmed().size() == 1;
            place = {alone ? paragraph - 1 : paragraph, paragraph + 1};
            liste = name;
        }
    });
    return place;
}

} // namespace

std::optional<ImpressionModele> impressionDeLettre(const QString& nom, double autour,
                                                   bool avecListe)
{
    constexpr int MostBlocks = 60;
    const std::optional<LettreGA> letter = loadLettreGA(nom);
    // The pages are drawn from the document's file.
    if (!letter || (!QFile::exists(productPath(fileOf(nom, ".HED"))) &&
                    !replaceFile(fileOf(nom, ".HED"), writeLettre(*letter->texte))))
        return std::nullopt;
    ImpressionModele print;
    print.champs.source = letter->source;
    const std::unique_ptr<QTextDocument> widest = readLettre(writeLettre(*letter->texte));
    const std::optional<PlaceOfList> list =
        avecListe ? placeOfList(*widest, letter->champs, print.liste, print.manque) : std::nullopt;
    const int next = list ? list->next : 0;
    fillMarques(*widest,
                [&](const MarqueChamp& mark) { return widestValue(letter->champs, mark.numero); });

    const double room = HauteurLettre - autour;
    std::vector<PageDeLettre> pages =
        piecesOf(*widest, 1, list ? list->after : widest->blockCount(), room);
    print.avant = int(pages.size());
    if (list)
        std::ranges::copy(
            piecesOf(*widest, next, widest->blockCount(), heightOfPieces(*widest, next, room)),
            std::back_inserter(pages));
    print.enMorceaux = list || (autour > 0 && pages.size() > 1);
    if (room <= 0 || (print.enMorceaux && pages.size() > MostBlocks))
        return std::nullopt;

    for (const PageDeLettre& page : pages) {
        const auto paragraph = [](int number, int line) {
            return line == 0 ? QString::number(number) : QString("%1:%2").arg(number).arg(line);
        };
        const int rank = int(print.sauts.size());
        const bool wanted =
            page.premiereLigne == 0 &&
            widest->findBlockByNumber(page.premier - 1).blockFormat().pageBreakPolicy() &
                QTextFormat::PageBreak_AlwaysBefore;
        print.sauts.push_back(rank > 0 && (rank < print.avant || wanted));
        print.hauteur += page.hauteur;
        if (print.enMorceaux)
            print.masque += QString("  block %1\n%2")
                                .arg(blocsDuTableau + 1 + rank)
                                .arg(rank == print.avant ? "  space 2\n" : "");
        else if (rank > 0)
            print.masque += "  page\n";
        print.masque += QString("  letter \"%1\" %2 %3 %4\n")
                            .arg(fileOf(nom, ".HED"), paragraph(page.premier, page.premiereLigne),
                                 paragraph(page.dernier, page.derniereLigne))
                            .arg(page.hauteur / TwipsPerMillimetre, 0, 'f', 1);
        const std::unique_ptr<QTextDocument> part =
            extraitDeLettre(*letter->texte, page.premier, page.dernier);
        std::set<int> known;
        visiteMarques(*part, [&](QTextCursor&, const MarqueChamp& mark) {
            const auto field = letter->champs.find(mark.numero);
            if (field != letter->champs.end() && listeDuChamp(field->second).isEmpty() &&
                known.insert(mark.repere).second)
                print.masque += QString("    | %1 ").arg(mark.repere) +
                                cellOf(print, letter->champs, mark.numero) + '\n';
        });
    }
    return print;
}

std::optional<ImpressionModele> impressionDeFormulaire(const QString& nom)
{
    const std::optional<FormulaireGA> form = loadFormulaireGA(nom);
    if (!form)
        return std::nullopt;
    ImpressionModele print;
    print.champs.source = form->source;
    print.paysage = form->dessin.page.orientation == Orientation::Paysage;
    print.masque = QString("  form \"%1\"\n").arg(fileOf(nom, ".FOR"));
    for (const FormSheet& sheet : printedSheets(form->dessin)) {
        print.hauteur += sheet.height;
        for (const TObjetItem& item : sheet.objects) {
            if (item.is(FormKind::Variable))
                print.masque += "    | " + cellOf(print, form->champs, item.fieldNumber()) + '\n';
        }
    }
    return print;
}

std::map<QString, QStringList> utilisateursDesDocuments()
{
    std::map<QString, QStringList> users;
    for (const FETATS& etat : records(openCatalogueGA(), 1)) {
        std::set<QString> held;
        for (const QString& nom : {etat.ET_Entete.text(), etat.ET_Pied.text(), etat.ET_Fin.text()})
            held.insert(nom.trimmed());
        const std::optional<LettreGA> letter =
            etat.ET_Genre == GenreDocumentGA::Lettre ? loadLettreGA(etat.ET_Nom) : std::nullopt;
        if (letter) {
            for (const int numero : champsDeLaLettre(*letter->texte)) {
                if (const auto champ = letter->champs.find(numero); champ != letter->champs.end())
                    held.insert(listeDuChamp(champ->second));
            }
        }
        held.erase(QString());
        for (const QString& nom : held)
            users[nom] << etat.ET_Titre.text();
    }
    return users;
}

QString masqueAutourDUneListe(const QString& nom, std::vector<ColonneGA>& champs, double& hauteur)
{
    static const QRegularExpression cell("\\{c(\\d+)");
    std::optional<ImpressionModele> print = impressionDeLettre(nom, 0, false);
    if (!print)
        print = impressionDeFormulaire(nom);
    if (!print)
        return {};
    constexpr double gap = 3 * TwipsPerMillimetre;
    hauteur += print->hauteur + gap;
    QString source;
    qsizetype from = 0;
    const QString page = print->masque.remove("  page\n");
    for (const auto& match : cell.globalMatch(page)) {
        source += page.mid(from, match.capturedStart() - from) +
                  QString("{h%1").arg(match.captured(1).toInt() + champs.size());
        from = match.capturedEnd();
    }
    champs.insert(champs.end(), print->champs.colonnes.begin(), print->champs.colonnes.end());
    return source + page.mid(from);
}

} // namespace ravo
