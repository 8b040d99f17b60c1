#include "toolkit/screens/standard/standard_screen.h"

#include "core/runtime/interaction.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/screen_window.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

constexpr int deepestLevel = 10;

int level = 0;

} // namespace

int WINSTD_OuvreEcranStandard(ContexteEcran& contexte, int numero, ScreenOptions options)
{
    if (level >= deepestLevel) {
        bip_erreur();
        return resultatNonModal;
    }
    const QScopedValueRollback deeper(level, level + 1);

    const TMyMDIChild* caller = TMyMDIChild::current();
    const int help = caller ? caller->ContexteAide() : 0;
    // The fields of a record that cannot be changed cannot be in its sub-screens either.
    const bool consultation =
        caller && &caller->Contexte() == &contexte && caller->EnConsultation();
    options.init = [=, init = std::move(options.init)] {
        TMyMDIChild& ecran = *TMyMDIChild::current();
        ecran.FixeEnConsultation(ecran.EnConsultation() || consultation);
        if (init)
            init();
        ecran.FixeContexteAide(help);
    };
    options.sharedContext = true;
    options.alwaysModal = true;
    const std::shared_ptr<ContexteEcran> borrowed(&contexte, [](ContexteEcran*) {});
    return OuvreEcran(numero, borrowed, std::move(options));
}

int WINSTD_OuvreEcranStandard(int numero, ScreenOptions options)
{
    ContexteEcran contexte;
    return WINSTD_OuvreEcranStandard(contexte, numero, std::move(options));
}

void WINSTD_FixeTitreEcranActif(const QString& texte)
{
    if (TMDIChildDeBase* ecran = EcranCourant())
        FIN_STD_FixeTitre(*ecran, texte);
}

void WINSTD_CompleteTitreEcranActif(const QString& texte, int count)
{
    if (TMDIChildDeBase* ecran = EcranCourant())
        FIN_STD_ComposeTitre(*ecran, texte, count);
}

} // namespace ravo
