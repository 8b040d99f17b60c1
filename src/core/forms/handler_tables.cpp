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

} // namespace

void HandlerTable::addField(int number, FieldHandler handler)
{
    fields_.push_back({number, std::move(handler)});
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

template <class T>
void HandlerTable::collect(Entries<T> HandlerTable::*entries, int number,
                           std::vector<T>& found) const
{
    for (const Entry<T>& entry : this->*entries | std::views::reverse) {
        if (entry.number == number)
            found.push_back(entry.value);
    }
    for (const HandlerTable* table : inherited_) {
        if (table != &startup())
            table->collect(entries, number, found);
    }
}

template <class T>
std::vector<T> HandlerTable::newestFirst(Entries<T> HandlerTable::*entries, int number) const
{
    std::vector<T> found;
    collect(entries, number, found);
    if (this != &startup())
        startup().collect(entries, number, found);
    return found;
}

bool HandlerTable::hasField(int number) const
{
    return !newestFirst(&HandlerTable::fields_, number).empty();
}

bool HandlerTable::declaresScreen(int number) const
{
    return std::ranges::count(screens_, number, &Entry<ScreenHandler>::number) > 0;
}

Answer HandlerTable::callField(int number, FieldCall& call) const
{
    const std::vector<FieldHandler> handlers = newestFirst(&HandlerTable::fields_, number);
    FieldHandler outer = std::move(call.previous);
    const Answer answer = callFrom(handlers, 0, call);
    call.previous = std::move(outer);
    return answer;
}

ScreenAnswer HandlerTable::callScreen(int number, ScreenCall& call) const
{
    const std::vector<ScreenHandler> handlers = newestFirst(&HandlerTable::screens_, number);
    return handlers.empty() ? ScreenAnswer::Close : handlers.front()(call);
}

std::shared_ptr<DescripteurListe> HandlerTable::list(int number) const
{
    const auto lists = newestFirst(&HandlerTable::lists_, number);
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
