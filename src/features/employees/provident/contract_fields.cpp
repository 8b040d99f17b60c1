// The fields that the three forms of a provident contract share.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/table_types.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/company/tables/code_table_screens.h"
#include "features/employees/provident/provident_screens.h"
#include "features/funds/attachments.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int groupeRattachements = 224;
constexpr int avantPremiereCase = 100; // the command of slot n is this plus n

TableDeCodes basesOf(int nature)
{
    return {TypeTable::BaseContratSocial, nature};
}

F_KES fundOf(int numero)
{
    const auto caisses = openFile<F_KES>();
    caisses->KE_Code = numero;
    return numero != 0 && found(SCHERCHER(caisses, 1)) ? *caisses : F_KES();
}

} // namespace

std::optional<F_PREVOYANCE> saisieContratPrevoyance(FieldCall& call)
{
    QString code = call.value.text();
    if (call.zoom() && !ChoisitHistoriquePrevoyance(code))
        return std::nullopt;
    if (code.trimmed().isEmpty())
        return F_PREVOYANCE();
    const std::optional<F_PREVOYANCE> contrat = readContratPrevoyance(code);
    if (contrat)
        call.value.setText(contrat->CP_Code.text());
    else
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeInconnu);
    return contrat;
}

Answer PREVOYANCE_ChampBase(FieldCall& call, int nature)
{
    if (!call.validating()) {
        basesOf(nature).definitMasque();
        ReformateChamp(call.field);
        return Answer::Yes;
    }
    const QString code = call.value.text();
    if (!call.zoom() && (!call.changed() || code.trimmed().isEmpty()))
        return Answer::YesRedisplay;
    const auto base =
        call.zoom() ? TAB_L_ChoisitCode(basesOf(nature), code) : readBasePrevoyance(nature, code);
    if (base)
        call.value.setText(base->TA_Code.text());
    else if (!call.zoom())
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeInconnu);
    return base ? Answer::YesRedisplay : Answer::No;
}

void bindContractLabels(ContexteEcran& contexte, int group, std::function<TermesAffiches()> termes)
{
    enum { NomCaisse = 1, Base = 3, CodeCaisse = 4, Gestionnaire = 5 };
    bindTexts(contexte, group, [termes = std::move(termes)](int numero) -> QString {
        const TermesAffiches contrat = termes();
        switch (numero) {
        case NomCaisse:
            return fundOf(contrat.caisse).KE_Intitule1;
        case CodeCaisse:
            return fundOf(contrat.caisse).KE_CodePrevoyance;
        case Gestionnaire:
            return fundOf(contrat.caisse).KE_OrganismeGestionnaire;
        case Base:
            return readBasePrevoyance(contrat.nature, contrat.base).value_or(F_TAB()).TA_Intitule;
        default:
            return readContratPrevoyance(contrat.code).value_or(F_PREVOYANCE()).CP_Intitule;
        }
    });
}

void declareCasesRattachement(ContexteStandard& contexte, F_RENSSAL& fiche,
                              std::function<bool()> modifiable)
{
    const auto cases = std::make_shared<CasesRattachement>();
    const auto follow = [cases, &fiche] {
        if (!std::ranges::equal(*cases, fiche.FP_IdRattachementCaisse, {},
                                &F_RATTACHEMENTCAISSE::IdRattachementCaisse))
            ChargeRattachementsCaisses(*cases, fiche.FP_IdRattachementCaisse);
    };
    contexte.bindGroup(groupeRattachements, [cases, follow](int numero) {
        follow();
        return RattachementCaisse_ResoutChamp(*cases, numero);
    });
    for (int numero = 1; numero <= nbCasesRattachement; ++numero) {
        contexte.FIN_STD_DeclareCommande(avantPremiereCase + numero, [=, &fiche] {
            follow();
            CasesRattachement choisies = *cases;
            if (modifiable() && RattachementCaisse_ChoisitPourCase(numero, choisies))
                RattachementCaisse_RendIdentifiants(choisies, fiche.FP_IdRattachementCaisse);
            return ScreenAnswer::Redisplay;
        });
    }
}

void activateCasesRattachement(bool actives)
{
    for (int numero = 1; numero <= nbCasesRattachement; ++numero)
        SUNT_ActiveBouton(actives, avantPremiereCase + numero);
}

} // namespace ravo
