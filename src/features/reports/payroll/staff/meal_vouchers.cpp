#include "features/reports/payroll/staff/meal_vouchers.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/platform/paths.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/amounts.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

constexpr int messageRubriqueInconnue = 5402;
constexpr int champFixe = 805; // led by zeros
constexpr int ecranFichier = 391;

} // namespace

void TObjetCommandeTicketsRepas::CreeEnvironnement()
{
    TObjetEditionPaiements::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    avecTotaux = avecTotalGeneral = selectionParPeriode = true;
    TRIS_AjouteCritereSansMarque(traitement, GenreCritere::Etablissement, 1, true, true);
    SocieteCourante->DonnePAI().Charge();
    rubriqueTitres_ = parametresPaie().PP_RubriqueCmdTitreResto;
    readIntitule();
}

void TObjetCommandeTicketsRepas::EnregistreGestionnaires()
{
    TObjetEditionPaiements::EnregistreGestionnaires();
    bind("rubriqueTitres", rubriqueTitres_);
    bind("intituleRubrique", intituleRubrique_);
    bindComputed("numeroLigne", [this] { return QString::number(numeroLigne_); });
    bindComputed("reserve", [this] { return reserve(); });
    bindComputed("client", [this] {
        const QString own = etablissement->ET_CodeClient;
        return own.isEmpty() ? parametresSociete().PS_CodeClient.text() : own;
    });
    const auto whole = [](double value) {
        return QString::number(qint64(ArrondiDecimales(0, value)));
    };
    bindComputed("nombreFixe", [=, this] { return whole(titres().nombre); });
    bindComputed("centimes", [=, this] { return whole(100 * titres().valeur); });
    onField(FieldKey::value(rubriqueTitres_),
            [this](FieldCall& call) { return chooseRubrique(call); });
    onField(champFixe, [](FieldCall& call) {
        call.value.setText(call.value.text().trimmed().rightJustified(call.field.LG, u'0'));
        return Answer::Yes;
    });
}

void TObjetCommandeTicketsRepas::readIntitule()
{
    const auto rubriques = apart_.add<F_RUB>();
    PrepareCleRubrique(*rubriques, rubriqueTitres_);
    const bool known = rubriqueTitres_ != 0 && found(SCHERCHER(rubriques, 2));
    intituleRubrique_ = known ? rubriques->RU_Intitule.text() : QString();
}

Answer TObjetCommandeTicketsRepas::chooseRubrique(FieldCall& call)
{
    if (!call.validating() || (!call.zoom() && !call.changed()))
        return Answer::Yes;
    FileOwner apart;
    const auto rubriques = apart.files().add<F_RUB>();
    const auto accepts = [&](bool liste) {
        return hasCode(ChoisitCodeParNature(
            {.owner = apart,
             .nature = NatureCode::Rubrique,
             .code = call.value,
             .liste = liste,
             .question = false,
             .accepte = [rubriques] { return rubriques->RU_type == RubriqueNet; }}));
    };
    // An item of another type offers the list too.
    if ((call.zoom() || !accepts(false)) && !accepts(true))
        return Answer::NoRedisplay;
    rubriqueTitres_ = int(call.value.integer());
    readIntitule();
    selectionModifiee();
    return Answer::YesRedisplay;
}

