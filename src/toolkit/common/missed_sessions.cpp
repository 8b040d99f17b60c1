#include "toolkit/common/missed_sessions.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/payroll/training/missed_sessions.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "toolkit/launcher/run_report.h"

namespace ravo {

void proposeDeRetirerDesSessions(const QStringList& matricules)
{
    if (EstModeTraitementLot())
        return; // nobody to ask: their list still names him
    constexpr int droitParticipants = 26152;
    std::vector<Inscription> manquees;
    QStringList noms;
    const auto salaries = openFile<F_SAL>();
    for (const QString& matricule : matricules) {
        if (!found(ChercheSalarie(salaries, matricule)) ||
            !UFILED_FonctionAutorisee(droitParticipants, salaries->SA_Confidentialite))
            continue;
        for (const Inscription& each : inscriptionsApresSonDepart(salaries->SA_Matricule)) {
            manquees.push_back(each);
            noms << programText(u"FORMAN").arg(identiteSalarie(*salaries),
                                               each.session.FO_Intitule.text(),
                                               FormateDate(each.session.FO_DateDebut));
        }
    }
    if (!manquees.empty() &&
        MAIN_AfficheBoite(Boite::Question, programText(u"FORDEP"), listeAbregee(noms),
                          programText(u"FORINS")) == Reponse::Oui &&
        !retireInscriptions(manquees))
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
}

} // namespace ravo
