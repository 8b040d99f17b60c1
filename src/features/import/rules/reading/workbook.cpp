#include "features/import/rules/reading/workbook.h"

#include "core/forms/field_input.h"
#include "core/forms/field_text.h"
#include "core/forms/screen_choices.h"
#include "core/platform/code_pages.h"
#include "core/printing/import/format_source.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/import/rules/kinds/records/links.h"
#include "features/import/rules/reading/cell_values.h"
#include "features/import/rules/reading/code_titles.h"
#include "features/import/rules/report.h"

#include <QDate>
#include <QFile>
#include <QLocale>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QStringDecoder>

#include <sys/resource.h>

namespace ravo {

using namespace cell_values;

namespace {

constexpr int timeLimit = 120'000;
constexpr rlim_t largestSheet = 100 << 20;
constexpr const char* firstRows = "--export-range=A1:ALL50000";
constexpr char16_t marker = u'.';
constexpr int significant = 12;  // digits of a number
constexpr int mostEmptyRows = 3; // in the middle of a table

bool isEmptyRow(const QStringList& cells)
{
    return std::ranges::all_of(cells, [](const QString& cell) { return isBlank(cell); });
}

struct Cells {
    std::vector<QStringList> rows; // up to the empty one that ends the table
    bool moreFollows = false;      // and something comes after that one
    int before = 0;                // the rows of the file that come before these
    int openQuote = 0; // the row of a quote that takes the next ones for the rest of its cell
};

int filledCells(const QStringList& cells)
{
    return int(std::ranges::count_if(cells, [](const QString& cell) { return !isBlank(cell); }));
}

// Whether the row after some empty ones goes on with the table, rather than being a note under it.
bool goesOn(const std::vector<QStringList>& rows)
{
    int fewest = 0;
    for (std::size_t row = 1; row + 1 < rows.size(); ++row) {
        const int filled = filledCells(rows[row]);
        if (filled > 0 && (fewest == 0 || filled < fewest))
            fewest = filled;
    }
    return filledCells(rows.back()) >= std::max((fewest + 1) / 2, 2);
}

// In UTF-8, one row after the other. A quoted cell may hold separators, line ends and doubled
// quotes. A workbook with a stray cell on its last row has a million rows of empty cells, which are
// not kept.
Cells rowsOf(QByteArrayView text, char separator)
{
    Cells all;
    std::vector<QStringList>& rows = all.rows;
    QStringList cells;
    QByteArray cell;
    int emptyCells = 0; // since the last cell of the row that has something
    int emptyRows = 0;  // since the last row that has something
    bool quoted = false;
    bool overLines = false;
    // One that was only the first character of a comment ends in the middle of another cell.
    const auto endsACell = [&](qsizetype at) {
        return at >= text.size() || text[at] == separator || text[at] == '\n';
    };
    const auto noteOpenQuote = [&] {
        if (all.openQuote == 0)
            all.openQuote = int(rows.size()) + 1;
    };
    const auto endCell = [&] {
        if (cell.isEmpty()) {
            ++emptyCells;
            return;
        }
        cells.resize(cells.size() + std::exchange(emptyCells, 0));
        // Some systems write an accent as a character of its own, which no record can hold.
        cells
            << QString::fromUtf8(std::exchange(cell, {})).normalized(QString::NormalizationForm_C);
    };
    const auto endRow = [&] {
        emptyCells = 0;
        rows.push_back(std::exchange(cells, {}));
    };
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '"' && (quoted || cell.isEmpty() || cell == "=")) {
            if (quoted && i + 1 < text.size() && text[i + 1] == '"')
                cell += text[++i];
            else
                quoted = !quoted;
            if (!quoted && std::exchange(overLines, false) && !endsACell(i + 1))
                noteOpenQuote();
        } else if (quoted || (c != separator && c != '\n')) {
            cell += c;
            overLines |= c == '\n';
        } else {
            endCell();
            if (c != '\n')
                continue;
            endRow();
            if (rows.size() == 1)
                continue;
            const bool isEmpty = isEmptyRow(rows.back());
            if (!isEmpty && emptyRows > 0 && !goesOn(rows)) {
                rows.resize(rows.size() - emptyRows);
                all.moreFollows = true;
                return all;
            }
            emptyRows = isEmpty ? emptyRows + 1 : 0;
            if (emptyRows > mostEmptyRows) {
                all.moreFollows = std::any_of(text.begin() + i, text.end(), [&](char next) {
                    return next != separator && next != '"' && !std::isspace(uchar(next));
                });
                rows.resize(rows.size() - emptyRows + 1);
                return all;
            }
        }
    }
    if (quoted)
        noteOpenQuote();
    endCell();
    if (!cells.isEmpty())
        endRow();
    return all;
}

