#include "core/datamodel/company/company_access.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/company/company_parameters.h"
#include "core/platform/switches.h"
#include "core/session/rights.h"

namespace ravo {

bool motDePasseExige(const Class_PSC& societe)
{
    return societe.hasPassword() && !(isAdministrator() && !societe.DonneMotPasseObligatoire());
}

AccesSociete accesSociete(Class_PSC& societe, const QString& connu)
{
    const bool isPlan = GSOC_TypeBases(societe.Base()) != int(FileType::Company);
    if (!isPlan && !UFILED_FonctionAutorisee(droitOuvrir, societe.DonneConfidentialite()))
        return AccesSociete::Niveau;

    // The one that was given is checked first: the company keeps it for the loadable modules.
    const auto opens = [&](const QString& text) {
        return !text.isEmpty() && societe.checkPassword(text);
    };
    const bool open =
        opens(connu) || opens(lastSwitchValue(u"/PS=").value_or("")) || !motDePasseExige(societe);
    return open ? AccesSociete::Permis : AccesSociete::MotDePasse;
}

} // namespace ravo
