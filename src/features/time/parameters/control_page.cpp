#include "features/time/parameters/control_page.h"

#include "core/database/company/bases.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/time/parameters/time_fields.h"

namespace ravo {

namespace {

constexpr int liste = 3;
constexpr int groupe = 220;
constexpr int GlobalEntry = 30;
enum Champ { Actif = 222, Valeur };
enum Colonne { EstActif = 1, Seuil, Constante };

} // namespace

PageDesControles::PageDesControles(ContexteEcran& contexte, ParametresControle& parametres)
    : parametres_(parametres), rows_(
                                   contexte, liste, [this] { return int(cumuls_.size()); },
                                   [this](int row) { titre_ = cumuls_[row].CT_Intitule; })
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumulControle, 0);
    for (const F_CST& constante : recordsOf(constantes, 2, &F_CST::CT_TypeCst)) {
        if (constante.CT_Operande1 >= GlobalEntry)
            break;
        cumuls_.push_back(constante);
    }
    F_CST& global = cumuls_.emplace_back();
    global.CT_Operande1 = GlobalEntry;
    global.CT_Intitule = programText(u"TPSGLO");

    contexte.bind("portee", portee_);
    contexte.bind("cumulDeControle", titre_);
    contexte.bindGroup(groupe, [this](int colonne) { return valueOf(portee_, colonne); });
    contexte.onField(portee_, reaffiche);
    contexte.onField(Actif, reaffiche);
    champSi(
        contexte, Valeur, [this] { return valueOf(portee_, EstActif).integer() != 0; },
        [](FieldCall& call) { return CST_ControleCodeConstante(call); });
}

ValueRef PageDesControles::valueOf(int portee, int colonne)
{
    auto& fiche = parametres_.cumuls[portee].GC_.CumulControle_;
    const int numero = cumuls_[rows_.current()].CT_Operande1;
    return colonne == EstActif ? ValueRef(fiche.Cumul[numero].Actif)
           : colonne == Seuil  ? ValueRef(fiche.Seuil[numero])
                               : ValueRef(fiche.Cumul[numero].Cumul);
}

} // namespace ravo
