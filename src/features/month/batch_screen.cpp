#include "features/month/batch_screen.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/full_name.h"
#include "core/payroll/constants/period_totals.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/standard_messages.h"
#include "core/session/database_errors.h"
#include "toolkit/launcher/company_runs.h"

namespace ravo {

QString libelle(int numero, const QString& argument)
{
    return LibelleCodeC(numero).arg(argument);
}

bool isInPay(const F_SAL& salarie, bool message)
{
    if (!isActif(salarie) && message)
        MAIN_AfficheMessage(Boite::Information, salarie.SA_MiseEnSommeil
                                                    ? MessageStandard::SalarieEnSommeil
                                                    : MessageStandard::SalarieAbsent);
    return isActif(salarie);
}

EcranDeLot::EcranDeLot(int groupe, int lettre)
{
    masque = LibelleCodeIValeur(groupe, lettre).text;
    FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall& call) {
        std::optional<PRG_X_DetourneErreursBase> detour;
        if (compteRendu)
            detour.emplace([this](const QString& text) { compteRendu.conclusion(text); });
        SocieteCourante->DonnePAI().Charge();
        signalements_.clear();
        execute(call);
    });
}

void EcranDeLot::noteProblem(const QString& texte)
{
    if (!compteRendu.resultat(texte))
        retiens(texte);
}

void EcranDeLot::retiens(const QString& texte)
{
    signalements_.push_back({*salarie, texte});
}

// What is said of several employees stands there once, after what is said of one: the box has few
// lines, and what is everybody's is seldom anybody's fault.
QStringList EcranDeLot::details(const Abregement& abrege) const
{
    using Groupes =
        std::vector<std::pair<QString, QStringList>>; // in the order of the first of each
    const auto groupe = [](Groupes& groupes, const QString& nom) -> QStringList& {
        const auto known = std::ranges::find(groupes, nom, &Groupes::value_type::first);
        return known != groupes.end() ? known->second
                                      : groupes.emplace_back(nom, QStringList()).second;
    };
    Groupes concernes, seuls;
    for (const auto& [concerne, texte] : signalements_)
        groupe(concernes, texte) << identiteSalarie(concerne).simplified();
    QStringList communs;
    for (const auto& [texte, noms] : concernes) {
        if (noms.size() == 1)
            groupe(seuls, noms.first()) << texte;
        else
            communs << enPhrase(texte + " — " + abrege(noms));
    }
    QStringList lignes;
    for (const auto& [nom, textes] : seuls) {
        for (const QString& texte : textes)
            lignes << enPhrase(nom + " — " + texte);
    }
    return lignes + communs;
}

QStringList EcranDeLot::details() const
{
    return details([](const QStringList& noms) { return listeAbregee(noms, ", "); });
}

bool EcranDeLot::boxIsCut() const
{
    const QStringList all = details([](const QStringList& noms) { return noms.join(", "); });
    return listeAbregee(details()) != all.join('\n');
}

void EcranDeLot::conclut(QStringList lignes, bool toujours)
{
    lignes << horsNiveau();
    lignes.removeAll({});
    std::ranges::transform(lignes, lignes.begin(), enPhrase);
    // The box may cut a long list.
    for (const QString& ligne : lignes + details())
        compteRendu.conclusion(ligne);
    if (compteRendu && !toujours && signalements_.empty() && !EstModeTraitementLot())
        return;

    MAIN_AfficheBoite(Boite::Information, lignes.join('\n'), listeAbregee(details()));
}

bool EcranDeLot::confirmeSocietesDuMois(DayNumber jour)
{
    QStringList autres;
    for (const auto& [societe, mois] : moisDesSocietesDuLot()) {
        if (jour < mois.debut || jour > mois.fin)
            autres << societe + " (" + nomDuMois(mois) + ')';
    }
    return autres.isEmpty() ||
           MAIN_AfficheBoite(Boite::Question, programText(u"LOTMOI").arg(FormateDate(jour)),
                             listeAbregee(autres), programText(u"LOTCON")) == Reponse::Oui;
}

bool EcranDeLot::estDUnAutreMois(DayNumber jour)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    if (!EstModeTraitementLot() || (jour >= mois.debut && jour <= mois.fin))
        return false;
    conclut({programText(u"LOTAUT").arg(nomDuMois(mois))});
    return true;
}

void EcranDeLot::editSignalements(const QStringList& conclusion)
{
    if (signalements_.empty() || compteRendu.open(masque) != ResultatEdition::Faite)
        return;
    for (const auto& [concerne, texte] : signalements_) {
        *salarie = concerne;
        compteRendu.resultat(texte);
    }
    for (const QString& ligne : conclusion)
        compteRendu.conclusion(ligne);
    compteRendu.finish();
}

bool EcranDeLot::walkUnasked(const std::function<bool()>& etape)
{
    for (bool more = PasseAuPremierSalarie(traitement); more;
         more = PasseAuSalarieSuivant(traitement)) {
        if (!avance(*salarie, nbSalaries) || !etape())
            return false;
    }
    return true;
}

} // namespace ravo
