#include "screens/payroll-parameters/constants/memo_tabs.h"

#include "datamodel/company/company.h"
#include "datamodel/company/payroll_parameters.h"
#include "runtime/interaction.h"
#include "runtime/texts.h"
#include "ui/screens/standard/standard_context.h"
#include "ui/screens/standard/standard_screen.h"
#include "ui/windows/layout/pages.h"
#include "ui/windows/screen_window.h"

namespace ravo {
namespace {

constexpr int premierOnglet = 220;
constexpr int ecranCodesMemo = 4280;
constexpr int commandeAppliquer = 150;
constexpr int commandeEnregistrer = 201;

} // namespace

OngletsMemo::OngletsMemo(ContexteStandard& liste) : table_(parametresPaie().PP_MemoConstante_.Table)
{
    for (int onglet = 0; onglet <= ongletAutres; ++onglet) {
        liste.FIN_STD_DeclareCommande(premierOnglet + onglet, [this, onglet] {
            onglet_ = onglet;
            affiche();
            return ScreenAnswer::Redisplay;
        });
    }
}

bool OngletsMemo::accepte(const ShortString<5>& memo) const
{
    if (onglet_ == ongletAutres)
        return std::count(table_.begin() + 1, table_.begin() + 1 + nbCodes, memo) == 0;
    return onglet_ == 0 || memo == table_[onglet_];
}

void OngletsMemo::affiche() const
{
    TCustomOngletFP* onglets = TMyMDIChild::current()->onglets();
    if (!onglets)
        return;
    for (int onglet = 1; onglet <= nbCodes; ++onglet)
        onglets->FixeTexteOnglet(onglet, table_[onglet].text().replace('^', '&'));
    onglets->SelectionneOnglet(onglet_);
}

void OngletsMemo::CST_X_ParametresListe()
{
    auto edited = table_;
    const int command =
        WINSTD_OuvreEcranStandard(ecranCodesMemo, {.binder = [&](const DescripteurChamp& champ) {
                                      return ValueRef(edited.at(champ.CodeChamp));
                                  }});
    if (command != commandeAppliquer && command != commandeEnregistrer)
        return;
    table_ = edited;
    affiche();
    if (command == commandeAppliquer)
        return;
    Class_PAI& parametres = SocieteCourante->DonnePAI();
    const bool locked = parametres.Verrouille() == Status::Done;
    parametres.Charge();
    parametres->PP_MemoConstante_.Table = table_;
    const bool saved = locked && parametres.Sauve();
    parametres.Deverrouille();
    if (!saved) {
        parametres.Charge();
        MAIN_AfficheBoite(Boite::Information, programText(u"CSTMEM"));
    }
}

} // namespace ravo
