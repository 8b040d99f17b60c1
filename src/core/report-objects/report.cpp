#include "core/report-objects/report.h"

#include "core/database/engine_errors.h"
#include "core/database/file_set.h"
#include "core/database/read_guard.h"
#include "core/datamodel/company/run_mode.h"
#include "core/forms/handler_tables.h"
#include "core/printing/output/printers.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"

namespace ravo {

constexpr int commandeImprimer = 1;

TObjetEdition::TObjetEdition()
{
    constexpr int gestionnaireDeLEcran = 1;
    onRequest(gestionnaireDeLEcran, [this](ScreenCall& call) {
        if (EvenementCommande(call.request))
            return ScreenAnswer::Redisplay;
        if (call.request != commandeImprimer)
            return CommandeParDefaut(call);
        setLostServerTold(false);
        execute();
        return reponse;
    });
}

TObjetEdition::TObjetEdition(ContexteEcran& valeurs) : TObjetEdition()
{
    valeurs_ = &valeurs;
    handlers().inherit({&valeurs.ownHandlers()});
}

void TObjetEdition::init()
{
    const QString suite = sousTitre.isEmpty() ? QString() : " - " + sousTitre.simplified();
    if (!ecran().title().endsWith(suite))
        ecran().setTitle(ecran().title() + suite);
}

ResultatEdition TObjetEdition::execute()
{
    const HandlerScope own(handlers());
    reponse = ScreenAnswer::Stay;
    resultat = ResultatEdition::NonLancee;
    if (composes())
        resultat = printRows();
    output = {};
    oublieRangs();
    if (resultat == ResultatEdition::Faite)
        reponse = ScreenAnswer::Close;
    return resultat;
}

bool TObjetEdition::composes()
{
    OFIC_FixeModeAccesFichiers(*this, LoadMode::Complete);
    const ReadGuard reads;
    if (!composeRangs() || reads.failed())
        return false;
    const bool some = !sansRang() || !levels_.empty();
    if (!some)
        tell(MessageStandard::RienAImprimer);
    return some;
}

void TObjetEdition::addRang(int bloc, std::function<void()> montre, bool surNouvellePage)
{
    rangs_.push_back({bloc, std::move(montre), surNouvellePage});
}

int TObjetEdition::readRang(DemandeFiche demande)
{
    if (demande == DemandeFiche::NouvellePage) {
        pageDuGroupe_ = rangs_[courant_].surNouvellePage ? 1 : pageDuGroupe_ + 1;
        return ReponseFiche::Prete;
    }
    if (demande == DemandeFiche::Premiere)
        pageDuGroupe_ = 1;
    courant_ = demande == DemandeFiche::Premiere ? 0 : courant_ + 1;
    if (courant_ >= rangs_.size()) {
        courant_ = rangs_.size() - 1; // its blocks may still be asked for
        return ReponseFiche::Fin;
    }
    const PrintedRow& rang = rangs_[courant_];
    if (rang.montre)
        rang.montre();
    return rang.surNouvellePage && demande == DemandeFiche::Suivante ? ReponseFiche::SurNouvellePage
                                                                     : ReponseFiche::Prete;
}

void TObjetEdition::onLevel(int niveau, LectureFiche lecture, ravo::ChoixBlocs choix)
{
    levels_[niveau] = {std::move(lecture), std::move(choix), {}};
}

ResultatEdition TObjetEdition::printRows()
{
    std::map<int, NiveauEdition> niveaux = levels_;
    if (!sansRang())
        niveaux.try_emplace(
            0, NiveauEdition{[this](DemandeFiche demande) { return readRang(demande); },
                             [this] { return blocDuRang(); },
                             {}});
    if (export_)
        output.code = destination_code::Export;
    return IMPRESS_LanceEdition(titre.isEmpty() ? masque : masque + ";T" + titre,
                                [this](const DescripteurChamp& champ) { return resolve(champ); },
                                {.levels = std::move(niveaux),
                                 .output = output,
                                 .factory = ecoute,
                                 .follower = fenetre.suitImpression
                                                 ? fenetre.suitImpression(ecranDeSuivi)
                                                 : SuiviEdition()});
}

void TObjetEdition::setMasque(int table, int numero)
{
    masque = LibelleCodeIValeur(table, numero + 1).text;
}

void TObjetEdition::tell(int message, const QString& parametre) const
{
    if (!EstModeTraitementLot())
        MAIN_AfficheMessage(Boite::Information, message, parametre);
}

ValueRef TObjetEdition::resolve(const DescripteurChamp& champ)
{
    if (const auto computed = computed_.find(champ.NomDonnee); computed != computed_.end())
        return computed->second(champ);
    return valeurs_ ? valeurs_->resolve(champ) : ContexteEcran::resolve(champ);
}

} // namespace ravo
