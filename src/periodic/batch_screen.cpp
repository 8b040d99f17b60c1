#include "periodic/batch_screen.h"

#include "datamodel/company/company.h"
#include "datamodel/company/run_mode.h"
#include "payroll/periods/period_totals.h"
#include "runtime/dates.h"
#include "runtime/interaction.h"
#include "session/database_errors.h"

#include <QDate>
#include <QLocale>

namespace ravo {

namespace {

constexpr int champMois = 20;
constexpr int messageHorsPaie = 121;
constexpr int messageEnSommeil = 122;
constexpr int mostNamesInABox = 8;

} // namespace

QString nomDuMoisDePaie(int decalage)
{
    const F_PAI& pai = parametresPaie();
    const QDate first = QDate(pai.PP_AnneeEnCours, pai.PP_MoisEnCours, 1).addMonths(decalage);
    return QLocale(QLocale::French).toString(first, "MMMM yyyy");
}

QString libelle(int numero, const QString& argument)
{
    return LibelleCodeC(numero).arg(argument);
}

bool estDansLaPaie(const F_SAL& salarie, bool message)
{
    if (!estActif(salarie) && message)
        MAIN_AfficheMessage(Boite::Information,
                            salarie.SA_MiseEnSommeil ? messageEnSommeil : messageHorsPaie);
    return estActif(salarie);
}

EcranDeLot::EcranDeLot(int groupe, int lettre) : mois_(nomDuMoisDePaie())
{
    masque = LibelleCodeIValeur(groupe, lettre).text;
    bind(groupeLot, champMois, mois_);
    FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall& call) {
        std::optional<PRG_X_DetourneErreursBase> detour;
        if (compteRendu)
            detour.emplace([this](const QString& text) { compteRendu.conclusion(text); });
        SocieteCourante->DonnePAI().Charge();
        mois_ = nomDuMoisDePaie();
        signalements_.clear();
        execute(call);
    });
}

void EcranDeLot::signale(const QString& texte)
{
    if (!compteRendu.resultat(texte))
        retiens(texte);
}

void EcranDeLot::retiens(const QString& texte)
{
    signalements_ << identiteSalarie(*salarie) + " : " + texte;
}

void EcranDeLot::conclut(const QStringList& lignes, bool toujours)
{
    for (const QString& ligne : lignes)
        compteRendu.conclusion(ligne);
    if (EstModeTraitementLot() || (compteRendu && !toujours && signalements_.isEmpty()))
        return;

    QStringList shown = signalements_.mid(0, mostNamesInABox);
    if (signalements_.size() > shown.size())
        shown << programText(u"LOTETC").arg(signalements_.size() - shown.size());
    signalements_.clear();
    MAIN_AfficheBoite(Boite::Information, lignes.join('\n'), shown.join('\n'));
}

bool EcranDeLot::parcourtSansQuestion(const std::function<bool()>& etape)
{
    for (bool more = PasseAuPremierSalarie(traitement); more;
         more = PasseAuSalarieSuivant(traitement)) {
        if (!avance(*salarie, nbSalaries) || !etape())
            return false;
    }
    return true;
}

} // namespace ravo
