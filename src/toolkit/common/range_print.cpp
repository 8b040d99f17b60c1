#include "toolkit/common/range_print.h"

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
    plage_.setAllCodes(std::move(codes));
    bind("export", export_);
    constexpr int morceaux = 12;
    constexpr int longueur = 250;
    for (int rang = 0; rang < morceaux; ++rang)
        bindComputed(QString("ligne%1").arg(rang + 1),
                     [=, this] { return exportee_.mid(rang * longueur, longueur); });
}

} // namespace ravo
