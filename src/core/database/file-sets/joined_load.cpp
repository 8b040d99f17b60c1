// File sets in SQL mode, where one stored request can fill several files of a set.
#include "core/database/company/bases.h"
#include "core/database/file-sets/item.h"
#include "core/database/sql/sql_verbs.h"

#include <algorithm>

namespace ravo {

void TObjRequete::RemplaceParametre(const QString& marker, const SqlArgument& argument)
{
    CriterePose = true;
    RemplaceParametreSansMarque(marker, argument);
}

void TObjRequete::RemplaceParametreSansMarque(const QString& marker, const SqlArgument& argument)
{
    TClassRequete::RemplaceParametre(marker, argument);
}

void TBaseF::AppliqueEtat(LoadMode mode)
{
    for (const auto& item : items_) {
        if (item->file)
            SMODEACCES(item->file, mode);
    }
}

void TBaseF::FixeSuivi(std::uint8_t kinds)
{
    for (const auto& item : items_) {
        if (item->file && item->number < TableDescription::firstStructureNumber)
            SFIXESUIVI(item->file, kinds, item->number);
    }
}

void TBaseF::FixeRequeteFichier(int number, int request, const SqlArguments& arguments)
{
    Item* held = item(number);
    if (!held || request == 0 || !GSOC_ModeSQL(bases_))
        return;
    held->request = request;
    GSOC_ExecuteRequeteStockee(bases_, held->file, request, arguments);
}

void TBaseF::TraduitNumeros(int defaultRequest, int mode)
{
    for (const auto& item : items_) {
        if (item->request == 0 || mode == JoinedLoad::DefaultRequest)
            item->request = defaultRequest;
        TraduitNumero(item->request, mode, item->number, item->joinsLoad);
        item->joinsLoad = item->joinsLoad && item->request != 0;
    }
}

void TBaseF::ChargeParRequete(const RecordFile& trigger, int defaultRequest, int mode)
{
    if (!GSOC_ModeSQL(bases_))
        return;
    TraduitNumeros(defaultRequest, mode);

    // In the order of their first file.
    using Group = std::pair<int, std::vector<RecordFile>>;
    std::vector<Group> groups;
    for (const auto& item : items_) {
        if (!item->joinsLoad || !item->file)
            continue;
        auto group = std::ranges::find(groups, item->request, &Group::first);
        if (group == groups.end())
            group = groups.insert(group, {item->request, {}});
        group->second.push_back(item->file);
    }

    for (const auto& [number, files] : groups) {
        TObjRequete request;
        request.BufferDeclencheur = trigger;
        request.NumeroCourant = number;
        request.Mode = mode;
        // With no request the files load by themselves, and must keep the records that they are on.
        if (!request.ChargeRequete(number))
            continue;
        CritereRequete(request);
        SPREPARERBATCH(files, request.request());
        if (request.CriterePose)
            ApresChargement(files, mode);
    }
}

void TBaseF::CritereRequete(TObjRequete& request)
{
    const bool noRows = request.Mode == JoinedLoad::StructureOnly;
    request.RemplaceParametreSansMarque("%1", SqlFragment{noRows ? " TOP 0 " : "", {}});
}

void TBaseF::ApresChargement(std::span<const RecordFile> group, int)
{
    for (const RecordFile& file : group)
        SPREMIERE(file, 0);
}

void TBaseFG::CritereRequete(TObjRequete& request)
{
    TBaseF::CritereRequete(request);
    const FileOwner* parent = ContexteParent();
    if (!parent)
        return;
    if (parent->sets().empty())
        return request.RemplaceParametre("%2", SqlFragment{"1=1", {}});

    const int number = NumeroFichier(request.BufferDeclencheur);
    const RecordFile parentFile = OFIC_DonneFichier(*parent, number);
    if (!parentFile)
        return;
    const RecordFile& source =
        request.Mode == JoinedLoad::ByParentRecord ? parentFile : request.BufferDeclencheur;
    SqlFragment condition = SGETPRIMARYKEY(source);
    if (condition.isEmpty())
        condition = SGETPRIMARYKEYONFILE(source);
    if (!condition.isEmpty())
        request.RemplaceParametre("%2", SqlFragment{' ' + condition.text, condition.values});
}

void OFIC_FixeModeAccesFichiers(const FileOwner& owner, LoadMode mode)
{
    for (TBaseF* set : owner.fileSets())
        set->AppliqueEtat(mode);
}

void OFIC_FixeSuiviFichiers(const FileOwner& owner, std::uint8_t kinds)
{
    for (TBaseF* set : owner.fileSets())
        set->FixeSuivi(kinds);
}

void OFIC_ChargeParRequete(const FileOwner& owner, const RecordFile& trigger, int defaultRequest,
                           int mode)
{
    for (TBaseF* set : owner.fileSets()) {
        if (set->NumeroFichier(trigger) != 0)
            return set->ChargeParRequete(trigger, defaultRequest, mode);
    }
}

void OFIC_ExecuteRequeteFichier(const FileOwner& owner, const RecordFile& file, int number,
                                int request, const SqlArguments& arguments)
{
    TBaseF* set = OFIC_DonneBaseF(owner, number);
    if (!set)
        GSOC_ExecuteRequeteStockee(nullptr, file, request, arguments);
    else if (!OFIC_DonneBaseF(owner, ObjectNumber::QueryManager))
        set->FixeRequeteFichier(number, request, arguments);
}

} // namespace ravo
