#include "core/session/commands.h"

#include "core/database/steady_reads.h"

#include <map>

namespace ravo {
namespace {

std::map<int, MainCommand> commands;
std::function<void(const MainCommand&)> dispatch;

} // namespace

void registerCommand(MainCommand command)
{
    const int numero = command.numero;
    if (!commands.emplace(numero, std::move(command)).second)
        qFatal("Two commands have number %d", numero);
}

const MainCommand* findCommand(int numero)
{
    const auto found = commands.find(numero);
    return found == commands.end() ? nullptr : &found->second;
}

std::vector<int> registeredCommands()
{
    std::vector<int> numbers;
    for (const auto& [number, command] : commands)
        numbers.push_back(number);
    return numbers;
}

bool runCommand(int numero)
{
    const MainCommand* command = findCommand(numero);
    if (!command)
        return false;
    const SteadyReads steady;
    if (dispatch)
        dispatch(*command);
    else
        command->run();
    return true;
}

void setCommandDispatcher(std::function<void(const MainCommand&)> dispatcher)
{
    dispatch = std::move(dispatcher);
}

} // namespace ravo
