#include "core/forms/marks/marked_set.h"

#include "core/forms/lists/file_position.h"

#include <algorithm>

namespace ravo {

namespace {
constexpr int longueurCode = 30;
}

void EnsembleMarques::add(Position position)
{
    if (!members_.insert(position).second)
        return;
    order_.push_back(position);
    modifie = true;
}

void EnsembleMarques::remove(Position position)
{
    if (members_.erase(position) == 0)
        return;
    order_.erase(std::ranges::find(order_, position));
    modifie = true;
}

void EnsembleMarques::clear()
{
    order_.clear();
    members_.clear();
}

void SELECT_CreeEnsemble(std::unique_ptr<EnsembleMarques>& ensemble)
{
    if (!ensemble)
        ensemble = std::make_unique<EnsembleMarques>();
}

void SELECT_LibereEnsemble(std::unique_ptr<EnsembleMarques>& ensemble)
{
    ensemble.reset();
}

void SELECT_VideEnsemble(EnsembleMarques* ensemble)
{
    if (ensemble)
        ensemble->clear();
}

void SELECT_AjouteMarque(EnsembleMarques* ensemble, PositionMarque position)
{
    if (ensemble)
        ensemble->add(position);
}

void SELECT_RetireMarque(EnsembleMarques* ensemble, PositionMarque position)
{
    if (ensemble)
        ensemble->remove(position);
}

bool SELECT_EstMarque(const EnsembleMarques* ensemble, PositionMarque position)
{
    return ensemble && ensemble->contains(position);
}

int SELECT_Compte(const EnsembleMarques* ensemble)
{
    return ensemble ? ensemble->count() : 0;
}

bool SELECT_EstModifie(const EnsembleMarques* ensemble)
{
    return ensemble && ensemble->modifie;
}

void SELECT_AnnuleModification(EnsembleMarques* ensemble)
{
    if (ensemble)
        ensemble->modifie = false;
}

void SELECT_FixePremierCode(EnsembleMarques* ensemble, const QString& code)
{
    if (ensemble)
        ensemble->premierCode = code.left(longueurCode);
}

void SELECT_FixeDernierCode(EnsembleMarques* ensemble, const QString& code)
{
    if (ensemble)
        ensemble->dernierCode = code.left(longueurCode);
}

QString SELECT_LitPremierCode(const EnsembleMarques* ensemble, int longueur)
{
    return ensemble ? ensemble->premierCode.left(longueur) : QString();
}

QString SELECT_LitDernierCode(const EnsembleMarques* ensemble, int longueur)
{
    return ensemble ? ensemble->dernierCode.left(longueur) : QString();
}

bool SELECT_LitMarque(PositionMarque& position, const RecordFile& fichier,
                      const EnsembleMarques* ensemble)
{
    if (!ensemble)
        return true;
    if (ensemble->compteurLecture >= ensemble->count())
        return false;
    const PositionMarque marque = ensemble->positions()[ensemble->compteurLecture];
    if (!readAt(fichier, marque))
        return false;
    position = marque;
    return true;
}

bool SELECT_PrendPremier(PositionMarque& position, const RecordFile& fichier,
                         EnsembleMarques* ensemble)
{
    if (!ensemble)
        return false;
    ensemble->compteurLecture = 0;
    while (!ensemble->isEmpty()) {
        const bool read = SELECT_LitMarque(position, fichier, ensemble);
        ensemble->remove(ensemble->positions().front());
        if (read)
            return true;
    }
    return false;
}

bool SELECT_LitSuivant(PositionMarque& position, const RecordFile& fichier,
                       EnsembleMarques* ensemble)
{
    if (!ensemble)
        return false;
    if (position == 0)
        ensemble->compteurLecture = 0;
    while (ensemble->compteurLecture < ensemble->count()) {
        const bool read = SELECT_LitMarque(position, fichier, ensemble);
        ++ensemble->compteurLecture;
        if (read)
            return true;
    }
    return false;
}

bool SELECT_PositionSuivante(PositionMarque& position, EnsembleMarques* ensemble, bool reste)
{
    if (!ensemble)
        return true;
    if (ensemble->compteurLecture >= ensemble->count())
        return false;
    position = ensemble->positions()[ensemble->compteurLecture];
    if (!reste)
        ++ensemble->compteurLecture;
    return true;
}

bool SELECT_TransfereMarque(PositionMarque& position, EnsembleMarques* source,
                            EnsembleMarques* cible, bool deplace)
{
    if (!source || !cible || source == cible)
        return false;
    if (deplace)
        source->compteurLecture = 0;
    if (!SELECT_PositionSuivante(position, source, deplace))
        return false;
    cible->add(position);
    if (deplace)
        source->remove(position);
    return true;
}

void SELECT_TransfereTout(EnsembleMarques* source, EnsembleMarques* cible, bool deplace)
{
    PositionMarque position = 0;
    while (SELECT_TransfereMarque(position, source, cible, deplace)) {
    }
}

} // namespace ravo
