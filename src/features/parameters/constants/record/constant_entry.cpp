#include "features/parameters/constants/record/constant_entry.h"

#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/record/constant_record.h"
#include "features/parameters/constants/record/plain_chooser.h"
#include "features/parameters/constants/record/sum_lines.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {
namespace {

constexpr int ecranChoixDuType = 266;
constexpr int commandeContinuer = 200;
constexpr std::uint32_t typesReserves = 1u << ConstantePredefinie | 1u << ConstanteCumul |
                                        1u << ConstanteCumulBis | 1u << ConstanteCumulControle |
                                        1u << ConstanteCumulUtilisateur;

struct ChoixDuType : ContexteStandard {
    int type = ConstanteValeur;
    QString explication;

    ChoixDuType()
    {
        bind("type", type);
        bind("explication", explication);
        onField(FieldKey::value(type), [this](FieldCall& call) {
            if (call.displaying()) {
                RetireCodes(call.field, diagnosticMode() ? 0 : typesReserves);
                explication = programText(textKey(u"CST", type, 2));
            }
            return call.validating() ? Answer::YesRedisplay : Answer::Yes;
        });
        FIN_STD_DeclareCommande(commandeContinuer, [this] {
            if (type != ConstanteCumulUtilisateur || isSetMember(BSEL_D_NumeroCumulLibre()))
                return ScreenAnswer::Close;
            MAIN_AfficheMessage(Boite::Information, MessageStandard::PlusDeCumulLibre);
            return ScreenAnswer::Stay;
        });
    }
};

// 0 when the user gives up.
int chooseType()
{
    const auto choix = std::make_shared<ChoixDuType>();
    const int command = OuvreEcran(ecranChoixDuType, choix, {.alwaysModal = true});
    return command == commandeContinuer ? choix->type : 0;
}

} // namespace

QString CST_G_GereConstante(const OuvertureConstante& ouverture)
{
    if (CST_EmpileEdition::pleine()) {
        MAIN_AfficheBoite(Boite::Information, programText(u"CSTMAX"));
        return {};
    }
    const F_CST* source = ouverture.constante;
    const int type = source ? source->CT_TypeCst : chooseType();
    if (!source && type == 0)
        return {};
    const auto fiche = std::make_shared<FicheConstante>(ouverture, type);
    if (!fiche->reserve())
        return {};
    OuvreEcran(CST_G_EcranDuType(type, source ? source->CT_Operande1.get() : 0), fiche,
               {.workspace = ouverture.workspace, .alwaysModal = !ouverture.workspace});
    return fiche->codeEcrit;
}

bool createConstante(QString& code, bool force)
{
    const QString written = CST_G_GereConstante({.code = code, .force = force});
    if (!written.isEmpty())
        code = written;
    return !written.isEmpty();
}

void declareConstantSamples()
{
    declareScreenSample(ecranChoixDuType, chooseType);
    for (const int ecran : {ecranDefinitionInterne, ecranInformations}) {
        declareScreenSample(ecran, [ecran] {
            WINSTD_OuvreEcranStandard(
                *std::make_shared<FicheConstante>(OuvertureConstante(), ConstanteCumul), ecran);
        });
    }
    declareSumLineSamples();
    declarePlainChooserSample();
    for (const int type :
         {ConstanteCalcul, ConstanteTest, ConstanteBareme, ConstanteValeur, ConstantePredefinie,
          ConstanteCumul, ConstanteSommeCumuls, ConstanteSommeRubriques, ConstanteQuestion,
          ConstanteDate, ConstanteReponse, ConstanteEvenements, ConstanteCumulUtilisateur}) {
        const int ecran = CST_G_EcranDuType(type, 0);
        declareScreenSample(ecran, [type, ecran] {
            TBaseF files;
            const auto constante = files.add<F_CST>();
            BSEL_D_PoseCleCodeType(*constante, type, "");
            OuvertureConstante ouverture;
            if (hasRecord(SCHERCHER(constante, 3)) && constante->CT_TypeCst == type)
                ouverture = {.mode = ModeFiche::Modification, .constante = &*constante};
            OuvreEcran(ecran, std::make_shared<FicheConstante>(ouverture, type));
        });
    }
}

} // namespace ravo