// Of a file that the converter wrote. It may be large, and is not copied.
Cells rowsOfSheet(QFile& sheet)
{
    const uchar* const bytes = sheet.map(0, sheet.size());
    return bytes ? rowsOf({bytes, sheet.size()}, ';') : Cells();
}

QString textOf(const QByteArray& bytes)
{
    if (const auto marked = QStringConverter::encodingForData(bytes))
        return QStringDecoder(*marked).decode(bytes);
    return QByteArrayView(bytes).isValidUtf8() ? QString::fromUtf8(bytes) : fromCp1252(bytes);
}

// A text of cells is read as it stands: the converter would take 1/2/2026 for the 2nd of January.
Cells rowsOfText(const QByteArray& bytes)
{
    QString text = textOf(bytes);
    if (!text.contains('\n'))
        text.replace('\r', '\n');
    text.remove(u'\r').remove(QChar::ByteOrderMark);
    // How some programs tell a spreadsheet their separator
    static const QRegularExpression declaration("^\"?sep=([\t -~])\"?\n");
    const QRegularExpressionMatch declared = declaration.match(text);
    text.remove(0, declared.capturedLength());
    const QString titles = text.section('\n', 0, 0);
    const char separator = declared.hasMatch()
                               ? declared.captured(1)[0].toLatin1()
                               : std::ranges::max({';', ',', '\t'}, {}, [&](char each) {
                                     return titles.count(QLatin1Char(each));
                                 });
    Cells all = rowsOf(text.toUtf8(), separator);
    all.before = declared.hasMatch();
    for (QStringList& cells : all.rows) {
        // ="0009" is how a spreadsheet is told that a number is a text.
        for (QString& cell : cells) {
            if (cell.startsWith('='))
                cell.remove(0, 1).remove('"');
        }
    }
    return all;
}

// What a workbook shows as 7.5% it keeps as 0.075, but our rates are percentages.
void keepPercentages(std::vector<QStringList>& rows, const std::vector<QStringList>& shown)
{
    for (std::size_t row = 0; row < std::min(rows.size(), shown.size()); ++row) {
        QStringList& cells = rows[row];
        for (int i = 0; i < std::min(cells.size(), shown[row].size()); ++i) {
            bool number = false;
            const double value = cells[i].toDouble(&number);
            if (number && shown[row][i].endsWith('%'))
                cells[i] = QString::number(value * 100, 'g', significant) + '%';
        }
    }
}

bool disentLeNom(const QString& titre)
{
    static const QStringList titres{
        "NOM", "NOM ET PRENOM", "NOM PRENOM", "NOM DE FAMILLE", "NOM DU SALARIE", "SALARIE"};
    return titres.contains(foldText(titre.simplified()));
}

// Those that were written, in their order.
QStringList titlesOf(const Cells& cells)
{
    QStringList titles = cells.rows.empty() ? QStringList() : cells.rows.front();
    titles.removeIf([](const QString& title) { return isBlank(title) || title == marker; });
    return titles;
}

} // namespace

Classeur::Classeur(const FormatImport& format, const QString& liste, CodeDeCellule codeDe,
                   ControleDuNom autreNom)
    : liste_(liste), codeDe_(std::move(codeDe)), autreNom_(std::move(autreNom))
{
    using Element = FormatImport::Element;
    const auto& all = format.elements();
    auto at = std::ranges::find_if(all, [&](const Element& each) {
        return each.genre == Element::Selecteur && each.cle == liste;
    });
    const auto belongs = [&] { return at->genre == Element::Champ || at->genre == Element::Texte; };
    while (at != all.end() && (++at) != all.end() && belongs()) {
        const QString& donnee = at->champ.NomDonnee;
        if (donnee == "F_ETA.ET_APE" || donnee == "F_PSC.PS_Ape")
            ancienAPE_ = int(champs_.size());
        else if (donnee == "F_ETA.ET_CodeNAF2008" || donnee == "F_PSC.PS_CodeNAF2008")
            codeAPE_ = int(champs_.size());
        champs_.push_back(*at);
    }
}

