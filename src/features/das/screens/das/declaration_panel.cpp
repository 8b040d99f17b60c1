#include "features/das/screens/das/declaration_panel.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/printing/file_dialogs.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/das/rules/das_texts.h"
#include "toolkit/common/employee_numbers.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/screen_services.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace ravo {

using namespace das_texts;

QString heureDeModification(int heure)
{
    constexpr int secondes = 100;
    return heure == 0 ? QString()
                      : QString("%1").arg(heure / secondes, 4, 10, QChar('0')).insert(2, ':');
}

SalariesCaches salariesHorsDeVue()
{
    constexpr int listeDesSalaries = 17800;
    constexpr int editionDesSalaries = 16100;
    return SalariesCaches(listeDesSalaries, editionDesSalaries);
}

void declareAnnee(ContexteStandard& contexte, Byte& anneesAvant, std::function<void()> montre)
{
    anneesAvant = Byte(anneesAvantADeclarer());
    montre();
    contexte.bind("annee", anneesAvant);
    contexte.onValidate(anneesAvant, [&anneesAvant, montre](FieldCall& call) {
        anneesAvant = Byte(call.value.integer());
        montre();
        return Answer::YesRedisplay;
    });
}

PanneauDeclaration::PanneauDeclaration()
{
    bind("avertissement", avertissement_);
}

void PanneauDeclaration::showEtape(const QString& nom, Affichage affichage)
{
    bind(nom, montrees_.emplace_back(std::move(affichage)).texte);
}

void PanneauDeclaration::declare(int commande, std::vector<int> etapes,
                                 std::function<void()> action, int droit)
{
    besoins_[commande] = std::move(etapes);
    FIN_STD_DeclareCommande(commande, [this, droit, action = std::move(action)] {
        if (!requireRight(droit))
            return ScreenAnswer::Stay;
        action();
        refresh();
        activateBoutons();
        return ScreenAnswer::Redisplay;
    });
}

void PanneauDeclaration::init()
{
    ContexteStandard::init();
    activateBoutons();
}

void PanneauDeclaration::activateBoutons()
{
    const auto dates = etapes();
    for (const auto& [commande, needed] : besoins_)
        SUNT_ActiveBouton(
            std::ranges::all_of(needed, [&](int etape) { return dates[etape].date != 0; }),
            commande);
}

void PanneauDeclaration::refresh()
{
    const auto dates = etapes();
    const auto day = [](int text, const TDateHeure& done) {
        const QString hour = heureDeModification(done.heure);
        return LibelleCodeC(text).arg(FormateDate(done.date), hour.left(2), hour.mid(3, 2));
    };
    for (auto& [shown, texte] : montrees_) {
        const TDateHeure& done = dates[shown.etape];
        if (done.date == 0) {
            texte = LibelleCodeC(shown.fichier ? Texte::EtapeAEcrire : Texte::EtapeAPreparer);
            continue;
        }
        texte = day(shown.fichier ? Texte::EtapeEcrite : Texte::EtapePreparee, done);
        if (shown.precision)
            texte += shown.precision();
        if (shown.correction < 0)
            continue;
        const TDateHeure& changed = dates[shown.correction];
        if (std::pair(int(changed.date), int(changed.heure)) >
            std::pair(int(done.date), int(done.heure)))
            texte += day(Texte::EtapeCorrigee, changed);
    }
    const bool avecMoisOuvert = parametresPaie().PP_Mois_Ouvert && anneesAvantADeclarer() == 0;
    avertissement_ = avecMoisOuvert ? LibelleCodeC(Texte::MoisOuvert) : QString();
}

void declareNumeroSecu(ContexteEcran& ecran, ShortString<13>& numero, const FieldKey& cle)
{
    ecran.onValidate(numero, [](FieldCall& call) {
        constexpr int numeroDeLaFiche = 6620;
        if (call.changed())
            MAIN_AfficheMessage(Boite::Information, numeroDeLaFiche);
        return Answer::Yes;
    });
    ecran.onValidate(cle, [&numero](FieldCall& call) {
        QString cle = call.value.text();
        if (PRG_X_VerifieCleNIR(numero, cle) || !proposeCleSecu(numero, cle))
            return Answer::Yes;
        call.value.setText(cle);
        return Answer::YesRedisplay;
    });
}

void refuseDeclaration(const QString& raison)
{
    constexpr int refus = 6612;
    MAIN_AfficheMessage(Boite::Information, refus, raison);
}

bool acceptPaiesChangees(const std::function<std::optional<QStringList>()>& changees)
{
    constexpr int paiesChangees = 6622;
    const std::optional<QStringList> noms = [&] {
        const Sablier wait;
        return changees();
    }();
    if (!noms)
        MAIN_AfficheMessage(Boite::Information, OperationEchouee);
    return noms && (noms->isEmpty() || MAIN_AfficheMessage(Boite::Confirmation, paiesChangees,
                                                           listeAbregee(*noms)) == Reponse::Oui);
}

bool writeDeclaration(
    QString& chemin, FichierDAS& fichier, const AjouteAuFichier& ajoute,
    const std::function<EcritureVolumes(const QByteArray&, const QString&)>& ecrit)
{
    QDir().mkpath(QFileInfo(chemin).path());
    if (!DemandeNomFichier(ajoute ? ModeFichier::Ouvrir : ModeFichier::Enregistrer, chemin))
        return false;
    QByteArray whole = fichier.contenu;
    if (ajoute) {
        QFile file(chemin);
        const QByteArray earlier = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        whole = ajoute(earlier);
        if (whole.isEmpty()) {
            refuseDeclaration(LibelleCodeC(Texte::AutreDeclaration).arg(chemin));
            return false;
        }
        constexpr int dejaDeclare = 6621;
        if (fichier.estDans && fichier.estDans(earlier) &&
            MAIN_AfficheMessage(Boite::Confirmation, dejaDeclare, chemin) != Reponse::Oui)
            return false;
    }
    const EcritureVolumes done = ecrit(whole, chemin);
    fichier.volumes = done.volumes;
    if (!done.echec.isEmpty())
        refuseDeclaration(done.echec);
    return done.echec.isEmpty();
}

} // namespace ravo
