#include "core/database/sql/whole_files.h"

#include "core/database/sql/tables/server_file.h"

namespace ravo {

void readWhole(const RecordFile& file)
{
    if (auto* onServer = dynamic_cast<ServerFile*>(&file.backend()))
        onServer->readWhole();
}

} // namespace ravo
