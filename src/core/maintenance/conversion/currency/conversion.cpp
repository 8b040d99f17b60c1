#include "core/maintenance/conversion/currency/conversion.h"

#include "core/datamodel/employee/employee_access.h"

namespace ravo::currency {

int genreDe(Element element)
{
    using namespace GenreDecimales;
    switch (element) {
    case Element::Nombre:
        return Nombres;
    case Element::Base:
        return Bases;
    case Element::TauxSalarial:
    case Element::TauxPatronal:
        return Taux;
    case Element::MontantSalarial:
    case Element::MontantPatronal:
        return Montants;
    default:
        return Constantes;
    }
}

QString Conversion::nomDuSalarie() const
{
    const auto salaries = openFile<F_SAL>();
    return found(ChercheSalarie(salaries, matricule_))
               ? QString("%1 %2 (%3)")
                     .arg(salaries->SA_Nom.text(), salaries->SA_Prenom.text(),
                          matricule_.text().trimmed())
               : matricule_.text();
}

} // namespace ravo::currency
