#include "features/parameters/memo_tabs.h"

#include "core/datamodel/company/company.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QTabBar>

namespace ravo {
namespace {

constexpr int groupeCodes = 210;
constexpr int premiereCommande = 220;
constexpr int derniereCommande = 231;
constexpr int ongletAutres = 10;
enum ReponseCodes { Appliquer = 150, Enregistrer = 201 };

// Entry n is the code of tab n; the first tab has none.
auto& tableOf(auto& parametres, OngletsMemo::De de)
{
    return de == OngletsMemo::De::Rubriques ? parametres.PP_MemoRubrique_.Table
                                            : parametres.PP_MemoConstante_.Table;
}

// The tabs are the company's: to save them takes the right to change what the list holds.
int droitOf(OngletsMemo::De de)
{
    constexpr int modifierRubrique = 11902;
    constexpr int modifierConstante = 11802;
    return de == OngletsMemo::De::Rubriques ? modifierRubrique : modifierConstante;
}

// A company's own codes stand as they are.
QString titreDuMemo(const QString& code)
{
    for (const QString& known : programText(u"MEMOS").split(';')) {
        if (known.section(' ', 0, 0) == code.trimmed())
            return known.section(' ', 1);
    }
    return code;
}

} // namespace

OngletsMemo::OngletsMemo(ContexteStandard& liste, De de) : liste_(liste), de_(de)
{
    std::ranges::copy_n(std::begin(tableOf(parametresPaie(), de)) + 1, nbCodes, codes_.begin());
    for (int commande = premiereCommande; commande <= derniereCommande; ++commande)
        liste.FIN_STD_DeclareCommande(commande, [=, this] {
            onglet_ = commande - premiereCommande;
            return ScreenAnswer::Redisplay;
        });
}

void OngletsMemo::display() const
{
    TCustomOngletFP* onglets = dynamic_cast<TMyMDIChild&>(liste_.ecran()).onglets();
    if (!onglets)
        return;
    const QSignalBlocker quiet(onglets->bar());
    for (int onglet = 1; onglet <= nbCodes; ++onglet) {
        onglets->FixeTexteOnglet(onglet, titreDuMemo(codes_[onglet - 1]));
        onglets->bar().setTabEnabled(onglet, !codes_[onglet - 1].isEmpty());
    }
    onglets->SelectionneOnglet(onglet_);
}

bool OngletsMemo::accepte(const QString& memo) const
{
    const auto same = [folded = foldText(memo.trimmed())](const QString& code) {
        return !code.isEmpty() && foldText(code.trimmed()) == folded;
    };
    if (onglet_ == ongletAutres)
        return std::ranges::none_of(codes_, same);
    return onglet_ == 0 || onglet_ > nbCodes || same(codes_[onglet_ - 1]);
}

void OngletsMemo::modify()
{
    auto saisis = codes_;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bindGroup(groupeCodes, [&](int numero) { return ValueRef(saisis.at(numero - 1)); });
    const int reponse = OuvreEcran(ecranDesCodes, contexte);
    if (reponse != Appliquer && reponse != Enregistrer)
        return;
    codes_ = saisis;
    onglet_ = 0;
    if (reponse == Enregistrer && requireRight(droitOf(de_)) && !save())
        MAIN_AfficheBoite(Boite::Fiche, programText(u"FSSECR"), programText(u"FSSREF"));
    display();
}

bool OngletsMemo::save() const
{
    Class_PAI& parametres = SocieteCourante->DonnePAI();
    if (parametres.Verrouille() != Status::Done)
        return false;
    parametres.Charge();
    std::ranges::copy(codes_, std::begin(tableOf(parametres.fiche(), de_)) + 1);
    const bool saved = parametres.Sauve();
    if (!saved)
        parametres.Charge();
    parametres.Deverrouille();
    return saved;
}

} // namespace ravo