QString Classeur::read(const QString& fichier)
{
    const QString converter = QStandardPaths::findExecutable("ssconvert");
    if (champs_.empty() || !dossier_.isValid())
        return programText(u"IMDLST").arg(liste_);
    const bool isText = fichier.endsWith(".csv", Qt::CaseInsensitive) ||
                        fichier.endsWith(".txt", Qt::CaseInsensitive);
    texteSeul_ = isText;
    if (converter.isEmpty() && !isText)
        return programText(u"IMDCNV");

    // A cell at the end of the first row keeps the rows that are empty before the titles. Each
    // sheet gets a file: in one, they would follow each other.
    const auto sheetFile = [this](int rank) {
        return dossier_.filePath(QString("feuille%1.txt").arg(rank));
    };
    const QString converted = isText ? fichier : sheetFile(0);
    QProcess process;
    process.setChildProcessModifier([] {
        const rlimit size{largestSheet, largestSheet};
        setrlimit(RLIMIT_FSIZE, &size);
    });
    const auto convert = [&](const QStringList& range, const char* numbers = "automatic",
                             const QString& sheets = "feuille%n.txt") {
        process.start(converter, QStringList{"--set", QString("IV1=") + marker} + range +
                                     QStringList{"-S", "-T", "Gnumeric_stf:stf_assistant", "-O",
                                                 QString("format=%1 separator=; eol=unix locale=C "
                                                         "charset=UTF-8")
                                                     .arg(numbers),
                                                 fichier, dossier_.filePath(sheets)});
        return process.waitForFinished(timeLimit) && process.exitStatus() == QProcess::NormalExit &&
               process.exitCode() == 0;
    };
    // A stray cell near the last corner makes a file of separators that no disk holds: what is to
    // be imported stands in the first rows.
    const bool whole = isText || convert({});
    const bool tooLarge = !whole && process.error() == QProcess::Crashed;
    QFile sheet(converted);
    if (!(whole || (tooLarge && convert({firstRows}))) || !sheet.open(QIODevice::ReadOnly)) {
        process.kill();
        process.waitForFinished();
        return programText(u"IMDCLA");
    }

    Cells cells = isText ? rowsOfText(sheet.readAll()) : rowsOfSheet(sheet);
    if (tooLarge && !isEmptyRow(cells.rows.back()))
        return programText(u"IMDCLA");
    cells.moreFollows |= tooLarge;
    if (!isText) {
        QFile shown(dossier_.filePath("montre0.txt"));
        if (!convert(tooLarge ? QStringList{firstRows} : QStringList(), "preserve",
                     "montre%n.txt") ||
            !shown.open(QIODevice::ReadOnly))
            return programText(u"IMDCLA");
        keepPercentages(cells.rows, rowsOfSheet(shown).rows);
    }
    const std::vector<QStringList>& rows = cells.rows;
    if (cells.openQuote != 0)
        return programText(u"IMDGUI").arg(cells.openQuote + cells.before);
    const QStringList titles = rows.empty() ? QStringList() : rows.front();
    findColumns(titles);
    // One title alone may be that of another list, unless the sheet has no other.
    const auto written = std::ranges::count_if(
        titles, [](const QString& title) { return !isBlank(title) && title != marker; });
    const auto known = std::ranges::count_if(colonnes_, [](int column) { return column >= 0; });
    if (known < std::clamp<qsizetype>(written, 1, 2))
        return programText(u"IMDTIT");
    for (std::size_t row = 1; row < rows.size(); ++row) {
        if (!isEmptyRow(rows[row]))
            addRow(int(row + 1) + cells.before, rows[row]);
    }
    if (cells.moreFollows)
        remarques_.push_back({int(rows.size()) + cells.before, "", programText(u"IMDVID"), false});

    for (int other = 1; !isText; ++other) {
        QFile next(sheetFile(other));
        if (!next.open(QIODevice::ReadOnly))
            break;
        const Cells unreadCells = rowsOfSheet(next);
        if (unreadCells.rows.size() > 1 && titlesOf(unreadCells) == titlesOf(cells))
            remarques_.push_back({1, "", programText(u"IMDFEU").arg(other + 1), false});
    }

    QFile text(texte());
    const bool stored = text.open(QIODevice::WriteOnly) && text.write(lignes_) == lignes_.size();
    return stored && text.flush() ? QString() : programText(u"IMDCLA");
}

