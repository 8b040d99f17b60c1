#include "toolkit/launcher/print_context.h"

#include "core/database/read_guard.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

namespace ravo {

namespace {

// The modes in which stored requests load a file for a print.
constexpr int ListLoading = 10;
constexpr int DataLoading = 11;

} // namespace

bool preparesPrint(const EntreeCommande& entry, CommandCall& call)
{
    const ReadGuard reads;
    const bool goesOn = !entry.test || entry.test(call) == Check::GoOn;
    if (reads.failed())
        call.result = ScreenAnswer::Stay;
    return goesOn && !reads.failed();
}

bool ChercheFicheFiltree(const RecordFile& fichier, int index, bool premiere,
                         const FiltreFiche& filtre)
{
    Status status = premiere ? SPREMIERE(fichier, index) : SAVANCER(fichier, index);
    while (hasRecord(status) && filtre && !filtre())
        status = SAVANCER(fichier, index);
    return hasRecord(status);
}

LectureFiche lectureDuFichier(RecordFile fichier, int index, FiltreFiche filtre)
{
    return [fichier, index, filtre = std::move(filtre)](DemandeFiche demande) {
        return ReponseFiche::preteSi(
            demande == DemandeFiche::NouvellePage ||
            ChercheFicheFiltree(fichier, index, demande == DemandeFiche::Premiere, filtre));
    };
}

void ContexteImpression::InitEdition(ParametresEdition parametres)
{
    parametres_ = std::move(parametres);
    DEBUGW_EcritTraceEntiers(u"NoRequete InitEdition", parametres_.requete);
    OFIC_FixeModeAccesFichiers(*this, LoadMode::Complete);
    if (parametres_.requete != 0 && parametres_.fichier)
        OFIC_ChargeParRequete(*this, parametres_.fichier, parametres_.requete, ListLoading);
    FIN_STD_DeclareCommande(Commande::Valider, [this] { return print(); });
    changing_.erase(Commande::Valider); // it prints
}

void ContexteImpression::onLevel(int niveau, LectureFiche lecture, ChoixBlocs choix)
{
    levels_[niveau] = {std::move(lecture), std::move(choix), {}};
}

void ContexteImpression::ChargeDonneesEdition(const RecordFile& fichier)
{
    DEBUGW_EcritTraceEntiers(u" Requete Donnees Edition :", requeteDonnees_);
    if (requeteDonnees_ != 0)
        OFIC_ChargeParRequete(*this, fichier, requeteDonnees_, DataLoading);
}

ScreenAnswer ContexteImpression::print()
{
    const EntreeCommande entry = *FIN_STD_ChercheCommande(Commande::Valider);
    const int numeroMasque = parametres_.numeroMasque;
    CommandCall call{Commande::Valider};
    if (!preparesPrint(entry, call)) {
        call.outcome = Outcome::NotWritten;
    } else if (lanceEdition() != ResultatEdition::Faite) {
        call.result = ScreenAnswer::Stay;
        call.outcome = Outcome::Cancelled;
        parametres_.numeroMasque = numeroMasque;
    }
    if (entry.end)
        entry.end(call);
    return call.result;
}

ResultatEdition ContexteImpression::lanceEdition()
{
    const TextAndValue mask = LibelleCodeIValeur(parametres_.groupe, parametres_.numeroMasque + 1);
    requeteDonnees_ = mask.value;
    IMPRESS_FixeNiveaux(levels_);
    resultat_ = IMPRESS_LanceEdition(mask.text, [this](const DescripteurChamp& champ) {
        const ValueRef own = parametres_.champs ? parametres_.champs(champ) : ValueRef();
        return own ? own : resolve(champ);
    });
    return resultat_;
}

} // namespace ravo
