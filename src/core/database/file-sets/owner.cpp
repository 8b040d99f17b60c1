// Owners of file sets: the links between sets, owners and parents, and the lookups through them.
#include "core/database/file_set.h"
#include "core/database/sql/sql_verbs.h"
#include "core/platform/switches.h"

#include <algorithm>

namespace ravo {

TBaseFichier::TBaseFichier(FileOwner* owner) : owner_(owner)
{
    if (owner)
        owner->sets_.push_back(this);
}

TBaseFichier::~TBaseFichier()
{
    leaveOwner();
}

FileOwner* TBaseFichier::ContexteParent() const
{
    return owner_ ? owner_->parentOwner() : nullptr;
}

void TBaseFichier::leaveOwner()
{
    if (!owner_)
        return;
    std::erase(owner_->sets_, this);
    std::erase(owner_->fileSets_, this);
    owner_ = nullptr;
}

FileOwner::FileOwner(FileOwner* parent)
{
    setParentOwner(parent);
}

FileOwner::~FileOwner()
{
    session_.reset();
    while (!ownedSets_.empty())
        ownedSets_.pop_back();
    while (!sets_.empty())
        sets_.back()->leaveOwner();
    while (!children_.empty())
        children_.back()->setParentOwner(nullptr);
    setParentOwner(nullptr);
}

void FileOwner::setParentOwner(FileOwner* parent)
{
    if (parent_)
        std::erase(parent_->children_, this);
    parent_ = parent;
    if (parent_)
        parent_->children_.push_back(this);
}

TBaseF& FileOwner::files()
{
    return fileSets_.empty() ? declare<TBaseF>() : *fileSets_.front();
}

TBaseT& FileOwner::temporaries()
{
    for (TBaseFichier* set : sets_) {
        if (auto* temporaries = dynamic_cast<TBaseT*>(set))
            return *temporaries;
    }
    return declare<TBaseT>();
}

RecordBytes FileOwner::temporary(int number) const
{
    for (const TBaseFichier* set : sets_) {
        const auto* temporaries = dynamic_cast<const TBaseT*>(set);
        if (temporaries && temporaries->holds(number))
            return temporaries->own(number);
    }
    return {};
}

TBaseF* OFIC_DonneBaseF(const FileOwner& owner, int number)
{
    for (TBaseF* set : owner.fileSets()) {
        if (number == -1 || set->holds(number))
            return set;
    }
    return nullptr;
}

RecordFile OFIC_DonneFichier(const FileOwner& owner, int number)
{
    const TBaseF* set = OFIC_DonneBaseF(owner, number);
    return set ? set->DonneFichier(number) : RecordFile();
}

RecordFile OFIC_DonneFichierParent(const FileOwner& owner, int number)
{
    return owner.parentOwner() ? OFIC_DonneFichier(*owner.parentOwner(), number) : RecordFile();
}

RecordBytes OFIC_DonneFichierTemporaire(const FileOwner& owner, int number)
{
    return owner.temporary(number);
}

FileOwner* OFIC_DonneContexteParent(const FileOwner& owner, int number)
{
    return OFIC_DonneBaseF(owner, number) ? owner.parentOwner() : nullptr;
}

RecordFile OFIC_AjouteFichier(const FileOwner& owner, int number)
{
    TBaseF* set = OFIC_DonneBaseF(owner);
    const RecordFile file = set ? set->add(number) : RecordFile();
    if (file)
        SMODEACCES(file, LoadMode::Complete);
    return file;
}

void OFIC_MarqueFichiersProprietaire(const FileOwner& owner, const std::vector<int>& numbers)
{
    for (const int number : numbers) {
        if (TBaseF* set = OFIC_DonneBaseF(owner, number))
            set->MarqueFichiers({number});
    }
}

bool OFIC_ChargementDemande(const FileOwner& owner, const RecordFile& file)
{
    for (const TBaseF* set : owner.fileSets()) {
        if (dynamic_cast<const TBaseFG*>(set) && set->NumeroFichier(file) != 0)
            return set->ChargementDemande(file);
    }
    return false;
}

void OFIC_FermeFichiers(const FileOwner& owner)
{
    for (TBaseFichier* set : owner.sets())
        set->FermeItems();
}

void OFIC_RouvreFichiers(const FileOwner& owner)
{
    for (TBaseFichier* set : owner.sets())
        set->RouvreItems();
}

bool FichierAbsent()
{
    return ParametrePresent(u"/FICABSENT");
}

} // namespace ravo