bool Classeur::isOfEmployees() const
{
    return !champs_.empty() && (isMatricule(champs_[0].champ) ||
                                champs_[0].champ.NoFonction == ControleDeFiche::NouveauMatricule);
}

void Classeur::findColumns(const Cellules& titres)
{
    std::set<int> known;
    for (const FormatImport::Element& field : champs_) {
        const auto columnOf = [&](const QString& name) {
            const QString title = foldText(name);
            int column = -1;
            for (int i = 0; i < titres.size(); ++i) {
                if (title.isEmpty() || foldText(titres[i].simplified()) != title)
                    continue;
                if (column >= 0)
                    remarques_.push_back(
                        {1, titres[i], programText(u"IMDDBL").arg(i + 1).arg(column + 1), false});
                column = i;
                known.insert(i);
            }
            return column;
        };
        int column = columnOf(field.cle);
        if (column < 0)
            column = columnOf(ancienTitre(field.cle));
        colonnes_.push_back(column);
    }
    for (int i = 0; i < titres.size(); ++i) {
        if (known.contains(i) || isBlank(titres[i]) || titres[i] == marker)
            continue;
        const std::optional<std::size_t> field = champDuLibelle(titres[i]);
        if (field)
            colonnes_[*field] = i;
        else if (nom_ < 0 && autreNom_ && disentLeNom(titres[i]) && isOfEmployees()) {
            nom_ = i;
            continue;
        }
        remarques_.push_back(
            {1, titres[i],
             field ? programText(u"IMDLIB").arg(champs_[*field].cle) : programText(u"IMDCOL"),
             false});
    }
}

// The column that is still missing and that a screen calls so. A short label is that of many.
std::optional<std::size_t> Classeur::champDuLibelle(const QString& titre) const
{
    constexpr int shortest = 6;
    const QString label = foldText(titre.simplified());
    std::optional<std::size_t> only;
    for (std::size_t i = 0; label.size() >= shortest && i < champs_.size(); ++i) {
        const QString name = QString(champs_[i].champ.NomDonnee).section('.', 1);
        if (colonnes_[i] >= 0 || name.isEmpty() || !libellesDuChamp(name).contains(label))
            continue;
        if (only)
            return std::nullopt;
        only = i;
    }
    return only;
}

// An activity code has a digit more than its former one, which has a column too. It goes where it
// belongs, whichever title it stands under: people call both "APE".
QString Classeur::celluleDe(int champ, const Cellules& cellules) const
{
    const auto read = [&](int field) {
        return field < 0 || colonnes_[field] < 0 ? QString()
                                                 : cellules.value(colonnes_[field]).simplified();
    };
    if (champ != ancienAPE_ && champ != codeAPE_)
        return read(champ);
    const auto isFor = [this](int field, const QString& code) {
        static const QRegularExpression former("^[0-9]{3}[A-Z]$"), current("^[0-9]{4}[A-Z]$");
        return code.contains(field == codeAPE_ ? current : former);
    };
    const int other = champ == codeAPE_ ? ancienAPE_ : codeAPE_;
    const QString own = read(champ).remove(u'.').toUpper();
    const QString theirs = read(other).remove(u'.').toUpper();
    if (isFor(champ, theirs) && (own.isEmpty() || isFor(other, own)))
        return theirs;
    const bool goesThere = isFor(other, own) && (theirs.isEmpty() || theirs == own);
    return goesThere ? QString() : own;
}

