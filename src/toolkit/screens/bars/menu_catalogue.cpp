#include "toolkit/screens/bars/menu_catalogue.h"

#include "core/runtime/texts.h"

#include <QRegularExpression>

#include <set>

namespace ravo {
namespace {

constexpr QChar ruleCharacter(196);
constexpr int firstScreenWithoutMenus = 1000;

QString withMnemonic(QString label)
{
    label.replace('&', "&&");
    const qsizetype mark = label.indexOf('^');
    return mark < 0 ? label : label.replace(mark, 1, '&');
}

void applyCode(LigneMenu& row, const QString& code)
{
    const QString value = code.mid(1);
    switch (code.front().unicode()) {
    case 'M':
        row.command.number = value.toInt();
        break;
    case 'L':
        row.subMenu = value.toInt();
        break;
    case 'I':
        row.icon = value;
        break;
    case 'A':
        row.help = value;
        break;
    case 'S':
        row.command.kind = Command::Screen;
        break;
    case 'P':
        row.inPopup = true;
        break;
    case 'N':
        row.fixed = true;
        [[fallthrough]];
    case 'D':
        row.greyed = true;
        break;
    case 'K':
        row.checked = true;
        break;
    case 'T':
        row.hidden = true;
        break;
    }
}

LigneMenu parseRow(const KeyedText& record)
{
    const QString label = record.text.section(';', 0, 0);
    LigneMenu row{.key = record.key,
                  .label = withMnemonic(label.section('#', 0, 0)),
                  .shortcut = label.section('#', 1),
                  .command = {Command::Field},
                  .separator = label.isEmpty() || label.startsWith(ruleCharacter)};
    for (const QString& code : record.text.section(';', 1).split(';', Qt::SkipEmptyParts))
        applyCode(row, code);
    return row;
}

void collectRows(int number, std::set<int>& seen, std::vector<LigneMenu>& rows)
{
    if (!seen.insert(number).second)
        return;
    for (const LigneMenu& row : menuDefinition(number).rows) {
        if (row.subMenu != 0)
            collectRows(row.subMenu, seen, rows);
        else if (!row.separator)
            rows.push_back(row);
    }
}

} // namespace

QString LigneMenu::plainLabel() const
{
    static const QRegularExpression mnemonic("&(.)");
    return QString(label).replace(mnemonic, "\\1").remove("...").remove(u'…');
}

QKeySequence LigneMenu::keySequence() const
{
    static const std::pair<const char*, const char*> frenchKeys[] = {
        {"Maj", "Shift"},     {"Inser", "Ins"},     {"Suppr", "Del"},    {"PgPréc", "PgUp"},
        {"PgSuiv", "PgDown"}, {"Entrée", "Return"}, {"Échap", "Escape"}, {"Espace", "Space"}};
    QString portable = shortcut;
    for (const auto& [french, english] : frenchKeys)
        portable.replace(french, english);
    return QKeySequence(portable, QKeySequence::PortableText);
}

DefinitionMenu menuDefinition(int number)
{
    const std::vector<KeyedText> records = programTextsWithPrefix(textKey(u"D", number, 4));
    if (records.empty())
        return {};
    const QString& title = records.front().text;
    DefinitionMenu menu{withMnemonic(title.section(';', 0, 0)),
                        std::max(0, title.section(";I", 1).section(';', 0, 0).toInt())};
    std::transform(records.begin() + 1, records.end(), std::back_inserter(menu.rows), parseRow);
    return menu;
}

std::vector<LigneMenu> commandRows(int number)
{
    std::set<int> seen;
    std::vector<LigneMenu> rows;
    collectRows(number, seen, rows);
    return rows;
}

std::optional<ListeMenus> menusOfScreen(int screen)
{
    const QString key = textKey(u"MAS", screen, 3);
    if (screen >= firstScreenWithoutMenus || !hasProgramText(key))
        return std::nullopt;
    static const QRegularExpression flagsThenNumbers("^([*MR]*)(.*)$");
    const auto match = flagsThenNumbers.match(programText(key));
    return ListeMenus{numberList(match.captured(2)), match.captured(1).contains('M')};
}

std::vector<int> numberList(const QString& text)
{
    std::vector<int> numbers;
    for (const QString& item : text.split(';')) {
        bool isNumber = false;
        if (const int number = item.toInt(&isNumber); isNumber)
            numbers.push_back(number);
    }
    return numbers;
}

QString standardIcon(int command)
{
    return programText(textKey(u"IC", command, 4));
}

} // namespace ravo
