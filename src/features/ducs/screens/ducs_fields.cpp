#include "features/ducs/screens/ducs_fields.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/company/establishments/establishments.h"
#include "features/ducs/rules/ducs_annual.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_periods.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/funds/funds.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/code_range.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/launcher/run_report.h"

namespace ravo {

namespace {

constexpr int groupeLibelles = 202;
enum Champ { Etablissement = 1, Caisse = 2 };
enum CommandePlage { CaissesExclues = 200, EtablissementsExclus = 201 };

} // namespace

QString nomEtablissement(const QString& code)
{
    const auto etablissements = openFile<F_ETA>();
    return ChercheEtablissement(etablissements, code) ? etablissements->ET_Intitule.text()
                                                      : QString();
}

QString codeAPEDe(const F_DUCS1& entete)
{
    const auto etablissements = openFile<F_ETA>();
    return ChercheEtablissement(etablissements, entete.ET_Etablissement) ? codeAPE(*etablissements)
                                                                         : entete.ET_CodeAPE.text();
}

void ditPlusLongues(const DeclarationsPlusLongues& longues)
{
    constexpr int messageChangees = 6430;
    constexpr int messageARecalculer = 6431;
    QStringList changees, aRecalculer;
    for (const F_DUCS1& entete : longues.changees)
        changees << programText(u"DUCSUI").arg(nomDeLaCaisse(entete.EC_Caisse),
                                               libellePeriodeDUCS(entete),
                                               formatAmount(montantDemande(entete)));
    for (const F_DUCS1& entete : longues.aRecalculer)
        aRecalculer << nomDeLaDeclaration(entete);
    if (!changees.isEmpty())
        MAIN_AfficheMessage(Boite::Information, messageChangees, listeAbregee(changees));
    if (!aRecalculer.isEmpty())
        MAIN_AfficheMessage(Boite::Information, messageARecalculer, listeAbregee(aRecalculer));
}

void ditChangementApresRemise(const F_DUCS1& avant, double montantAvant, double montant)
{
    const QString nom = nomDeLaDeclaration(avant);
    const QString change = changementApresRemise(nom, avant, montantAvant, montant);
    if (estRemise(avant) && !change.isEmpty())
        MAIN_AfficheMessage(Boite::Information,
                            estEnvoyee(avant) ? MessageDUCS::ChangeesApresEnvoi
                                              : MessageDUCS::ChangeesApresImpression,
                            change);
}

bool PeriodeRemplacee::follow(bool recapitulatif, Byte& genre, Day& debut, Day& fin)
{
    if (recapitulatif == choisie_.has_value())
        return false;
    if (!recapitulatif) {
        std::tie(genre, debut, fin) = *std::exchange(choisie_, std::nullopt);
        return false;
    }
    choisie_ = {genre, debut, fin};
    genre = Byte(GenreDUCS::Annee);
    return true;
}

void declarePlage(ContexteStandard& contexte, PlageDUCS& plage)
{
    contexte.bind("etablissementDe", plage.premierEtablissement);
    contexte.bind("etablissementA", plage.dernierEtablissement);
    contexte.bind("caisseDe", plage.premiereCaisse);
    contexte.bind("caisseA", plage.derniereCaisse);
    bindTexts(contexte, groupeLibelles, [&plage](int numero) {
        switch (numero) {
        case 1:
            return nomEtablissement(plage.premierEtablissement);
        case 2:
            return nomEtablissement(plage.dernierEtablissement);
        case 3:
            return nomDeLaCaisse(plage.premiereCaisse);
        default:
            return nomDeLaCaisse(plage.derniereCaisse);
        }
    });
    contexte.onValidate(Etablissement, [&plage](FieldCall& call) {
        if (!accepts(controlCode(call, NatureCode::Etablissement)) ||
            call.value.text().trimmed().isEmpty())
            return Answer::No;
        const bool first = call.field.donnee == ValueRef(plage.premierEtablissement);
        const ValueRef autre = first ? plage.dernierEtablissement : plage.premierEtablissement;
        return accepts(validateBorne(call, autre, first, textBefore)) ? Answer::YesRedisplay
                                                                      : Answer::No;
    });
    contexte.onValidate(Caisse, [&plage](FieldCall& call) {
        if (!saisieCaisse(call) || call.value.integer() == 0)
            return Answer::No;
        const bool first = call.field.donnee == ValueRef(plage.premiereCaisse);
        const ValueRef autre = first ? plage.derniereCaisse : plage.premiereCaisse;
        return accepts(validateBorne(call, autre, first, numberBefore)) ? Answer::YesRedisplay
                                                                        : Answer::No;
    });
    contexte.FIN_STD_DeclareCommande(CaissesExclues, [&plage] {
        KES_L_ChoisitCaisse(plage.caissesExclues, EcranCaisses::MarquesInversees);
        return ScreenAnswer::Stay;
    });
    contexte.FIN_STD_DeclareCommande(EtablissementsExclus, [&plage] {
        ETA_L_ChoisitEtablissement(plage.etablissementsExclus);
        return ScreenAnswer::Stay;
    });
}

} // namespace ravo
