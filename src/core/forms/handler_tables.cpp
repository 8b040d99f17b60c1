#include "core/forms/handler_tables.h"

#include <ranges>

namespace ravo {

namespace {

HandlerTable* currentTable = nullptr;

// The handlers are copies: one that opens a screen may cause its own table to be filled again.
Answer callFrom(const std::vector<FieldHandler>& handlers, std::size_t index, FieldCall& call)
{
    if (index >= handlers.size())
        return Answer::Yes;
    call.previous = [&handlers, index](FieldCall& inner) {
        return callFrom(handlers, index + 1, inner);
    };
    return handlers[index](call);
}

auto numbered(int number)
{
    return [number](int key) { return key == number; };
}

Answer callAll(const std::vector<FieldHandler>& handlers, FieldCall& call)
{
    FieldHandler outer = std::move(call.previous);
    const Answer answer = callFrom(handlers, 0, call);
    call.previous = std::move(outer);
    return answer;
}

} // namespace

FieldKey FieldKey::value(ValueRef value, Place declared)
{
    return {value, declared};
}

bool FieldKey::matches(const DescripteurChamp& champ) const
{
    if (!value_)
        return number_ != 0 && number_ == champ.NoFonction;
    const auto own = value_.bytes();
    const auto shown = champ.donnee.bytes();
    return own.data() == shown.data() && own.size() == shown.size();
}

void HandlerTable::addField(const FieldKey& key, FieldHandler handler)
{
    fields_.push_back({key, std::move(handler)});
}

void HandlerTable::addScreen(int number, ScreenHandler handler)
{
    screens_.push_back({number, std::move(handler)});
}

void HandlerTable::addList(int number, std::shared_ptr<DescripteurListe> list)
{
    lists_.push_back({number, std::move(list)});
}

void HandlerTable::clear()
{
    fields_.clear();
    screens_.clear();
    lists_.clear();
}

template <class T, class Key, class Match>
void HandlerTable::collect(Entries<T, Key> HandlerTable::*entries, const Match& match,
                           std::vector<T>& found) const
{
    for (const Entry<T, Key>& entry : this->*entries | std::views::reverse) {
        if (match(entry.key))
            found.push_back(entry.value);
    }
    for (const HandlerTable* table : inherited_) {
        if (table != &startup())
            table->collect(entries, match, found);
    }
}

template <class T, class Key, class Match>
std::vector<T> HandlerTable::newestFirst(Entries<T, Key> HandlerTable::*entries,
                                         const Match& match) const
{
    std::vector<T> found;
    collect(entries, match, found);
    if (this != &startup())
        startup().collect(entries, match, found);
    return found;
}

bool HandlerTable::hasField(int number) const
{
    const auto match = [=](const FieldKey& key) { return key.number() == number; };
    return !newestFirst(&HandlerTable::fields_, match).empty();
}

bool HandlerTable::hasField(const DescripteurChamp& champ) const
{
    const auto match = [&](const FieldKey& key) { return key.matches(champ); };
    return !newestFirst(&HandlerTable::fields_, match).empty();
}

std::vector<FieldKey> HandlerTable::fieldKeys() const
{
    std::vector<FieldKey> keys;
    for (const auto& entry : fields_)
        keys.push_back(entry.key);
    return keys;
}

bool HandlerTable::declaresScreen(int number) const
{
    return std::ranges::count(screens_, number, &Entry<ScreenHandler>::key) > 0;
}

Answer HandlerTable::callField(FieldCall& call) const
{
    const auto match = [&](const FieldKey& key) { return key.matches(call.field); };
    return callAll(newestFirst(&HandlerTable::fields_, match), call);
}

Answer HandlerTable::callField(int number, FieldCall& call) const
{
    const auto match = [=](const FieldKey& key) { return key.number() == number; };
    return callAll(newestFirst(&HandlerTable::fields_, match), call);
}

ScreenAnswer HandlerTable::callScreen(int number, ScreenCall& call) const
{
    const auto handlers = newestFirst(&HandlerTable::screens_, numbered(number));
    return handlers.empty() ? ScreenAnswer::Close : handlers.front()(call);
}

std::shared_ptr<DescripteurListe> HandlerTable::list(int number) const
{
    const auto lists = newestFirst(&HandlerTable::lists_, numbered(number));
    return lists.empty() ? nullptr : lists.front();
}

HandlerTable& HandlerTable::startup()
{
    static HandlerTable table;
    return table;
}

HandlerTable& HandlerTable::current()
{
    return currentTable ? *currentTable : startup();
}

HandlerScope::HandlerScope() : outer_(currentTable)
{
    own_.inherit({&HandlerTable::current()});
    currentTable = &own_;
}

HandlerScope::HandlerScope(HandlerTable& table) : outer_(currentTable)
{
    currentTable = &table;
}

HandlerScope::~HandlerScope()
{
    currentTable = outer_;
}

void SAISVARS_AjouteProcChamp(int numero, FieldHandler handler)
{
    HandlerTable::current().addField(numero, std::move(handler));
}

void SAISVARS_AjouteProcEcran(int numero, ScreenHandler handler)
{
    HandlerTable::current().addScreen(numero, std::move(handler));
}

Answer SAISVARS_AppelleProcChamp(int numero, FieldCall& call)
{
    return HandlerTable::current().callField(numero, call);
}

} // namespace ravo
