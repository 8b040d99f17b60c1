#include "core/payroll/alerts/alerts.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/program.h"
#include "core/session/users.h"

namespace ravo {

namespace {

constexpr int parIdentifiant = 3;
constexpr int droitDesAlertes = 50600;

bool concerne(const F_ALRT& definition, const F_SAL& salarie)
{
    return (definition.SA_Matricule.isEmpty() || definition.SA_Matricule == salarie.SA_Matricule) &&
           (definition.ET_Etablissement.isEmpty() ||
            definition.ET_Etablissement == salarie.ET_Etablissement);
}

DayNumber dateDeLAlerte(const F_ALRT& definition, ContexteEvaluation& contexte)
{
    if (definition.AL_TypeDAlerte != AlerteCalculee)
        return definition.AL_DateDebut;
    const auto date =
        ConvertitNombreEnDate(CALCCST_CalculUneConstante(contexte, definition.AL_DateDebutCst));
    return date && *date != 0 ? addDays(*date, definition.AL_Decalage) : 0;
}

// Those of another date were made by a date that has moved since, or by another definition: `moved`
// says that there was one. What somebody has dealt with stays.
bool keepOnly(DayNumber date, const File<F_ALRTDETAIL>& alertes, int definition,
              const ShortString<10>& matricule, bool& moved)
{
    PrepareCleDetailAlerte(*alertes, definition, matricule, 0);
    return changeGroup(
        alertes, 1,
        [&](const F_ALRTDETAIL& a) {
            return a.IdAlerte == definition && a.SA_Matricule == matricule;
        },
        [&](const F_ALRTDETAIL& a) {
            if (a.ALD_DateReelle == date || a.ALD_Etat >= AlerteFaite)
                return true;
            moved = true;
            return written(SDETRUIRE(alertes));
        });
}

// What an employee's own date asks for is due until somebody has done it. A date that is the same
// for all is past for those who come long after it, unless it has come since the last run.
bool isDue(const F_ALRT& definition, DayNumber date, DayNumber aujourdHui)
{
    const DayNumber dernier = definition.AL_DateDernierTraitement;
    return definition.AL_TypeDAlerte == AlerteCalculee ||
           (dernier != 0 && !isBefore(date, dernier)) ||
           daysBetween(date, aujourdHui) <= definition.AL_NbreJoursAff;
}

bool creeSiAbsente(const File<F_ALRTDETAIL>& alertes, const F_ALRT& definition,
                   const ShortString<10>& matricule, DayNumber date)
{
    PrepareCleDetailAlerte(*alertes, definition.IdAlerte, matricule, date);
    if (found(SCHERCHER(alertes, 1)))
        return true;
    PrepareCleDetailAlerte(*alertes, definition.IdAlerte, matricule, date);
    alertes->ALD_DateFinValidite = addDays(date, definition.AL_NbreJoursAff);
    return written(SCREER(alertes));
}

class Generation {
public:
    bool process(const File<F_ALRT>& definition)
    {
        // Whoever holds it is changing it, or doing this very work.
        const RecordLock lock(definition);
        if (!lock)
            return true;
        const DayNumber aujourdHui = DonneDateDuJour();
        Transaction transaction;
        for (const F_SAL& salarie : records(salaries_, 1)) {
            // What there was to do about a leaver may be still.
            if (salarie.SA_Etat_Paie == EtatPaie::Parti)
                continue;
            DayNumber date = 0;
            if (concerne(definition, salarie)) {
                if (definition->AL_TypeDAlerte == AlerteCalculee &&
                    !LIRE_SAL(owner_.files(), salarie.SA_No_Salarie,
                              LireSal::Fiche | LireSal::Cumuls))
                    continue;
                ContexteEvaluation contexte(owner_);
                contexte.donnees->cache.clear();
                contexte.dateDePaie = aujourdHui;
                date = dateDeLAlerte(definition, contexte);
            }
            if (date != 0 && isBefore(addDays(aujourdHui, definition->AL_NbreJoursAff), date))
                date = 0; // it is early yet
            bool moved = false;
            if (!keepOnly(date, alertes_, definition->IdAlerte, salarie.SA_Matricule, moved) ||
                (date != 0 && (moved || isDue(definition, date, aujourdHui)) &&
                 !creeSiAbsente(alertes_, definition, salarie.SA_Matricule, date)))
                return false;
        }
        definition->AL_DateDernierTraitement = aujourdHui;
        return written(SMODIFIER(definition)) && transaction.commit();
    }

private:
    FileOwner owner_;
    const File<F_SAL> salaries_ = owner_.files().add<F_SAL>();
    const File<F_ALRTDETAIL> alertes_ = owner_.files().add<F_ALRTDETAIL>();
    const BSEL_D_ChargeConstantesLocales donnees_{owner_};
};

} // namespace

bool generateAlertes()
{
    FileOwner owner;
    const auto definitions = owner.files().add<F_ALRT>();
    std::vector<int> due;
    for (const F_ALRT& definition : records(definitions, parIdentifiant)) {
        // The one with no date holds what an older version told: nothing makes its alerts again.
        const bool reprises =
            definition.AL_TypeDAlerte == AlerteADate && definition.AL_DateDebut == 0;
        if (!reprises && definition.AL_Etat == DefinitionAlerte &&
            definition.AL_DateDernierTraitement != DonneDateDuJour())
            due.push_back(definition.IdAlerte);
    }
    if (due.empty())
        return true;
    Generation generation;
    return std::ranges::all_of(due, [&](int identifiant) {
        PrepareCleAlerte(*definitions, identifiant);
        return !found(SCHERCHER(definitions, parIdentifiant)) || generation.process(definitions);
    });
}

bool deleteAlertesDe(int definition)
{
    const auto alertes = openFile<F_ALRTDETAIL>();
    PrepareCleDetailAlerte(*alertes, definition, {}, 0);
    return deleteGroup(alertes, 1, [=](const F_ALRTDETAIL& a) { return a.IdAlerte == definition; });
}

std::vector<AlerteOuverte> alertesOuvertes(const ShortString<10>& matricule)
{
    FileOwner owner;
    const auto definitions = owner.files().add<F_ALRT>();
    const auto salaries = owner.files().add<F_SAL>();
    // While its addressee is unknown, an alert is for all: nobody else would see it.
    std::map<QString, bool> isForUser{{ToutUtilisateur, true}, {currentUserCode(), true}};
    const auto reaches = [&](const QString& code) {
        const auto [known, added] = isForUser.try_emplace(code);
        if (added)
            known->second = isFreeUserCode(code);
        return known->second;
    };
    const NiveauxVisibles visibles(droitDesAlertes);
    std::vector<AlerteOuverte> ouvertes;
    for (const F_ALRTDETAIL& alerte : records(owner.files().add<F_ALRTDETAIL>(), 1)) {
        if (alerte.ALD_Etat >= AlerteFaite ||
            (!matricule.isEmpty() && alerte.SA_Matricule != matricule))
            continue;
        PrepareCleAlerte(*definitions, alerte.IdAlerte);
        if (found(SCHERCHER(definitions, parIdentifiant)) &&
            reaches(definitions->AL_UserDestinataire) &&
            found(ChercheSalarie(salaries, alerte.SA_Matricule)) &&
            visibles.contient(salaries->SA_Confidentialite))
            ouvertes.push_back({*definitions, alerte, *salaries});
    }
    return ouvertes;
}

int nombreAlertesNouvelles()
{
    return int(std::ranges::count_if(alertesOuvertes(), [](const AlerteOuverte& alerte) {
        return alerte.detail.ALD_Etat == AlerteNouvelle;
    }));
}

QStringList salariesEnAlerte()
{
    QStringList matricules;
    for (const AlerteOuverte& alerte : alertesOuvertes())
        matricules << alerte.detail.SA_Matricule;
    return matricules;
}

bool changeEtatAlerte(const F_ALRTDETAIL& alerte, EtatAlerte etat)
{
    FileOwner owner;
    const auto alertes = owner.files().add<F_ALRTDETAIL>();
    PrepareCleDetailAlerte(*alertes, alerte.IdAlerte, alerte.SA_Matricule, alerte.ALD_DateReelle);
    if (!found(SCHERCHER(alertes, 1)))
        return false;
    alertes->ALD_Etat = Byte(etat);
    return written(SMODIFIER(alertes));
}

} // namespace ravo
