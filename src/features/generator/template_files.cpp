#include "features/generator/template_files.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/form/form_reading.h"
#include "core/printing/form/form_writing.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "features/generator/list_mask.h"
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

struct Summary {
    int source = 0;
    QByteArray list{}; // the numbers of the fields, and how many they are

    static Summary of(int source, const std::vector<int>& numbers)
    {
        Summary summary{source};
        for (const int each : numbers)
            summary.list.append(char(each & 0xFF)).append(char(each >> 8));
        return summary;
    }
    QByteArray tail() const
    {
        const int count = int(list.size()) / 2;
        const int last =
            count == 0 ? 0 : qFromLittleEndian<quint16>(list.constData() + list.size() - 2);
        return number(source, 5) + number(count, 5) + number(last, 10) + list;
    }
};

// A paragraph as fixed text: a field is "[____]", as wide as its value.
QByteArray rendition(const QTextBlock& paragraph, const ChampsModele& champs)
{
    QByteArray line;
    for (auto part = paragraph.begin(); !part.atEnd(); ++part) {
        const QTextFragment fragment = part.fragment();
        const std::optional<MarqueChamp> mark = marqueDe(fragment.charFormat());
        const auto field = mark ? champs.find(mark->numero) : champs.end();
        if (field != champs.end())
            line += '[' + QByteArray(std::max(field->second.largeur - 2, 0), '_') + ']';
        else if (!mark && !fragment.charFormat().isImageFormat())
            line += toCp1252(fragment.text()).replace('\t', QByteArray(TabWidth, ' '));
    }
    return line;
}

QByteArray letterSummary(const QString& nom, const QTextDocument& texte, const ChampsModele& champs,
                         const Summary& summary)
{
    QByteArrayList lines;
    qsizetype width = 0;
    for (QTextBlock each = texte.begin(); each.isValid() && lines.size() < MostLines;
         each = each.next()) {
        lines << rendition(each, champs);
        width = std::max(width, lines.back().size());
    }
    QByteArray bytes = letterTag.toByteArray() + horodatageGA(nom) + number(1, 5) +
                       number(int(width), 5) + number(int(lines.size()), 5) +
                       QByteArray("00000").repeated(lines.size()) + QByteArray(Reserved, '0') +
                       summary.tail();
    for (const QByteArray& line : lines)
        bytes += line.leftJustified(width, ' ');
    return bytes;
}

// The source of a summary; nothing for one that is damaged. `fixed` is what precedes it in the
// file, and `after` what follows the list of fields.
std::optional<int> readSummary(const QByteArray& bytes, qsizetype fixed, qsizetype after)
{
    const auto read = [&](qsizetype at) {
        bool valid = false;
        const int value = bytes.mid(at, 5).trimmed().toInt(&valid);
        return valid ? value : -1;
    };
    const int source = read(fixed), count = read(fixed + 5);
    const bool sound = source >= 0 && source <= 255 && count >= 0 &&
                       count <= ListeGA::colonnesMaximum &&
                       bytes.size() == fixed + 20 + 2 * count + after;
    return sound ? std::optional(source) : std::nullopt;
}

std::optional<int> letterSource(const QByteArray& bytes)
{
    const int width = bytes.mid(33, 5).trimmed().toInt(),
              lines = bytes.mid(38, 5).trimmed().toInt();
    if (!bytes.startsWith(letterTag) || width < 0 || lines < 0 || lines > MostLines)
        return std::nullopt;
    return readSummary(bytes, 43 + 5 * lines + Reserved, qsizetype(lines) * width);
}

