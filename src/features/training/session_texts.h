// What describes a session or a participant on paper, in a line of text. Empty when there is
// nothing to say.
#pragma once

#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_PARTICIPANT.h"

namespace ravo {

// Where a session or a course takes place: "Sirius, 31 quai de la Fosse 44000 Nantes, salle 12".
QString lieuDeFormation(const QString& nom, const TAdresse& adresse, const QString& batiment,
                        const QString& salle, const QString& precisions = {});
// "Satisfaisante : utile à l'atelier": the general impression, then the comment.
QString avisDeFormation(int impression, const QString& commentaire, const QString& suite);

// "Année 2026 : 01/01/2026 - 31/12/2026", the period that the budgets are worked out by.
QString periodeDeCalcul(const F_FORMATION& session);
QString documentsPresents(const F_FORMATION& session);
// As the declaration counts them, which takes an unknown category for the first.
QString inscritsParCategorie(const F_FORMATION& session);

// " de 09:00 à 17:00", after a date.
QString horairesDeFormation(int debut, int fin);
QString financementDeFormation(const QString& type, const QString& organisme);

// Who asked for it, when, and how urgent it is.
QString askFor(const F_PARTICIPANT& inscrit);
QString serviceDe(const F_PARTICIPANT& inscrit);
QString diplomeDe(const F_PARTICIPANT& inscrit);

// "[ ] Satisfaisant", for each answer that a criterion of evaluation has.
QString casesDuCritere(int critere);

} // namespace ravo
