// The verbs that only mean something on an SQL-backed file. On any other file they do nothing, so
// callers need not ask which kind they have. All leave the status at 0.
#pragma once

#include "core/database/record_file.h"
#include "core/database/sql/request.h"

namespace ravo {

struct TDescripteurBase;

// Names the request whose rows the next reads give.
void SPREPARER(const RecordFile& file, const SqlRequest& request);
bool SPREPARERBOOLEAN(const RecordFile& file, const SqlRequest& request);  // otherwise true
double SPREPARERDOUBLE(const RecordFile& file, const SqlRequest& request); // otherwise 0
// One request fills all the files.
void SPREPARERBATCH(std::span<const RecordFile> files, const SqlRequest& request);
void SPROCEDURESTOCKEE(const RecordFile& file, const SqlRequest& request);
// The condition that selects the current record; otherwise empty.
SqlFragment SGETPRIMARYKEY(const RecordFile& file);
SqlFragment SGETPRIMARYKEYONFILE(const RecordFile& file);
bool SREQUETEEXECUTEE(const RecordFile& file);
// With LoadMode::Whole, the rows of a request stay as they were first read.
void SMODEACCES(const RecordFile& file, LoadMode mode);
void SADDINDEX(const RecordFile& file, std::span<const int> fieldNumbers);
void SDELETEINDEX(const RecordFile& file, int index);

// A write in memory that CrochetApresEcritureSQL hears of all the same.
inline constexpr WriteMode followedInMemory{3};

// Which writes reach CrochetApresEcritureSQL.
namespace FollowUp {
inline constexpr std::uint8_t Nothing = 1; // wins over the others
inline constexpr std::uint8_t Creation = 2;
inline constexpr std::uint8_t Deletion = 4;
inline constexpr std::uint8_t Modification = 8;
inline constexpr std::uint8_t Everything = 128;
} // namespace FollowUp
void SFIXESUIVI(const RecordFile& file, std::uint8_t kinds, int number);

// What follows "Cle_Index<n> BETWEEN" for the records whose keys go from that of `first` to that of
// `last`. Only these columns have an index on the server.
SqlFragment keyRange(const TableDescription& table, int index, std::span<const std::uint8_t> first,
                     std::span<const std::uint8_t> last);
template <DictionaryRecord R>
SqlFragment keyRange(int index, const R& first, const R& last)
{
    return keyRange(R::table(), index, {reinterpret_cast<const std::uint8_t*>(&first), sizeof(R)},
                    {reinterpret_cast<const std::uint8_t*>(&last), sizeof(R)});
}

// What "Cle_Index<n>" holds for a stored record. A statement that changes a key must set it.
SqlFragment indexValue(const TableDescription& table, int index,
                       std::span<const std::uint8_t> record);
template <DictionaryRecord R>
SqlFragment indexValue(int index, const R& record)
{
    return indexValue(R::table(), index,
                      {reinterpret_cast<const std::uint8_t*>(&record), sizeof(R)});
}

// Stored request `number` with "%1", "%2"... given the arguments. Empty outside SQL mode and when
// the installation has no such request; the other two then do nothing.
SqlRequest GSOC_ChargeRequeteStockee(const TDescripteurBase* set, int number,
                                     const SqlArguments& arguments = {});
void GSOC_ExecuteRequeteStockee(const TDescripteurBase* set, const RecordFile& file, int number,
                                const SqlArguments& arguments = {});
void GSOC_ExecuteRequeteStockeeMulti(const TDescripteurBase* set, std::span<const RecordFile> files,
                                     int number, const SqlArguments& arguments = {});

} // namespace ravo
