#include "toolkit/common/record_extensions.h"

#include <map>

namespace ravo {
namespace {

std::map<QString, FabriqueExtension> extensions;
std::map<int, std::function<bool()>> extensionPages; // and whether this company has one
std::map<int, ModuleSalarie> modules;

} // namespace

void addRecordExtension(const QString& nom, FabriqueExtension fabrique, std::optional<int> page,
                        std::function<bool()> useful)
{
    extensions[nom] = std::move(fabrique);
    if (page)
        extensionPages[*page] = std::move(useful);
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
    const auto known = extensionPages.find(page);
    return known != extensionPages.end() && (!known->second || known->second());
}

const ModuleSalarie* findEmployeeModule(int page)
{
    const auto module = modules.find(page);
    return module == modules.end() ? nullptr : &module->second;
}

} // namespace ravo
