#include "features/month/time/time_batches.h"

#include "core/datamodel/company/company.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/leave_requests.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/month/time/leave_list.h"
#include "features/time/planning/working_time.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

// With direct impact there is nothing to record: an empty text takes the row off the menu.
std::function<QString()> siEnregistrement(QStringView texte)
{
    return [texte] {
        const bool direct = SocieteCourante && parametresTemps().ImpactDirectSurBulletin;
        return direct ? QString() : programText(texte);
    };
}

std::function<QString()> siCongesEnLigne(QStringView texte)
{
    return [texte] { return congesEnLigne() ? programText(texte) : QString(); };
}

} // namespace

void registerTimeBatches()
{
    using enum Travail;
    const std::vector<Travail> surLesBulletins = {Bulletins, Temps};
    const struct {
        int commande;
        int ecran;
        std::function<void()> run;
        std::vector<Travail> travaux = {};
        std::function<QString()> libelle = {};
    } entries[] = {
        {231, 578, GHR_LanceValorisation, surLesBulletins},
        {424, 0, GHR_LanceValorisation}, // the same, for the navigation bar
        {232, 579, GHR_LanceCloture, {Seul}, siEnregistrement(u"TPSENR")},
        {236, 617, [] { GHR_LanceControleFeuilleTemps(ControleDuTemps::Evenements); },
         surLesBulletins},
        {283, 878, GHR_LanceHeuresSupplementaires, surLesBulletins},
        {284, 0, GHR_LanceReposCompensateur, surLesBulletins},
        {293, 894, GHR_LanceGenerationAuto, surLesBulletins},
        {336, 1018, GHR_LancePurge},
        {361, 1020, GHR_LancePlanning, {Temps, Planning, GenerationDuPlanning}},
        {364,
         1036,
         [] { GHR_LanceControleFeuilleTemps(ControleDuTemps::Planning); },
         {Bulletins, Planning}},
        {383, 1098, GHR_LanceDesenregistrement, {}, siEnregistrement(u"TPSDES")},
        {507, 1541, [] { GHR_DeverseLesConges(); }, {}, siCongesEnLigne(u"TPSC07")},
        {508, 6000, GHR_CompteLesConges, {}, siCongesEnLigne(u"TPSC08")},
        {509, 6001, GHR_PurgeLesConges, {}, siCongesEnLigne(u"TPSC09")},
    };
    for (const auto& entry : entries) {
        registerCommand({.numero = entry.commande,
                         .prealables = {Prealable::FermerTout, Prealable::Societe},
                         .travaux = entry.travaux,
                         .run = entry.run,
                         .libelle = entry.libelle});
        if (entry.ecran != 0)
            declareScreenSample(entry.ecran, entry.run);
    }
    registerReport({.numero = 510, .libelle = siCongesEnLigne(u"TPSC10")},
                   {GenreEdition::DemandesDeConges,
                    6002,
                    0,
                    "DEMCONGES",
                    fabriqueDe<TObjetConge>,
                    {.anticipe = true}});
    for (const int etape : {1, 2})
        declareScreenSample(1541 + etape, [etape] { GHR_DeverseLesConges(etape); });
    declareControlSamples();
    ControleSesEvenements = [](const F_SAL& salarie) {
        GHR_LanceControleFeuilleTemps(ControleDuTemps::Evenements, &salarie);
    };
}

} // namespace ravo