std::optional<int> formSource(const QByteArray& bytes)
{
    return bytes.startsWith(formTag) ? readSummary(bytes, 28, 0) : std::nullopt;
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

// Adds the fields in use to the template's, and answers their new numbers. `stored` are those of
// the document on disk.
std::optional<std::map<int, int>> storeFields(const QString& nom, const std::vector<int>& stored,
                                              const std::vector<int>& used,
                                              const ChampsModele& champs)
{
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
    const std::optional<int> first = ajouteDefinitionsGA(nom, stored, columns);
    if (!first)
        return std::nullopt;
    for (auto& [old, rank] : numbers)
        rank += *first;
    for (const int old : used)
        numbers.try_emplace(old, WithoutField);
    return numbers;
}

Summary summaryOf(const std::map<int, int>& numbers, int source)
{
    std::vector<int> list;
    for (const auto& [old, number] : numbers) {
        if (number != WithoutField)
            list.push_back(number);
    }
    std::ranges::sort(list);
    return Summary::of(source, list);
}

bool storable(const QString& nom, const std::vector<int>& used)
{
    MakeDir("GA");
    return isPlainFileName(nom) && std::ssize(used) <= ListeGA::colonnesMaximum;
}

// Whether every mark or variable still has its field: without its definition it would print a
// blank.
bool complete(const std::vector<int>& used, const ChampsModele& champs)
{
    return std::ranges::all_of(used, [&](int number) {
        return number == 0 || number == WithoutField || champs.contains(number);
    });
}

// --- The print

// The rank of a field among those printed, from 1, and its cell in the mask.
QString cellOf(ImpressionModele& print, const ChampsModele& champs, int numero)
{
    const auto field = champs.find(numero);
    if (field == champs.end())
        return {};
    auto& columns = print.champs.colonnes;
    auto known = std::ranges::find(columns, numero, &ColonneGA::numero);
    if (known == columns.end()) {
        columns.push_back(field->second);
        columns.back().numero = numero;
        known = columns.end() - 1;
    }
    QString cell = GA_ChampDuMasque(*known, int(known - columns.begin()) + 1);
    const bool isText = known->champ && TypeValeurGA(known->champ->CR_Type) <= TypeValeurGA::Chaine;
    return isText ? cell.replace(u'}', QString(" %1}").arg(int(known->largeur))) : cell;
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

std::optional<LettreGA> chargeLettreGA(const QString& nom)
{
    const auto summary = contentOf(nom, ".TXT"), document = contentOf(nom, ".HED");
    const std::optional<int> source = summary ? letterSource(*summary) : std::nullopt;
    LettreGA letter{.texte = source && document ? litLettre(*document) : nullptr,
                    .champs = definitionsGA(nom),
                    .source = source.value_or(0)};
    if (!letter.texte || !complete(champsDeLaLettre(*letter.texte), letter.champs))
        return std::nullopt;
    return letter;
}

bool enregistreLettreGA(const QString& nom, const QTextDocument& texte, const ChampsModele& champs,
                        int source)
{
    const std::vector<int> used = champsDeLaLettre(texte);
    if (!storable(nom, used))
        return false;
    const std::optional<QByteArray> former = contentOf(nom, ".HED");
    const std::unique_ptr<QTextDocument> stored = former ? litLettre(*former) : nullptr;
    const auto numbers =
        storeFields(nom, stored ? champsDeLaLettre(*stored) : std::vector<int>(), used, champs);
    return numbers && replaceFile(fileOf(nom, ".HED"), ecritLettre(texte, *numbers)) &&
           replaceFile(fileOf(nom, ".TXT"),
                       letterSummary(nom, texte, champs, summaryOf(*numbers, source)));
}

std::optional<FormulaireGA> chargeFormulaireGA(const QString& nom)
{
    const auto summary = contentOf(nom, ".TXT"), document = contentOf(nom, ".FOR");
    const std::optional<int> source = summary ? formSource(*summary) : std::nullopt;
    FormReading reading = source && document ? readForm(*document) : FormReading();
    FormulaireGA form{std::move(reading.form), definitionsGA(nom), source.value_or(0)};
    if (!reading || !complete(fieldsOf(form.dessin), form.champs))
        return std::nullopt;
    return form;
}

bool enregistreFormulaireGA(const QString& nom, const Form& dessin, const ChampsModele& champs,
                            int source)
{
    const std::vector<int> used = fieldsOf(dessin);
    if (!storable(nom, used))
        return false;
    const std::optional<QByteArray> former = contentOf(nom, ".FOR");
    const FormReading stored = former ? readForm(*former) : FormReading();
    const auto numbers = storeFields(nom, fieldsOf(stored.form), used, champs);
    if (!numbers)
        return false;
    Form renumbered = dessin;
    for (TObjetItem* variable : variablesOf(renumbered))
        variable->setFieldNumber(numbers->at(variable->fieldNumber()));
    return replaceFile(fileOf(nom, ".FOR"), formFile(renumbered)) &&
           replaceFile(fileOf(nom, ".TXT"), formTag.toByteArray() + horodatageGA(nom) +
                                                summaryOf(*numbers, source).tail());
}

std::optional<ImpressionModele> impressionDeLettre(const QString& nom)
{
    const std::optional<LettreGA> letter = chargeLettreGA(nom);
    if (!letter)
        return std::nullopt;
    ImpressionModele print;
    print.champs.source = letter->source;
    const std::unique_ptr<QTextDocument> widest = litLettre(ecritLettre(*letter->texte));
    remplitMarques(
        *widest, [&](const MarqueChamp& mark) { return widestValue(letter->champs, mark.numero); });
    metEnPage(*widest, LargeurLettre);

    for (const PageDeLettre& page : pagesDeLettre(*widest, HauteurLettre)) {
        const auto paragraph = [](int number, int line) {
            return line == 0 ? QString::number(number) : QString("%1:%2").arg(number).arg(line);
        };
        if (!print.masque.isEmpty())
            print.masque += "  page\n";
        print.masque += QString("  letter \"%1\" %2 %3 %4\n")
                            .arg(fileOf(nom, ".HED"), paragraph(page.premier, page.premiereLigne),
                                 paragraph(page.dernier, page.derniereLigne))
                            .arg(page.hauteur / TwipsPerMillimetre, 0, 'f', 1);
        const std::unique_ptr<QTextDocument> part =
            extraitDeLettre(*letter->texte, page.premier, page.dernier);
        std::set<int> known;
        visiteMarques(*part, [&](QTextCursor&, const MarqueChamp& mark) {
            if (letter->champs.contains(mark.numero) && known.insert(mark.repere).second)
                print.masque += QString("    | %1 ").arg(mark.repere) +
                                cellOf(print, letter->champs, mark.numero) + '\n';
        });
    }
    return print;
}

std::optional<ImpressionModele> impressionDeFormulaire(const QString& nom)
{
    const std::optional<FormulaireGA> form = chargeFormulaireGA(nom);
    if (!form)
        return std::nullopt;
    ImpressionModele print;
    print.champs.source = form->source;
    print.paysage = form->dessin.page.orientation == Orientation::Paysage;
    print.masque = QString("  form \"%1\"\n").arg(fileOf(nom, ".FOR"));
    for (const FormSheet& sheet : printedSheets(form->dessin)) {
        for (const TObjetItem& item : sheet.objects) {
            if (item.is(FormKind::Variable))
                print.masque += "    | " + cellOf(print, form->champs, item.fieldNumber()) + '\n';
        }
    }
    return print;
}

QString masqueAutourDUneListe(const QString& nom, std::vector<ColonneGA>& champs)
{
    static const QRegularExpression cell("\\{c(\\d+)");
    std::optional<ImpressionModele> print = impressionDeLettre(nom);
    if (!print)
        print = impressionDeFormulaire(nom);
    if (!print)
        return {};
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
