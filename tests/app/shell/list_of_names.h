// A list of the employees' names that looks often for what other workstations change.
#pragma once

#include "core/datamodel/records/F_SAL.h"
#include "core/forms/user_settings.h"
#include "support/ui/scenario.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo::test {

inline void openListOfNames(Scenario& user)
{
    struct Liste : ContexteListe {
        File<F_SAL> salarie = files().add<F_SAL>();
        Liste()
        {
            bind(200, 1, salarie->SA_Nom);
            FSS_L_InitContexteListe({.fichier = salarie});
        }
    };
    interfaceSettings().DelayReaffichageListe = 20;
    user.defineScreen(9999, R"(<Ecran Title="Salariés" W="400" H="400"><Liste>
        <Colonne Label="Nom" CodeFile="200" CodeChamp="1"/></Liste></Ecran>)");
    user.run([] { OuvreEcran(9999, std::make_shared<Liste>(), {.workspace = true}); });
}

} // namespace ravo::test
