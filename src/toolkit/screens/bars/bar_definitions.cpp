#include "toolkit/screens/bars/bar_definitions.h"

#include "core/forms/user_settings.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"
#include "toolkit/screens/bars/menu_catalogue.h"

#include <QDirIterator>
#include <QIODevice>
#include <QRegularExpression>

namespace ravo {
namespace {

std::optional<EntreeOutil> parseTool(const QString& word)
{
    if (word == "|" || word == "~")
        return EntreeOutil{word == "|" ? EntreeOutil::Separator : EntreeOutil::Stretch};
    static const QRegularExpression form(R"(^([iDSE]?)(\d+)(?:>(\d+))?$)");
    static const std::map<QString, EntreeOutil::Kind> kinds = {{"", EntreeOutil::Button},
                                                               {"i", EntreeOutil::IconButton},
                                                               {"D", EntreeOutil::MenuCombo},
                                                               {"S", EntreeOutil::CodeCombo},
                                                               {"E", EntreeOutil::Edit}};
    const auto match = form.match(word);
    if (!match.hasMatch())
        return std::nullopt;
    return EntreeOutil{kinds.at(match.captured(1)), match.captured(2).toInt(),
                       match.captured(3).toInt()};
}

bool addWord(BarDefinition& bar, const QString& list, const QString& word)
{
    static const QRegularExpression pane(R"(^(\d+|%):(\d+|\*)$)");
    if (const auto tool = parseTool(word); list == "outils" && tool) {
        bar.tools.push_back(*tool);
    } else if (list == "menus" && word.toInt() > 0) {
        bar.menus.push_back(word.toInt());
    } else if (const auto match = pane.match(word); list == "volets" && match.hasMatch()) {
        const QString width = match.captured(2);
        bar.panes.push_back({width == "*" ? VoletBarreEtat::shared : width.toInt(),
                             match.captured(1).toInt(), match.captured(1) == "%"});
    } else {
        return false;
    }
    return true;
}

void readFile(const QString& path, std::map<QString, BarDefinition>& bars)
{
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    BarDefinition* bar = nullptr;
    int lineNumber = 0;
    for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
        ++lineNumber;
        const QStringList words = line.section('#', 0, 0).split(' ', Qt::SkipEmptyParts);
        if (words.isEmpty())
            continue;
        if (!line.startsWith(' ')) {
            if (bars.contains(words[0]))
                throw SourceError(path, lineNumber, words[0] + " is already defined");
            bar = &bars[words[0]];
            continue;
        }
        for (const QString& word : words.mid(1)) {
            if (!bar || !addWord(*bar, words[0], word))
                throw SourceError(path, lineNumber, "unexpected " + word);
        }
    }
}

// A button of a hand-written layout carries a field command as n + 256 or n + 1792.
int foldedCommand(int number)
{
    return number >= 2048 ? number - 1792 : number % 256;
}

} // namespace

const std::map<QString, BarDefinition>& barDefinitions()
{
    static const auto bars = [] {
        std::map<QString, BarDefinition> read;
        for (QDirIterator files(dataFolder() + "menus", {"*.bars"}); files.hasNext();)
            readFile(files.next(), read);
        return read;
    }();
    return bars;
}

BarDefinition barDefinition(const QString& name)
{
    const auto found = barDefinitions().find(name);
    return found == barDefinitions().end() ? BarDefinition() : found->second;
}

std::vector<EntreeOutil> toolsOfLayout(int layout, const std::vector<EntreeOutil>& standard)
{
    enum StoredKind { Spacer = 1, MenuCombo = 2, CodeCombo = 3, Separator = 5, Edit = 8 };
    constexpr int captionBits = 7;

    const QString section = "DEFINE_TOOLBAR" + (layout == 0 ? "INIT" : QString::number(layout));
    const QString count = configurationFile().value(section + "/Count").toString();
    if (count.isEmpty())
        return standard;
    std::vector<EntreeOutil> tools;
    for (int i = 1; i <= count.toInt() % 256; ++i) {
        std::vector<int> entry = numberList(
            configurationFile().value(section + "/Tool" + QString::number(i)).toString());
        entry.resize(3);
        const int kind = entry[0];
        if (kind == Spacer || kind == Separator || entry[2] == 0)
            tools.push_back({EntreeOutil::Separator});
        else if (kind != MenuCombo && kind != CodeCombo && kind != Edit)
            tools.push_back({(kind & captionBits) == captionBits ? EntreeOutil::Button
                                                                 : EntreeOutil::IconButton,
                             foldedCommand(entry[1])});
    }
    return tools;
}

} // namespace ravo