Lancement TObjetCommandeTicketsRepas::LanceImpression()
{
    if (TObjetEditionPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    if (intituleRubrique_.isEmpty()) {
        tell(messageRubriqueInconnue);
        return Lancement::Arret;
    }
    Class_PAI& parametres = SocieteCourante->DonnePAI();
    parametres.Charge();
    if (parametres.fiche().PP_RubriqueCmdTitreResto != rubriqueTitres_) {
        parametres.fiche().PP_RubriqueCmdTitreResto = rubriqueTitres_;
        if (!parametres.Sauve())
            return Lancement::Arret;
    }
    masque = liste_ ? "TITRES1" : "TITRES2";
    controleSortie = liste_ ? 0 : ecranFichier;
    numeroLigne_ = 0;
    return Lancement::Continue;
}

// The whole order, and then its listing: one that failed has none, and the next run orders again.
void TObjetCommandeTicketsRepas::TesteSelection(ScreenAnswer&)
{
    liste_ = relance = !liste_ && resultat == ResultatEdition::Faite;
}

bool TObjetCommandeTicketsRepas::SelectionAutorisee()
{
    QString name = QString("%1TRANSFERT/CdeTR%2.TXT")
                       .arg(RepertoireCourant())
                       .arg(parametresPaie().PP_MoisEnCours, 2, 10, QChar('0'));
    return chooseFichier(name);
}

// --- Who is given vouchers

std::vector<TObjetCommandeTicketsRepas::Titres>
TObjetCommandeTicketsRepas::titresDe(const F_SAL& salarie, const F_SAL* place)
{
    std::vector<Titres> titres;
    // What a payslip takes back, or counts without a value, goes with those before it.
    const auto add = [&](double nombre, double valeur) {
        if (titres.empty() || (nombre > 0 && valeur != 0 && titres.back().valeur != 0 &&
                               titres.back().valeur != valeur))
            titres.emplace_back();
        titres.back().nombre += nombre;
        if (titres.back().valeur == 0)
            titres.back().valeur = valeur;
    };
    const auto wasThere = [&](const F_HAFF& bulletin) {
        return !place || OBJETEDI_TesteAffectation(*place, bulletin);
    };
    const auto bulletins = apart_.add<F_HAFF>();
    const auto lignes = apart_.add<F_HBNS>();
    PrepareCleHistoRubrique(*lignes, salarie.SA_No_Salarie, rubriqueTitres_, debut, 0);
    for (const F_HBNS& ligne : recordsOf(lignes, 1, &F_HBNS::SA_No_Salarie, &F_HBNS::HB_Rubrique)) {
        if (ligne.HB_Date > fin)
            break;
        PrepareCleHistoAffectation(*bulletins, salarie.SA_No_Salarie, ligne.HB_Date,
                                   ligne.HB_TypeDuBulletin);
        if (found(SCHERCHER(bulletins, 1)) && wasThere(*bulletins))
            add(ligne.HB_Nombre, ligne.HB_Base);
    }

    if (countsOpenPayslip(salarie, askRapport(periode())) && wasThere(currentAssignment(salarie))) {
        LIRE_SAL(apart_, salarie.SA_No_Salarie, LireSal::Bulletin);
        if (const F_BNSSAL* ligne =
                BSal_x_Lire_rub_sal<F_BNSSAL>(Get_PBulletinSalarie(apart_), rubriqueTitres_))
            add(ligne->RB_Rub_.Valeur_Nombre, ligne->RB_Rub_.Valeur_BaseCalcul);
    }
    return titres;
}

bool TObjetCommandeTicketsRepas::ValideEvenement(const F_SAL& candidat, bool)
{
    return std::ranges::any_of(titresDe(candidat), &Titres::toOrder);
}

// One who moved gets his vouchers where he was when he earned them, and each at its own value.
void TObjetCommandeTicketsRepas::PrepareSelection()
{
    TObjetEditionPaiements::PrepareSelection();
    titres_.clear();
    const auto salaries = apart_.add<F_SAL>();
    for (const LigneSelection& ligne : std::exchange(lignes, {})) {
        if (!found(ChercheSalarie(salaries, ligne.salarie.SA_Matricule)))
            continue;
        for (const Titres& titres : titresDe(*salaries, &ligne.salarie)) {
            if (!titres.toOrder())
                continue;
            lignes.push_back(ligne);
            lignes.back().rang = int(titres_.size());
            titres_.push_back(titres);
        }
    }
}

QString TObjetCommandeTicketsRepas::reserve()
{
    if (!EstDansMoisDePaie(debut, fin))
        return {};
    int pending = 0;
    for (const F_SAL& salarie : records(apart_.add<F_SAL>(), 1))
        pending += salarie.SA_Etat_Paie == EtatPaie::ACalculer;
    return pending == 0 ? QString() : accordeEnNombre(programText(u"EDIATR").arg(pending));
}

double TObjetCommandeTicketsRepas::ValeurCumul(const CelluleEdition& cellule)
{
    const Titres& titres = titres_[cellule.colonne.ligne.rang];
    switch (cellule.type) {
    case TypeValeur::Nombre:
        return titres.nombre;
    case TypeValeur::Base:
        return titres.valeur;
    case TypeValeur::MontantSalarial:
        return sansBruit(titres.nombre * titres.valeur);
    default:
        return 0;
    }
}

const AtStartUp atStartUp([] {
    registerReport(412, {GenreEdition::TitresRestaurant, 5404, 0, "TITRES2",
                         fabriqueDe<TObjetCommandeTicketsRepas>});
});

} // namespace ravo
