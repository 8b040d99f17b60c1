#include "toolkit/common/range_print.h"

#include "core/printing/output/printers.h"
#include "core/printing/print_job.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"

namespace ravo {

bool nothingToPrint()
{
    MAIN_AfficheMessage(Boite::Information, MessageStandard::RienAImprimer);
    return false;
}

QString numberCode(int number)
{
    return QString::number(number).rightJustified(5);
}

void EditionIntervalle::declareRange(std::vector<Borne> codes, PlageDeCodes::Choix choisit)
{
    plage_.declare(*this, "code", std::move(choisit));
    plage_.fixeCodes(std::move(codes));
    bind("export", export_);
    FIN_STD_DeclareTestCommande(Commande::Valider, [this](CommandCall& call) {
        if (!prepare())
            return call.stay();
        if (export_)
            IMPRESS_FixeDestination(destination_code::Export);
        return Check::GoOn;
    });
}

} // namespace ravo
