#include "features/import/screens/contents.h"

#include "core/datamodel/binder/standard_binder.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "features/import/rules/kinds/staff/staff_import.h"

namespace ravo {

QStringList ContenuImport::colonnes() const
{
    QStringList titles;
    for (const FormatImport::Element& champ : champs) {
        if (!champ.cle.isEmpty())
            titles << champ.cle;
    }
    return titles;
}

bool ContenuImport::permis() const
{
    // Of the employees, their payslips and their events, which have no kind.
    constexpr int importerSalaries = 11705;
    bool ofRecords = false;
    for (const FormatImport::Element& element : champs) {
        const NatureFiche* nature = natureFiche(INTEG_NatureDeCheck(element.champ.NoFonction));
        ofRecords |= nature != nullptr;
        if (nature ? !importAutorise(*nature)
                   : !importDePaieAutorise(element.champ.NoFonction, UnDroit))
            return false;
    }
    return ofRecords || UFILED_FonctionAutorisee(importerSalaries);
}

bool ContenuImport::fill(const RecordFile& ligne) const
{
    const TableDescription& table = ligne.table();
    if (!fichiers.contains(table.number()))
        return false;
    // An empty list says nothing of its kind.
    return ligne.recordNumber() == 0 || std::ranges::all_of(champs, [&](const auto& element) {
               const int numero = INTEG_NatureDeCheck(element.champ.NoFonction);
               const NatureFiche* nature = natureFiche(numero);
               return !nature || std::ranges::all_of(nature->valeurs, [&](const ValeurFixe& fixe) {
                   const FieldDescription* field = table.field(fixe.champ);
                   return !field || fieldValue(ligne.buffer(), *field).integer() == fixe.valeur;
               });
           });
}

bool ContenuImport::completeLesSalaries() const
{
    return !champs.empty() &&
           std::ranges::count(controlesAutresParties, champs[0].champ.NoFonction);
}

const std::vector<ContenuImport>& contenusStandard()
{
    static const std::vector<ContenuImport> all = [] {
        using Element = FormatImport::Element;
        std::vector<ContenuImport> lists;
        const FormatImport format = FormatImport::load(formatStandard).value_or(FormatImport());
        for (const Element& element : format.elements()) {
            if (element.genre == Element::Selecteur)
                lists.push_back({element.cle, element.titre});
            if (element.genre != Element::Champ)
                continue;
            lists.back().champs.push_back(element);
            if (const TableDescription* table = namedField(element.champ.NomDonnee).table)
                lists.back().fichiers.insert(table->number());
        }
        std::erase_if(lists, [](const ContenuImport& contenu) {
            return std::ranges::any_of(contenu.champs, [](const Element& champ) {
                const NatureFiche* nature =
                    natureFiche(INTEG_NatureDeCheck(champ.champ.NoFonction));
                return nature && nature->suite;
            });
        });
        return lists;
    }();
    return all;
}

} // namespace ravo