// A cell that cannot be told whole refuses its row, unless it is only a wording.
void Classeur::addRow(int rang, const Cellules& cellules)
{
    QString line = liste_.left(longueurCleImport).leftJustified(longueurCleImport);
    const QString record = colonnes_[0] < 0 ? QString() : cellules.value(colonnes_[0]).simplified();
    // Merged cells leave it to the first of their rows.
    constexpr int groupeCle = 101;
    if (champs_[0].champ.CodeFile == groupeCle && record.isEmpty()) {
        remarques_.push_back(
            {rang, champs_[0].cle, texteErreur(ErreurImportation::LigneSansCle), true});
        return;
    }
    const QString nom = nom_ < 0 ? QString() : cellules.value(nom_).simplified();
    if (const QString autre = nom.isEmpty() ? nom : autreNom_(record, nom); !autre.isEmpty()) {
        remarques_.push_back({rang, "Nom", autre, true, record});
        return;
    }
    QString secuKey;
    for (std::size_t i = 0; i < champs_.size(); ++i) {
        const DescripteurChamp& field = champs_[i].champ;
        const QString& title = champs_[i].cle;
        // What the format passes over
        if (champs_[i].genre == FormatImport::Element::Texte) {
            line += QString(field.LG, ' ');
            continue;
        }
        QString cell = celluleDe(int(i), cellules);
        const auto refuse = [&](const QString& message) {
            remarques_.push_back({rang, title, message, true, record});
        };
        if (field.NomDonnee.endsWith("Secu_.Numero"))
            cell = numeroSecu(cell, secuKey);
        else if (field.NomDonnee.endsWith("Secu_.Cle") && cell.isEmpty())
            cell = secuKey;
        // Other numbers are written in groups too.
        static const QRegularExpression groups("^[0-9]+( [0-9]+)+$");
        if (cell.size() > field.LG && cell.contains(groups))
            cell.remove(' ');
        if (cell.startsWith('#'))
            return refuse(programText(u"IMDERR"));
        if (cell.isEmpty() && estUnNumeroDAnnexe(field.NoFonction))
            cell = "0";
        if (field.TypeChamp == FieldKind::Date && !cell.isEmpty()) {
            const std::optional<QString> date = dateOf(cell);
            if (!date)
                return refuse(texteErreur(int(ImportError::Date)));
            // Somebody may be born that day; the other dates of a payroll are seldom so old.
            const auto meant = dateThatLostItsZero(cell);
            if (meant && !QString(field.NomDonnee).contains("Naissance"))
                remarques_.push_back({rang, title,
                                      programText(u"IMDDAT").arg(*date, FormateDate(*meant)), false,
                                      record});
            cell = *date;
        }
        if (field.TypeChamp == FieldKind::Time)
            cell = QString(field.NomDonnee).endsWith("HeureFin") ? endTimeOf(cell) : timeOf(cell);
        const bool amount = field.TypeChamp == FieldKind::Constant || isRealType(field.TypeChamp);
        if (amount || (isIntegerType(field.TypeChamp) && field.CodeMulti == 0))
            cell = withoutUnit(cell);
        if (amount) {
            if (mayHaveThousands(cell, texteSeul_))
                return refuse(programText(u"IMDPNT"));
            cell = amountOf(cell, field.LG);
        }
        if (field.TypeChamp == FieldKind::Boolean)
            cell = yesOrNo(cell);
        if (field.CodeMulti != 0 && !cell.isEmpty()) {
            const std::optional<int> rank = rankOfChoice(cell, field.CodeMulti);
            if (!rank)
                return refuse(programText(u"IMDCHX").arg(choicesOf(field.CodeMulti)));
            cell = QString::number(*rank);
        }
        if (const auto nomme = cell.isEmpty() ? std::nullopt : codeDe_(field, cell)) {
            // Whose row it is, or what it is about
            if (!nomme->raison.isEmpty() && (i == 0 || estIndispensable(field)))
                return refuse(nomme->raison);
            if (!nomme->raison.isEmpty())
                remarques_.push_back({rang, title, nomme->raison, false, record});
            cell = nomme->code;
        }
        if (cell.size() > field.LG && isWording(field, cell)) {
            cell = cell.left(field.LG).trimmed();
            remarques_.push_back(
                {rang, title, programText(u"IMDCOU").arg(field.LG).arg(cell), false, record});
        }
        if (cell.size() > field.LG) {
            const bool word = isIntegerType(field.TypeChamp) && !cell[0].isDigit();
            return refuse(word ? texteErreur(int(ImportError::NotANumber))
                               : programText(u"IMDLNG").arg(field.LG).arg(cell.size()));
        }
        // An employee's is completed, unless he lives abroad.
        static const QRegularExpression fourDigits("^[0-9]{4}$");
        if (title == "Code postal" && cell.contains(fourDigits) &&
            !field.NomDonnee.startsWith("F_RENSSAL"))
            remarques_.push_back({rang, title, programText(u"IMDPOS"), false, record});
        cell = withZeros(cell, title);
        if (fromCp1252(toCp1252(cell)) != cell)
            return refuse(programText(u"IMDCAR"));
        line += cell.leftJustified(field.LG);
    }
    lignes_ += toCp1252(line) + "\r\n";
    rangs_.push_back(rang);
    fiches_ << record;
}

} // namespace ravo
