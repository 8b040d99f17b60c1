#include "features/exchange/rules/history_changes.h"

#include "core/database/file_set.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr auto codePortabilite = "143";
constexpr auto nomEtablissement = "CodeEtablissement";

} // namespace

void walkHistorique(FileOwner& owner, int type, const F_RENSSAL& fiche, DayNumber debut,
                    const std::function<void(const RecordFile&)>& traite)
{
    const RecordFile historique = HST_PrepareCle(owner, type, fiche.SA_Matricule, debut);
    if (!historique)
        return;
    for (Status status = SCHERCHER(historique, 1); hasRecord(status);
         status = SAVANCER(historique, 1)) {
        const TeteHistorique& tete = *historique.as<TeteHistorique>();
        if (tete.SA_Matricule != fiche.SA_Matricule || tete.Entite != type)
            break;
        traite(historique);
    }
}

ChangementsSalarie::ChangementsSalarie(FileOwner& owner, const F_RENSSAL& fiche,
                                       const Periode& periode, const Periode& annee,
                                       CodesEchange& codes, Encode encode)
    : fiche_(fiche), periode_(periode), annee_(annee), codes_(codes), encode_(std::move(encode))
{
    using namespace TypeHistorique;
    // The establishment comes first: the rates of the next kinds are its own.
    for (const int type : {int(Etablissement), int(DADSU), int(BTP), int(Contrat), int(Affectation),
                           int(Famille), int(InfosSociete), int(Salaire), int(SecuriteSociale)})
        Exter_ParcourtHistorique(owner, type);
    motifs(owner);
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (fiche.FP_PortabiliteCouverture && depart > periode.debut)
        note(DayNumber(depart + 1), codePortabilite, false);
}

std::vector<const ValeurChangee*>
ChangementsSalarie::changements(const EntreeHistorique& entree) const
{
    std::vector<const ValeurChangee*> siens;
    for (const ValeurChangee& changement : changements_) {
        if (entree.code.isEmpty() && changement.date == entree.date)
            siens.push_back(&changement);
    }
    return siens;
}

std::vector<ChangementsSalarie::Etat> ChangementsSalarie::etats(FileOwner& owner, int type)
{
    std::vector<Etat> etats;
    walkHistorique(owner, type, fiche_, periode_.debut, [&](const RecordFile& historique) {
        Etat& etat = etats.emplace_back(Etat{fiche_, historique.as<TeteHistorique>()->Date});
        HST_CopieChamps(type, historique, etat.fiche);
        if (type == TypeHistorique::Salaire) {
            const File<F_HST_SALAIRE> salaire = historique.as<F_HST_SALAIRE>();
            etat.contractuel =
                salaire->AR_Salaire_.Type ? salaire->AR_HoraireHebdo : salaire->AR_HoraireBase;
        }
    });
    return etats;
}

// The state at a bound of the year is that of the next record, which holds until its own date, or
// else that of today.
void ChangementsSalarie::bornesDeLAnnee(std::vector<Etat>& etats)
{
    const auto ajoute = [&](DayNumber borne, bool siAucunApres) {
        const auto suivant = std::ranges::lower_bound(etats, borne, {}, &Etat::date);
        if (suivant == etats.end() ? !siAucunApres : suivant->date == borne)
            return;
        Etat etat = suivant == etats.end() ? Etat{fiche_} : *suivant;
        etat.date = borne;
        etats.insert(suivant, etat);
    };
    if (periode_.debut < annee_.debut)
        ajoute(DayNumber(annee_.debut - 1), true);
    if (periode_.debut <= annee_.fin)
        ajoute(annee_.fin, periode_.fin >= annee_.fin);
}

void ChangementsSalarie::Exter_ParcourtHistorique(FileOwner& owner, int type)
{
    std::vector<Etat> etats = this->etats(owner, type);
    if (type == TypeHistorique::DADSU)
        bornesDeLAnnee(etats);
    const std::vector<const InformationSalarie*> informations = informationsDeLHistorique(type);
    const Etat* precedent = nullptr;
    for (Etat& etat : etats) {
        etat.etablissement = etablissementAu(etat.date);
        for (const InformationSalarie* information : informations)
            Exter_NoteChangement({etat.date, information, encode_(*information, etat)},
                                 precedent ? encode_(*information, *precedent) : QString(),
                                 precedent ? precedent->date : DayNumber(0), !precedent);
        note(etat.date, {}, false);
        precedent = &etat;
    }
}

// A value that goes on is given once, at the last date up to which it held.
void ChangementsSalarie::Exter_NoteChangement(const ValeurChangee& valeur,
                                              const QString& precedente, DayNumber datePrecedente,
                                              bool force)
{
    const auto le = [&](DayNumber date) {
        return std::ranges::find_if(changements_, [&](const ValeurChangee& each) {
            return each.date == date && each.information == valeur.information;
        });
    };
    if (!force && valeur.valeur == precedente) {
        if (const auto meme = le(datePrecedente); meme != changements_.end()) {
            meme->date = valeur.date;
            return;
        }
    }
    if (le(valeur.date) == changements_.end())
        changements_.push_back(valeur);
}

void ChangementsSalarie::motifs(FileOwner& owner)
{
    constexpr int fin = 1, derniereOuverture = 2;
    const auto noteMotif = [&](const RecordFile& historique) {
        const File<F_HST_CHANGEMENT> motif = historique.as<F_HST_CHANGEMENT>();
        const int genre = motif->ACH_Activite;
        const F_TAB& code = codes_.entree(TypeTable::MotifPeriode, motif->ACH_CodeMotifDADSU);
        note(motif->ACH_Date,
             genre == fin || genre > derniereOuverture ? code.TA_Variable.CodeMotifFinPer
                                                       : code.TA_Variable.CodeMotifDebutPer,
             genre == fin);
    };
    walkHistorique(owner, TypeHistorique::Changement, fiche_, periode_.debut, noteMotif);
}

void ChangementsSalarie::note(DayNumber date, const QString& code, bool fin)
{
    const auto connue = std::ranges::find_if(entrees_, [&](const EntreeHistorique& entree) {
        return entree.date == date && (code.isEmpty() || entree.code == code);
    });
    if (connue == entrees_.end())
        entrees_.push_back({date, code, fin});
}

QString ChangementsSalarie::etablissementAu(DayNumber date) const
{
    for (const ValeurChangee& changement : changements_) {
        if (changement.date >= date && !changement.valeur.isEmpty() &&
            QLatin1String(changement.information->nom) == nomEtablissement)
            return changement.valeur;
    }
    return fiche_.FP_Etab_.Code;
}

} // namespace ravo
