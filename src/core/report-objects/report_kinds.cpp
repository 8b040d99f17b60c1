#include "core/report-objects/report_kinds.h"

namespace ravo {

namespace {

std::map<int, DescriptionEdition>& kinds()
{
    static std::map<int, DescriptionEdition> registered;
    return registered;
}

} // namespace

void saveEdition(DescriptionEdition description)
{
    const int genre = description.genre;
    if (!kinds().emplace(genre, std::move(description)).second)
        qFatal("Two reports have number %d", genre);
}

const DescriptionEdition* descriptionEdition(int genre)
{
    const auto kind = kinds().find(genre);
    return kind == kinds().end() ? nullptr : &kind->second;
}

std::unique_ptr<TObjetEditionGA> createEdition(int genre, int sousGenre, int fonction)
{
    const DescriptionEdition* description = descriptionEdition(genre);
    if (!description)
        return nullptr;
    std::unique_ptr<TObjetEditionGA> edition = description->fabrique();
    edition->genre = genre;
    edition->sousGenre = sousGenre;
    edition->traits = description->traits;
    edition->masque = description->masque;
    edition->traitement.tri.fonction = fonction != 0 ? fonction : description->fonction;
    edition->prepare();
    return edition;
}

} // namespace ravo
