#include "toolkit/common/record_deletion.h"

#include "core/datamodel/links/references.h"
#include "core/runtime/interaction.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {

void deleteFiche(const ContexteEcran& owner, const RecordFile& file, Suppression suppression)
{
    suppression.testFirst = true;
    suppression.usage = [file] {
        const Sablier sablier;
        const std::optional<Emploi> emploi = premierEmploi(file);
        return emploi ? emploi->text() : QString();
    };
    suppression.after = [file, others = suppression.after] {
        return deleteDependances(file) && (!others || others());
    };
    if (!suppression.reserve)
        suppression.reserve = reserveDeletion;
    FSS_S_OuvreFiche(owner, file, std::move(suppression));
}

} // namespace ravo
