#include "core/payroll/employees/record_pages.h"

#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/forms/screen_reader.h"
#include "core/session/rights.h"

#include <algorithm>
#include <bitset>

namespace ravo {
namespace {

using Pages = std::bitset<PageSalarie::PremierHistorique>;

class PagesDesChamps {
public:
    PagesDesChamps()
    {
        using namespace PageSalarie;
        for (int page = EtatCivil; page <= Temps; ++page)
            addScreen(PremierEcranDePage + page, page);
        for (const DetailDeFiche& detail : detailsDeLaFiche) {
            if (detail.page)
                addScreen(detail.ecran, *detail.page);
        }
        // What their screens bind by themselves, and not by its name
        const auto add = [this](std::size_t offset, std::size_t size, int page) {
            mark(F_RENSSAL::table(), offset, size, page);
        };
        add(offsetof(F_RENSSAL, FP_Banque), sizeof(F_RENSSAL::FP_Banque), Banque);
        add(offsetof(F_RENSSAL, FP_Banque_), sizeof(F_RENSSAL::FP_Banque_), Banque);
        add(offsetof(F_RENSSAL, FP_ChoixAdresse), sizeof(F_RENSSAL::FP_ChoixAdresse), Coordonnees);
        add(offsetof(F_RENSSAL, FP_ZIRCANTEC_), sizeof(F_RENSSAL::FP_ZIRCANTEC_), DADSU);
    }

    Pages of(const TableDescription& table, std::size_t offset) const
    {
        const auto bytes = pages_.find(&table);
        return bytes == pages_.end() ? Pages() : bytes->second.at(offset);
    }

private:
    void mark(const TableDescription& table, std::size_t offset, std::size_t size, int page)
    {
        std::vector<Pages>& bytes = pages_[&table];
        bytes.resize(table.bufferSize);
        for (std::size_t at = offset; at < offset + size; ++at)
            bytes[at].set(page);
    }

    void addScreen(int numero, int page) { addItem(readScreen(numero).root, page); }

    void addItem(const ScreenItem& item, int page)
    {
        if (const NamedField& named = namedField(item.champ.NomDonnee); named.field)
            mark(*named.table, named.field->offset, named.field->size, page);
        const auto* const detail =
            std::ranges::find(detailsDeLaFiche, item.number("Message"), &DetailDeFiche::commande);
        if (detail != std::end(detailsDeLaFiche))
            addScreen(detail->ecran, page);
        for (const ScreenItem& child : item.children)
            addItem(child, page);
    }

    std::map<const TableDescription*, std::vector<Pages>> pages_; // by byte of the record
};

} // namespace

bool champDeFicheAutorise(const TableDescription& table, std::size_t offset)
{
    static const PagesDesChamps known;
    const Pages pages = known.of(table, offset);
    if (pages.none() || pages.test(PageSalarie::EtatCivil))
        return true;
    for (int page = PageSalarie::Coordonnees; page <= PageSalarie::Temps; ++page) {
        if (pages.test(page) && UFILED_FonctionAutorisee(droitDePage(page)))
            return true;
    }
    return false;
}

} // namespace ravo
