#include "core/database/sql/sql_verbs.h"

#include "core/database/company/bases.h"
#include "core/database/keys.h"
#include "core/database/record_backend.h"
#include "core/database/sql/sql_database.h"
#include "core/database/sql/tables/table_layout.h"

namespace ravo {

namespace {

RecordBackend& begin(const RecordFile& file, std::optional<Operation> operation = std::nullopt)
{
    RecordBackend& backend = file.backend();
    file.state().status = FixeStatutFichier(Status::None);
    if (operation)
        file.state().operation = *operation;
    return backend;
}

SqlFragment keyCondition(const RecordFile& file, bool onFile)
{
    SqlFragment condition;
    begin(file, Operation::PrimaryKey).keyCondition(file.buffer(), onFile, condition);
    return condition;
}

} // namespace

void SPREPARER(const RecordFile& file, const SqlRequest& request)
{
    begin(file, Operation::Request).prepare(request);
}

bool SPREPARERBOOLEAN(const RecordFile& file, const SqlRequest& request)
{
    return begin(file, Operation::Request).prepareBoolean(request);
}

double SPREPARERDOUBLE(const RecordFile& file, const SqlRequest& request)
{
    return begin(file, Operation::Request).prepareDouble(request);
}

void SPREPARERBATCH(std::span<const RecordFile> files, const SqlRequest& request)
{
    if (!files.empty())
        begin(files.front(), Operation::Request).prepareBatch(files, request);
}

void SPROCEDURESTOCKEE(const RecordFile& file, const SqlRequest& request)
{
    begin(file, Operation::StoredProcedure).runProcedure(request);
}

SqlFragment SGETPRIMARYKEY(const RecordFile& file)
{
    return keyCondition(file, false);
}

SqlFragment SGETPRIMARYKEYONFILE(const RecordFile& file)
{
    return keyCondition(file, true);
}

bool SREQUETEEXECUTEE(const RecordFile& file)
{
    return begin(file).requestExecuted();
}

void SMODEACCES(const RecordFile& file, LoadMode mode)
{
    begin(file).setLoadMode(mode);
}

void SADDINDEX(const RecordFile& file, std::span<const int> fieldNumbers)
{
    begin(file).addIndex(fieldNumbers);
}

void SDELETEINDEX(const RecordFile& file, int index)
{
    begin(file).deleteIndex(index);
}

void SFIXESUIVI(const RecordFile& file, std::uint8_t kinds, int number)
{
    if (kinds & FollowUp::Nothing)
        begin(file).setFollowUp(FollowUp::Nothing, -1);
    else
        begin(file).setFollowUp(kinds, number);
}

SqlFragment keyRange(const TableDescription& table, int index, std::span<const std::uint8_t> first,
                     std::span<const std::uint8_t> last)
{
    // Where keys may repeat, the column ends with the record number.
    const std::string beyond = keyOf(table, index, last).append(sizeof(RecordPosition), '\xff');
    return {
        "? AND ?",
        {QByteArray::fromStdString(keyOf(table, index, first)), QByteArray::fromStdString(beyond)}};
}

SqlFragment indexValue(const TableDescription& table, int index,
                       std::span<const std::uint8_t> record)
{
    return {"?", {TableLayout::valueOfPlace(index, placeOf(table, index, record))}};
}

SqlRequest GSOC_ChargeRequeteStockee(const TDescripteurBase* set, int number,
                                     const SqlArguments& arguments)
{
    if (!GSOC_ModeSQL(set))
        return {};
    const auto base = sqlDatabase(GSOC_ConnexionADO(set));
    TClassRequete request;
    if (base && base->requestTexts.contains(number))
        request.setText(base->requestTexts.at(number));
    else
        request.ChargeRequete(number);
    if (base)
        base->requestTexts.try_emplace(number, request.text());
    request.RemplaceParametres(arguments);
    return request.request();
}

void GSOC_ExecuteRequeteStockee(const TDescripteurBase* set, const RecordFile& file, int number,
                                const SqlArguments& arguments)
{
    const SqlRequest request = GSOC_ChargeRequeteStockee(set, number, arguments);
    if (!request.isEmpty() && file)
        SPREPARER(file, request);
}

void GSOC_ExecuteRequeteStockeeMulti(const TDescripteurBase* set, std::span<const RecordFile> files,
                                     int number, const SqlArguments& arguments)
{
    const SqlRequest request = GSOC_ChargeRequeteStockee(set, number, arguments);
    if (!request.isEmpty())
        SPREPARERBATCH(files, request);
}

} // namespace ravo
