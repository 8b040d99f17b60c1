#include "core/session/function_list.h"

#include "core/runtime/program.h"
#include "core/session/text_file.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

std::vector<Fonction> functions;
std::map<QString, std::vector<const Fonction*>> byParent; // a tree asks at each of its nodes

} // namespace

std::optional<QString> Fonction::marker(char letter) const
{
    const qsizetype start = text.indexOf(QString(';') + letter);
    if (start < 0)
        return std::nullopt;
    return text.mid(start + 2).section(';', 0, 0);
}

QString Fonction::parentKey() const
{
    const std::optional<QString> parent = marker('L');
    return parent ? parent->leftJustified(textKeyLength) : QString();
}

const std::vector<Fonction>& functionList()
{
    return functions;
}

const Fonction* findFunction(const QString& key)
{
    const auto found = std::ranges::find(functions, key, &Fonction::key);
    return found == functions.end() ? nullptr : &*found;
}

const std::vector<const Fonction*>& functionsUnder(const QString& key)
{
    static const std::vector<const Fonction*> none;
    const auto under = byParent.find(key);
    return under == byParent.end() ? none : under->second;
}

QString nomListeFonctions()
{
    return PrefixeProgrammeW() + ".FCT";
}

bool UFILED_ChargeListeFonctions()
{
    const std::optional<KeyedTexts> texts = readTextFile(nomListeFonctions());
    // A function that is not listed is allowed to all.
    if (!texts || texts->empty())
        return false;
    installFunctionList(*texts);
    return true;
}

void installFunctionList(const KeyedTexts& texts)
{
    functions.clear();
    for (const auto& [key, text] : texts)
        functions.push_back({key, text});
    byParent.clear();
    for (const Fonction& function : functions)
        byParent[function.parentKey()].push_back(&function);
}

} // namespace ravo
