// Places of old records where a string stands today. A base cuts a string that is too long, so
// these values take their place while the record is copied, before any step sees it.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_BILCUM.h"

#include <span>
#include <vector>

namespace ravo {

// An old record. What is past its end reads as zero.
using Donnees = std::span<const std::uint8_t>;

template <typename T>
T valeurA(Donnees donnees, std::size_t offset)
{
    T valeur{};
    if (offset + sizeof valeur <= donnees.size())
        std::memcpy(&valeur, &donnees[offset], sizeof valeur);
    return valeur;
}

// On the bytes of a record of that version, in the buffer of today's file.
void placeChampsAnciens(const RecordFile& file, int version);

// Until 1.20 one record, longer than today's, held ten months of an indicator. The employee's
// record is there already.
std::vector<F_BILCUM> moisDuCumulSocial(Donnees ancien);

} // namespace ravo
