#include "toolkit/common/record_extensions.h"

#include <map>
#include <set>

namespace ravo {
namespace {

std::map<QString, FabriqueExtension> extensions;
std::set<int> extensionPages;
std::map<int, ModuleSalarie> modules;

} // namespace

void addRecordExtension(const QString& nom, FabriqueExtension fabrique, std::optional<int> page)
{
    extensions[nom] = std::move(fabrique);
    if (page)
        extensionPages.insert(*page);
}

void registerEmployeeModule(const std::vector<int>& pages, const ModuleSalarie& module)
{
    for (const int page : pages)
        modules[page] = module;
}

const std::map<QString, FabriqueExtension>& recordExtensions()
{
    return extensions;
}

bool hasExtensionPage(int page)
{
    return extensionPages.contains(page);
}

const ModuleSalarie* findEmployeeModule(int page)
{
    const auto module = modules.find(page);
    return module == modules.end() ? nullptr : &module->second;
}

} // namespace ravo
