#include "features/import/rules/kinds/staff/staff_import.h"

#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/addresses.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/known_people.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/missing_values.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/record_pages.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/remarks/past_elsewhere.h"
#include "core/payroll/training/missed_sessions.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/records/lookups.h"
#include "features/import/rules/reading/code_titles.h"

namespace ravo {
namespace {

using namespace ErreurImportation;

namespace Droit {
constexpr int Creer = 11701;
constexpr int Modifier = 11702;
} // namespace Droit

// The groups of fields that are the import's own.
constexpr int groupeRattachements = 186; // 1 to 5 the funds, 11 to 15 the numbers
constexpr int groupeSalaires = 205;      // numbered as the cumuls
constexpr int finDeLAvenant = 98;        // in the latter
constexpr int groupeOptions = 209;       // one bit of a field
constexpr int groupeBanque = 246;
constexpr int zonesBancaires = 30; // of the first account from 101 on, of the second from 131 on

constexpr Byte civiliteNonDonnee = 255, exerciceNonDonne = 255;

constexpr int messageBrutConges = 388;

// The page that shows such a value.
std::optional<int> pageDeSonGroupe(const DescripteurChamp& champ)
{
    switch (champ.CodeFile) {
    case groupeSalaires:
        return PageSalarie::Salaire;
    case groupeBanque:
        return PageSalarie::Banque;
    case groupeRattachements:
        return PageSalarie::Prevoyance;
    case groupeOptions:
        return champ.NoFonction == modaliteDesFrais ? PageSalarie::DADSU : PageSalarie::BTP;
    default:
        return std::nullopt;
    }
}

} // namespace

ImportSalaries::ImportSalaries(JournalImportation& journal, const TParamImportation& options,
                               std::function<bool(const QString&)> confirme,
                               std::optional<DayNumber> depuis)
    : journal_(journal), options_(options), confirme_(std::move(confirme)), depuis_(depuis)
{
}

ValueRef ImportSalaries::champ(const DescripteurChamp& champ)
{
    if (champ.CodeFile == groupeSalaires) {
        if (Operand* operande = saisie_.valeurs.operande(champ.CodeChamp))
            return *operande;
        if (champ.CodeChamp == Cumul::BrutConges)
            return saisie_.valeurs.brutConges;
        if (champ.CodeChamp == finDeLAvenant)
            return saisie_.finAvenant;
    }
    if (champ.CodeFile == groupeBanque && champ.CodeChamp <= 100 + 2 * zonesBancaires) {
        const int rang = (champ.CodeChamp - 101) / zonesBancaires;
        const int zone = champ.CodeChamp - 100 - rang * zonesBancaires;
        if (zone == ZoneBancaire::IbanFormate)
            return ibans_[rang];
        if (zone == ZoneBancaire::Bic)
            return saisie_.fiche.FP_Banque_.Sal_[rang].Bic;
    }
    if (champ.CodeFile == groupeOptions)
        return option_;
    if (champ.CodeFile == groupeRattachements) {
        F_RATTACHEMENTCAISSE& lu = rattachements_[(champ.CodeChamp - 1) % 10];
        return champ.CodeChamp > 10 ? ValueRef(lu.RC_NumRattachement) : ValueRef(lu.KE_Caisse);
    }
    const NamedField& named = namedField(champ.NomDonnee);
    if (named.table == &F_SAL::table()) // of the short record alone, which is saved with the other
        return fieldValue(salarie_.buffer(), *named.field);
    if (named.table != &F_RENSSAL::table())
        return {};
    return fieldValue({reinterpret_cast<Byte*>(&saisie_.fiche), sizeof saisie_.fiche},
                      *named.field);
}

bool ImportSalaries::accepte(const DescripteurChamp& champ)
{
    const NamedField& named = namedField(champ.NomDonnee);
    donnes_.insert(champ.NomDonnee);
    saisie_.redonneLeSalaire |=
        champ.CodeFile == groupeSalaires &&
        (champ.CodeChamp == Cumul::SalaireMensuel || champ.CodeChamp == Cumul::SalaireHoraire);
    const std::optional<int> page = pageDeSonGroupe(champ);
    if (page ? UFILED_FonctionAutorisee(droitDePage(*page))
             : !named.field || champDeFicheAutorise(*named.table, named.field->offset))
        return !champsDits_.estCorrige(champ);
    // Told once, not for each employee.
    if (colonnesRefusees_.insert(IMPORTE_TitreDuChamp()).second)
        IMPORTE_FixeErreur(PageInterdite);
    return false;
}

// --- The employee

int ImportSalaries::open(const QString& matricule)
{
    ibans_ = {};
    donnes_.clear();
    champsDits_.commenceLaLigne();
    revient_ = false;
    dites_ = {};
    posteDate_ = false;
    saisie_.redonneLeSalaire = false;
    rattachements_ = {};
    horaireRepris_.reset();
    soldesGardes_.clear();
    soldesRemplaces_.clear();
    const int erreur = openFiche(matricule);
    if (erreur == 0)
        saisie_.fiche.FP_ModaliteDExerciceDuTravail = exerciceNonDonne;
    return erreur;
}

int ImportSalaries::openFiche(const QString& matricule)
{
    QString code = codeDeSalarie()(matricule.trimmed());
    const int numero = matricule.startsWith('$') ? matricule.mid(1).trimmed().toInt() : 0;
    if (numero != 0 && code.isEmpty() && parametresPaie().PP_NumAutoSal)
        code = proposeMatricule().value_or(QString());
    if (code.trimmed().isEmpty())
        return Matricule;
    if (found(ChercheSalarie(salarie_, code)))
        return openExistant();
    if (hasLostZeros(code))
        return ZerosPerdus;
    if (!UFILED_FonctionAutorisee(droitImporterSalaries, 0) ||
        !UFILED_FonctionAutorisee(Droit::Creer))
        return DroitManquant;
    saisie_.commence();
    constexpr int nonInscrit = 2;
    saisie_.fiche.FP_Election_.College = nonInscrit;
    saisie_.fiche.SA_Matricule = code;
    saisie_.fiche.FP_Identite_.Civilite = civiliteNonDonnee;
    saisie_.fiche.FP_NumeroSQL = numero; // by which the next import finds him
    return 0;
}

int ImportSalaries::openExistant()
{
    const int niveau = salarie_->SA_Confidentialite;
    if (!UFILED_FonctionAutorisee(droitImporterSalaries, niveau) ||
        !UFILED_FonctionAutorisee(Droit::Modifier, niveau))
        return DroitManquant;
    const bool ours = ecrits_.contains(salarie_->SA_Matricule);
    if (!ours &&
        (options_.mode == ModeImportation::Conserve ||
         (options_.mode == ModeImportation::Demande && !confirme_(matriculeEtNom(salarie_)))))
        return SalarieConserve;
    // Held until the transaction ends.
    if (!found(SLOCK(salarie_)))
        return SalarieVerrouille;
    return saisie_.load() ? 0 : int(SalarieInconnu);
}

// Several lines may complete an employee, but a number given to two of them must not make one
// record of both.
bool ImportSalaries::autrePersonne() const
{
    const auto& lue = saisie_.lue.FP_Identite_;
    const auto& donnee = saisie_.fiche.FP_Identite_;
    const auto differe = [](const auto& a, const auto& b) {
        return !a.isBlank() && a.text().compare(b.text(), Qt::CaseInsensitive) != 0;
    };
    return ecrits_.contains(saisie_.fiche.SA_Matricule) &&
           (differe(lue.Nom, donnee.Nom) || differe(lue.Prenom, donnee.Prenom));
}

// The workbook of another company has the same numbers: it would make other people of those here,
// with their closed payslips. His day of birth and his number stay with somebody who marries.
bool ImportSalaries::changeDePersonne()
{
    const F_RENSSAL &lue = saisie_.lue, &fiche = saisie_.fiche;
    const auto& identite = fiche.FP_Identite_;
    const auto donne = [&](const char* champ) {
        return donnes_.contains(QString("F_RENSSAL.") + champ);
    };
    const bool autreNom = !porteCeNom(lue, identite.Nom);
    const bool autrePrenom = !porteCeNom(lue, identite.Prenom);
    if (saisie_.creation() || ecrits_.contains(lue.SA_Matricule) || (!autreNom && !autrePrenom))
        return false;
    bool differe = false;
    const auto comparable = [&](const char* champ, const auto& avant, const auto& apres) {
        const std::decay_t<decltype(avant)> inconnu{};
        if (!donne(champ) || avant == inconnu || apres == inconnu)
            return false;
        differe |= avant != apres;
        return avant == apres;
    };
    const bool memeJour =
        comparable("FP_Naissance_.Date", lue.FP_Naissance_.Date, fiche.FP_Naissance_.Date);
    const bool memeNumero =
        comparable("FP_Secu_.Numero", lue.FP_Secu_.Numero, fiche.FP_Secu_.Numero);
    if (memeJour || memeNumero)
        return false;
    if (differe) {
        journal_.refuse(texteErreur(AutrePersonne).arg(nomComplet(lue).trimmed()));
        return true;
    }
    if (autreNom && (autrePrenom || !donne("FP_Identite_.Prenom")))
        autresNoms_ << matriculeEtNom(lue) + " → " + identite.Nom.text();
    return false;
}

void ImportSalaries::followItsEtablissement()
{
    const ShortString<5> code = saisie_.fiche.FP_Etab_.Code;
    const auto etablissement = openFile<F_ETA>();
    if (code == saisie_.lue.FP_Etab_.Code || !ChercheEtablissement(etablissement, code))
        return;
    saisie_.fiche.FP_Etab_.Code = saisie_.lue.FP_Etab_.Code;
    saisie_.changeEtablissement(*etablissement);
    saisie_.fiche.FP_Etab_.Code = code;
}

bool ImportSalaries::write()
{
    const QStringList corriges = champsDits_.corriges();
    followItsEtablissement();
    accordeLesComptes();
    putSalaire();
    putExercice();
    if (autrePersonne()) {
        journal_.refuse(
            texteErreur(MatriculeEnDouble).arg(saisie_.lue.FP_Identite_.Nom.text().trimmed()));
        return false;
    }
    if (changeDePersonne() || connaitSonSejour())
        return false;
    completeIdentite();
    const std::vector<RefusSalarie> refus = saisie_.check();
    for (const RefusSalarie& each : refus)
        journal_.refuse(each.texte());
    if (!refus.empty())
        return false;
    if (saisie_.cleSecuPerimee())
        journal_.note(LigneImportation::Avertissement, texteErreur(CleSecu));
    if (saisie_.creation()) {
        if (const QString connue = personnes_.remarque(saisie_.fiche); !connue.isEmpty())
            journal_.note(LigneImportation::Avertissement, connue);
    }
    if (const QString commun = personnes_.remarqueCompte(saisie_.fiche, saisie_.lue);
        !commun.isEmpty())
        journal_.note(LigneImportation::Avertissement, commun);
    noteSalaireRemplace();
    noteSoldes();
    if (!corriges.isEmpty())
        journal_.note(LigneImportation::Avertissement,
                      programText(u"IMDCOF").arg(corriges.join(", ")));
    if (saisie_.brutCongesFige())
        journal_.note(LigneImportation::Avertissement,
                      numberedMessage(Boite::Information, messageBrutConges).text().simplified());
    ouvreSonComplementaire();
    if (const auto refusal = saisie_.prepare()) {
        journal_.refuse(refusal->texte());
        return false;
    }
    noteBulletin();
    noteSalaireDAvant();
    const bool hired = saisie_.creation();
    if (SuiviSituation* situation = saisie_.situation()) {
        dateSaSituation(*situation);
        const bool isGone = situation->correctsLeaver() &&
                            saisie_.fiche.FP_EtatPaieComplementaire == EtatComplementaire::Aucun;
        if (situation->precedeLaCloture())
            journal_.note(LigneImportation::Avertissement,
                          programText(isGone ? u"IMDRAD" : u"IMDRAP")
                              .arg(FormateDate(addDays(situation->dateEffet, 1))));
    }
    const DayNumber planning = debutDuPlanning();
    if ((planning != 0 &&
         !gardeSesSemainesAvant(saisie_.lue, planning, saisie_.fiche.FP_GHR_CodePAM)) ||
        !createCompteAuxiliaire() || !saisie_.write()) {
        saisie_.cancel();
        journal_.echec = true;
        return false;
    }
    noteHeuresDuPlanning();
    if (const QString payes = gardeSesJoursPayes(saisie_.fiche, planning); !payes.isEmpty())
        journal_.note(LigneImportation::Avertissement, payes);
    ecrits_.insert(saisie_.fiche.SA_Matricule);
    // Each season counts for the next ones.
    const bool isSeason = saisie_.fiche.FP_Contrat_.Nature.text().trimmed() == "SAISON";
    if (revient_ && !isSeason &&
        saisie_.fiche.FP_Societe_.DateAnciennete != saisie_.fiche.FP_Societe_.DateDEmbauche)
        journal_.note(LigneImportation::Avertissement, texteErreur(EmbaucheChangee));
    if (hired)
        embauches_.insert(saisie_.fiche.SA_Matricule);
    // Another line may give what this one lacks, and so may a later workbook.
    const bool dated = hired || saisie_.estUneEmbauche();
    const auto note = [&](std::map<QString, int>& lacking, bool lacks) {
        if (!lacks)
            lacking.erase(saisie_.fiche.SA_Matricule);
        else if (dated)
            lacking.emplace(saisie_.fiche.SA_Matricule, journal_.ligne);
    };
    const auto& paie = saisie_.fiche.FP_Salaire_;
    const Operand* salaire = saisie_.valeurs.operande(cumulDuSalaire(paie.Type));
    note(sansEmbauche_, saisie_.fiche.FP_Societe_.DateDEmbauche == 0);
    note(sansSalaire_, salaire && !salaire->isCode() && salaire->value() == 0);
    note(sansModele_, paie.BulletinModele == 0);
    note(sansEmploi_, saisie_.fiche.FP_Affectation_.EmploiOccupe.isBlank());
    if (dated || manques_.contains(saisie_.fiche.SA_Matricule))
        noteManques();
    const bool leaves = saisie_.fiche.FP_Societe_.DateDepart != saisie_.lue.FP_Societe_.DateDepart;
    saisie_.finish();
    if (leaves) {
        for (const auto& each : inscriptionsApresSonDepart(saisie_.fiche.SA_Matricule))
            journal_.note(LigneImportation::Avertissement,
                          programText(u"FORTOU").arg(each.session.FO_Intitule.text(),
                                                     FormateDate(each.session.FO_DateDebut)));
    }
    journal_.crees += hired;
    return true;
}

// What lists leave out, and the rest gives: the title and the key of who has a social security
// number, and the zero that a spreadsheet takes from a postal code.
void ImportSalaries::completeIdentite()
{
    constexpr int complet = 13;
    auto& secu = saisie_.fiche.FP_Secu_;
    if (auto& civilite = saisie_.fiche.FP_Identite_.Civilite; civilite == civiliteNonDonnee)
        civilite = secu.Numero.text().startsWith(u'2') ? 1 : 0;
    QString cle;
    if (secu.Cle.isBlank() && secu.Numero != saisie_.lue.FP_Secu_.Numero &&
        secu.Numero.text().trimmed().size() == complet) {
        PRG_X_CalculeCleNIR(secu.Numero, cle);
        secu.Cle = cle;
    }
    auto& adresse = saisie_.fiche.FP_Adr_;
    constexpr int sansLeZero = 4;
    const QString codePostal = adresse.CodePostal.text().trimmed();
    if (adresse == saisie_.lue.FP_Adr_ || codePostal.size() != sansLeZero ||
        !codePostalIncomplet(adresse))
        return;
    adresse.CodePostal = '0' + codePostal;
    journal_.note(LigneImportation::Avertissement,
                  programText(u"IMDZER").arg(adresse.CodePostal.text()));
}

// That of his new post, if the line gives it and the next payslip has it.
DayNumber ImportSalaries::debutDuPoste() const
{
    const F_RENSSAL& lue = saisie_.lue;
    const DayNumber poste = saisie_.fiche.FP_Affectation_.DateEntree;
    return poste != lue.FP_Affectation_.DateEntree &&
                   poste > saisie_.fiche.FP_Societe_.DateDEmbauche &&
                   poste <= finDuProchainBulletin(&lue)
               ? poste
               : DayNumber(0);
}

// The first day of a salary that was paid wrong, and that the line corrects, or the user's answer:
// he saw it on his payslips. Who has had it for longer still has that day in each list, whatever he
// earns now.
DayNumber ImportSalaries::debutDuSalaireCorrige(const SuiviSituation& situation)
{
    constexpr int firstMonths = 3;
    const F_RENSSAL &lue = saisie_.lue, &fiche = saisie_.fiche;
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber poste = fiche.FP_Affectation_.DateEntree;
    const bool corrects = posteDate_ || depuis_ == DayNumber(0);
    if (!corrects || revient_ || !situation.detectes[TypeHistorique::Salaire] ||
        poste != lue.FP_Affectation_.DateEntree || lue.FP_Salaire_.DateDeCloture < poste ||
        embauche != lue.FP_Societe_.DateDEmbauche ||
        AjouteMois(poste, firstMonths) <= SocieteCourante->DonnePAI().DonneMoisDePaie().debut)
        return 0;
    const DayNumber change =
        HST_ChercheALaDate(owner_, TypeHistorique::Salaire, lue, DateSansFin - 1);
    // A raise of the company's first month has kept no former salary.
    const bool isFirst = poste == embauche || poste == premierMoisPaye();
    const bool isHis = isFirst ? change <= embauche : change == addDays(poste, -1);
    return isHis || lue.FP_SalaireRevuDepuis == poste ? poste : DayNumber(0);
}

void ImportSalaries::noteSansDate()
{
    if (const QString nom = matriculeEtNom(salarie_); !sansDate_.contains(nom))
        sansDate_ << nom;
}

// Who goes from one team to another within a month has the nights and the Sundays of both; whoever
// has no planning yet follows the company's usual week until then, if a payslip has. 0 for the pay
// month, and since his first day.
DayNumber ImportSalaries::debutDuPlanning()
{
    const F_RENSSAL& lue = saisie_.lue;
    const bool isFirst = lue.FP_GHR_CodePAM.isBlank() && lue.FP_Salaire_.DateDeCloture == 0;
    if (saisie_.creation() || revient_ || isFirst ||
        lue.FP_GHR_CodePAM == saisie_.fiche.FP_GHR_CodePAM)
        return 0;
    if (const DayNumber poste = debutDuPoste())
        return poste;
    noteSansDate();
    const DayNumber depuis = depuisPourLui();
    return depuis > lue.FP_Societe_.DateDEmbauche ? depuis : DayNumber(0);
}

// The day that is given for all is the month's first by default. A first payslip may have paid that
// one of his, or his salary have changed later in the month: the rest of his contract does then.
DayNumber ImportSalaries::depuisPourLui()
{
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    if (!depuis_ || *depuis_ != mois)
        return depuis_.value_or(0);
    const F_RENSSAL& lue = saisie_.lue;
    const DayNumber change =
        HST_ChercheALaDate(owner_, TypeHistorique::Salaire, lue, DonneFinDeMois(mois));
    const DayNumber avant = change == lue.FP_Societe_.DateDEmbauche ? DayNumber(0) : change;
    return std::max(mois, addDays(std::max(avant, lue.FP_Salaire_.DateDeCloture.get()), 1));
}

// The annual declaration splits his year on the day that his situation changes: that of his new
// post, else the one that the user gives for all.
void ImportSalaries::dateSaSituation(SuiviSituation& situation)
{
    const F_RENSSAL& lue = saisie_.lue;
    const DayNumber embauche = saisie_.fiche.FP_Societe_.DateDEmbauche;
    const bool undated = situation.isUndated() && !embauches_.contains(lue.SA_Matricule);
    if (const DayNumber poste = debutDuPoste(); undated && poste != 0)
        return situation.setDateChangement(poste);
    if (const DayNumber corrige = debutDuSalaireCorrige(situation))
        situation.setDateChangement(corrige);
    else if (undated) {
        noteSansDate();
        const DayNumber depuis = depuisPourLui();
        if (depuis > embauche)
            return situation.setDateChangement(depuis);
        // Whoever came since then, and was paid, has had it from his first day on.
        if (depuis != 0 && embauche <= lue.FP_Salaire_.DateDeCloture && !revient_)
            situation.setDateChangement(embauche);
    }
    if (!options_.historiques || (depuis_ && undated))
        situation.keepPayOnly();
}

void ImportSalaries::finish()
{
    const auto dit = [this](const std::map<QString, int>& salaries, const QString& message) {
        for (const auto& [matricule, ligne] : salaries) {
            journal_.ligne = ligne;
            journal_.cle = {matricule.trimmed(), true};
            journal_.note(LigneImportation::Avertissement, message);
        }
    };
    journal_.echec |= !champsDits_.retiens(salarie_);
    dit(sansEmbauche_, texteErreur(SansEmbauche));
    dit(sansSalaire_, programText(u"ECH003"));
    dit(sansModele_, programText(u"ECH004"));
    dit(sansEmploi_, programText(u"SAIEMP"));

    std::map<QString, std::pair<int, QStringList>> communs; // the first line, and who
    for (const auto& [matricule, manques] : manques_) {
        for (const QString& texte : manques.textes) {
            auto& [ligne, matricules] =
                communs.try_emplace(texte, manques.ligne, QStringList()).first->second;
            matricules << matricule.trimmed();
        }
    }
    for (const auto& [texte, commun] : communs)
        journal_.noteEnsemble(texte, commun.first, commun.second);
}

// What will be asked for later, told once for all who lack it.
void ImportSalaries::noteManques()
{
    const F_RENSSAL& fiche = saisie_.fiche;
    QStringList textes;
    for (const QString& manque : manqueALaFiche(fiche))
        textes << programText(u"SAIMQE").arg(manque);
    if (const QString passe = passeADonner(fiche, saisie_.valeurs.brutConges); !passe.isEmpty())
        textes << passe;
    manques_[fiche.SA_Matricule] = {journal_.ligne, textes};
}

void ImportSalaries::noteSoldes()
{
    for (const auto& [soldes, erreur] :
         {std::pair(soldesGardes_, SoldesGardes), std::pair(soldesRemplaces_, SoldesRemplaces)}) {
        if (!soldes.isEmpty())
            journal_.note(LigneImportation::Avertissement,
                          texteErreur(erreur).arg(soldes.join(", ")));
    }
}

void ImportSalaries::accordeLesComptes()
{
    F_RENSSAL& fiche = saisie_.fiche;
    for (std::size_t rang = 0; rang < ibans_.size(); ++rang) {
        TRib& banque = fiche.FP_Banque_.Sal_[rang];
        TRibCFONB& rib = fiche.FP_Banque._CFONB_[rang];
        const TRib& ancienne = saisie_.lue.FP_Banque_.Sal_[rang];
        const TRibCFONB avant = saisie_.lue.FP_Banque._CFONB_[rang];
        TIBANClass compte(banque, rib);
        if (!ibans_[rang].isBlank())
            compte.PrendIBAN(ibans_[rang]);
        else if (rib != avant)
            compte.PrendRIB(owner_);
        if (gardeLeBicDAvant(banque, rib, ancienne, avant))
            journal_.note(LigneImportation::Avertissement, texteErreur(BicConserve));
    }
}

// The one column for the pay serves both types of salary.
void ImportSalaries::putSalaire()
{
    Operand& mensuel = *saisie_.valeurs.operande(Cumul::SalaireMensuel);
    Operand& horaire = *saisie_.valeurs.operande(Cumul::SalaireHoraire);
    const int type = saisie_.fiche.FP_Salaire_.Type;
    if (!mensuel.isEntered() || cumulDuType(Cumul::SalaireMensuel, type))
        return;
    const bool isGiven = horaire.isEntered() && horaire != horaireRepris_;
    if (cumulDuSalaire(type) == Cumul::SalaireHoraire && !isGiven)
        horaire = mensuel;
    else if (type == TypeSalaire::Aucun)
        journal_.note(LigneImportation::Avertissement, texteErreur(SansSalaire));
    mensuel = *saisie_.valeursLues.operande(Cumul::SalaireMensuel);
}

// The same hours say nothing new: somebody may have told since that they are a full time.
void ImportSalaries::putExercice()
{
    const Byte donne = std::exchange(saisie_.fiche.FP_ModaliteDExerciceDuTravail,
                                     saisie_.lue.FP_ModaliteDExerciceDuTravail);
    const Operand& horaire = saisie_.valeurs.salaire.HoraireBase;
    Operand avant = saisie_.valeursLues.salaire.HoraireBase;
    avant.flags = horaire.flags;
    if (donne != exerciceNonDonne)
        changeExerciceDuTravail(saisie_.fiche, donne);
    else if (horaire.isEntered() && horaire != avant)
        saisie_.proposeExercice(horaire);
}

bool ImportSalaries::createCompteAuxiliaire()
{
    const F_RENSSAL& fiche = saisie_.fiche;
    const ShortString<13>& compte = fiche.FP_Salaire_.CompteAuxiliaire;
    const auto comptes = openFile<F_CPX>();
    PrepareCleCompte(*comptes, compte);
    if (compte.isBlank() || compte == saisie_.lue.FP_Salaire_.CompteAuxiliaire ||
        found(SCHERCHER(comptes, 1)))
        return true;
    *comptes = {};
    comptes->CX_Compte = compte;
    comptes->CX_Intitule =
        fiche.FP_Identite_.Nom.text().trimmed() + ' ' + fiche.FP_Identite_.Prenom.text();
    comptes->CX_Collectif = parametresPaie().PP_CollectifSalarie;
    return written(SCREER(comptes));
}

} // namespace ravo
