// Sets of company files and attached objects.
#include "core/database/company/bases.h"
#include "core/database/company/catalogue.h"
#include "core/database/company/closed_company.h"
#include "core/database/file-sets/item.h"
#include "core/database/sql/sql_verbs.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace ravo {

namespace {

RecordFile firstOpenFile(const FileOwner& owner, int number)
{
    for (const TBaseF* set : owner.fileSets()) {
        if (const RecordFile file = set->DonneFichier(number))
            return file;
    }
    return {};
}

} // namespace

TBaseF::TBaseF(FileOwner* owner, const TDescripteurBase* bases) : TBaseFichier(owner), bases_(bases)
{
    if (owner)
        owner->fileSets_.push_back(this);
}

TBaseF::TBaseF(FileOwner& owner, const TDescripteurBase* bases) : TBaseF(&owner, bases) {}

TBaseF::TBaseF(FileOwner* owner, std::initializer_list<int> numbers) : TBaseF(owner)
{
    for (const int number : numbers)
        add(number);
}

// Objects go first, the last one first: each may still use the files and the earlier objects.
TBaseF::~TBaseF()
{
    refreshParent();
    while (!objects_.empty())
        RetireItem(objects_.back().number);
    for (const auto& item : items_)
        SFERMER(item->file);
    leaveOwner();
}

TBaseF::Item* TBaseF::item(int number) const
{
    for (const auto& item : items_) {
        if (item->number == number)
            return item.get();
    }
    return nullptr;
}

void TBaseF::open(Item& item, LoadMode mode) const
{
    const bool isOpen = item.table ? openTable(bases_, item.file, *item.table)
                                   : GSOC_OuvreFichierNumero(bases_, item.file, item.number);
    if (!isOpen)
        return;
    SMODEACCES(item.file, mode);
    if (const CatalogueEntry* entry = GSOC_InfoFichier(item.number))
        item.file.setCurrentIndex(entry->defaultIndex);
}

RecordFile TBaseF::add(int number, Position position)
{
    return add(number, position, nullptr);
}

RecordFile TBaseF::add(int number, Position position, const TableDescription* table)
{
    Item* held = item(number);
    if (!held) {
        held = items_.emplace_back(std::make_unique<Item>()).get();
        held->number = number;
        held->table = table;
        open(*held, LoadMode::None);
    } else if (isOfClosedCompany(bases_, held->file)) {
        open(*held, LoadMode::None);
    }
    if (position != Position::None)
        MarqueChargement(number, position);
    return held->file;
}

bool TBaseF::RetireItem(int number)
{
    const auto object = std::ranges::find(objects_, number, &Attached::number);
    if (object == objects_.end())
        return std::erase_if(items_, [&](const auto& item) { return item->number == number; }) != 0;
    // Destroyed once it is off the list, since its destructor may look into the set.
    const std::any leaving = std::move(object->object);
    objects_.erase(object);
    return true;
}

bool TBaseF::holds(int number) const
{
    return item(number) || attached(number);
}

RecordFile TBaseF::DonneFichier(int number) const
{
    const Item* held = item(number);
    return held ? held->file : RecordFile();
}

int TBaseF::NumeroFichier(const RecordFile& file) const
{
    const auto held = std::ranges::find(items_, file, &Item::file);
    return held == items_.end() ? 0 : (*held)->number;
}

void TBaseF::attach(int number, std::any object, TObjectOFIC* follower)
{
    if (!holds(number))
        objects_.push_back({number, std::move(object), follower});
}

const std::any* TBaseF::attached(int number) const
{
    const auto held = std::ranges::find(objects_, number, &Attached::number);
    return held == objects_.end() ? nullptr : &held->object;
}

void TBaseF::MarqueChargement(int number, Position position)
{
    Item* held = item(number);
    if (!held)
        return;
    held->startsOnParent = position != Position::None;
    if (held->startsOnParent)
        PositionneSurParent(number);
}

bool TBaseF::ChargementDemande(const RecordFile& file) const
{
    const Item* held = item(NumeroFichier(file));
    return held && held->startsOnParent;
}

void TBaseF::PositionneSurParent(int number)
{
    if (!ContexteParent())
        return;
    const RecordFile source = firstOpenFile(*ContexteParent(), number);
    const RecordFile target = firstOpenFile(*owner(), number);
    if (source && target)
        readRecord(target, source.recordNumber());
}

void TBaseF::MarqueFichiers(const std::vector<int>& numbers)
{
    if (numbers.empty() || numbers.size() > items_.size() + objects_.size() + 1)
        return;
    for (const auto& item : items_)
        item->marked = std::ranges::find(numbers, item->number) != numbers.end();
}

void TBaseF::MarqueFichierAvecValeur(int number, int index)
{
    MarqueFichiers({number});
    if (Item* held = item(number))
        held->refreshIndex = index;
}

bool TBaseF::RafraichitFichier(int number, const RecordFile& source)
{
    Item* held = item(number);
    if (!held || !held->file || source.buffer().size() != held->file.buffer().size())
        return false;
    std::memmove(held->file.buffer().data(), source.buffer().data(), source.buffer().size());
    const int index = std::exchange(held->refreshIndex, 1);
    return found(SCHERCHER(held->file, held->file.table().indexes.empty() ? 0 : index, true));
}

void TBaseF::refreshParent() const
{
    if (!ContexteParent())
        return;
    for (TBaseF* parentSet : ContexteParent()->fileSets()) {
        for (const auto& marked : parentSet->items_) {
            const Item* ours = marked->marked ? item(marked->number) : nullptr;
            if (ours && ours->file && OFIC_DonneBaseF(*owner(), ours->number) == this)
                parentSet->RafraichitFichier(ours->number, ours->file);
        }
    }
}

void TBaseF::FermeItems()
{
    for (const Attached& object : objects_) {
        if (object.follower)
            object.follower->Fermeture();
    }
    for (const auto& item : items_) {
        if (!item->file)
            continue;
        AvantFermeture(item->file);
        SFERMER(item->file);
    }
}

void TBaseF::RouvreItems()
{
    for (const auto& item : items_)
        open(*item, LoadMode::Complete);
    for (const Attached& object : objects_) {
        if (object.follower)
            object.follower->Ouverture();
    }
}

} // namespace ravo
