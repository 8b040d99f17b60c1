#include "features/exchange/rules/exchange.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_ETAHST.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/runtime/calendar.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "features/exchange/rules/defined_amounts.h"
#include "features/exchange/rules/exchange_lines.h"
#include "features/exchange/rules/history_changes.h"

#include <QScopedValueRollback>

#include <set>

namespace ravo {
namespace {

// The zones of the values (docs/exchange.md).
constexpr int Z_Salarie = 231;
constexpr int Z_Fiches = 232;
constexpr int Z_Arret = 243;
constexpr int Z_Montant = 241;
constexpr int Z_Options = 251;

// The blocks of the file.
enum Bloc {
    Caisse = 3,
    Etablissements = 4,
    UnEtablissement = 5,
    Organismes = 6,
    Organisme = 7,
    Salaries = 8,
    Salarie = 9,
    Evenements = 10,
    Evenement = 11,
    Historique = 12,
    DateHistorique = 13,
    Changements = 14,
    Changement = 15,
    Bulletins = 17,
    Bulletin = 18,
    LignesDuBulletin = 19,
    LigneDuBulletin = 20,
    MontantDuBulletin = 21, // and 25 for the periodic exchange
    PartDuMontant = 22,     // 26
    Arrets = 23,
    Arret = 24,
    Prevoyance = 27,
    ContratPrevoyance = 28,
    HistoriquePrevoyance = 29,
    ChangementPrevoyance = 30,
    RubriqueDePaie = 31,
    ConstanteDeCumul = 33,
    MontantADefinir = 35,
    ConstantesDuMontant = 36,
    ConstanteDuMontant = 37,
    RubriquesDuMontant = 38,
    RubriqueDuMontant = 39,
    FinDesLignes = 41,
    CumulDuBulletin = 42,
    InfosSalarie = 43,
    InfoSalarie = 44,
    InfosEtablissement = 45,
    InfoEtablissement = 46,
    Emetteur = 47,
    ContactEmetteur = 48,
    Entete = 49,
    DatesAttestation = 51,
    AdresseEtablissement = 52,
    DateAdresse = 53,
    ElementsAdresse = 54,
    ElementAdresse = 55,
};

// KE_NatureOrganisme.
enum NatureOrganisme { Retraite = 2, PrevoyanceCollective = 3 };

constexpr int sirenLength = 9;
constexpr int nicLength = 5;

QString siren(const QString& siret)
{
    return siret.left(sirenLength);
}

QString nic(const QString& siret)
{
    return siret.mid(sirenLength, nicLength);
}

template <typename... Champs>
bool unRenseigne(const Champs&... champs)
{
    return (!champs.isBlank() || ...);
}

QString nombreOuVide(int nombre)
{
    return nombre == 0 ? QString() : QString::number(nombre);
}

class Echange {
public:
    Echange(const DemandeEchange& demande, const QString& chemin)
        : demande_(demande), sections_(demande.sections),
          avecPaie_(demande.genre != GenreEchange::Arrets),
          annee_(SocieteCourante->DonnePAI().DonneDatesPeriode()), lignes_(chemin)
    {
        lignes_.noms.bindRecord(fiche_);
        lignes_.noms.bindRecord(salarie_);
        lignes_.noms.bindRecord(etablissement_);
        lignes_.noms.bindRecord(caisse_);
        lignes_.noms.bindRecord(contrat_);
        lignes_.noms.bindRecord(contratSalarie_);
        lignes_.noms.bindRecord(rattachement_);
        lignes_.noms.bindRecord(rubrique_);
        lignes_.noms.bindRecord(constante_);
        lignes_.noms.bindRecord(montant_);
        lignes_.noms.bindRecord(arret_);
        lignes_.noms.bindRecord(emetteur_);
        lignes_.noms.bindRecord(contact_);
        lignes_.noms.bindRecord(evenement_);
        lignes_.noms.bindRecord(SocieteCourante->DonnePSC().fiche());
        if (demande.arrets && !demande.arrets->isEmpty())
            references_ = periodesDeReference(*demande.arrets);
        for (const F_ETA& each : records(openFile<F_ETA>(), 1))
            etablissements_[each.ET_Code.text()] = each;
        for (const F_ETAHST& each : records(openFile<F_ETAHST>(), 1))
            anneesPrecedentes_[each.ETH_Code.text()] = each;
        for (const F_KES& each : records(openFile<F_KES>(), 1))
            caisses_[each.KE_Code] = each;
    }

    EchangeEcrit ecrit()
    {
        const ReadGuard reads;
        entete();
        if (sections_.caisses && avecPaie_)
            lesCaisses();
        if (sections_.etablissements)
            lesEtablissements();
        if (sections_.salaries)
            lesSalaries();
        lesArrets();
        if (avecPaie_)
            lesRubriquesEtConstantes();
        if (sections_.bulletins)
            lesBulletins();
        if (avecPaie_) {
            emetteur();
            if (sections_.montants)
                lesMontants();
        }
        if (reads.failed())
            ecrit_.echec = "Des données de la société n'ont pas pu être lues.";
        else if (!lignes_.publie())
            ecrit_.echec = lignes_.echec();
        return ecrit_;
    }

private:
    void fixe(int zone, std::initializer_list<std::pair<int, QString>> valeurs)
    {
        for (const auto& [numero, valeur] : valeurs)
            lignes_.fixe(zone, numero, valeur);
    }
    // The mark of an optional part.
    void marque(bool presente)
    {
        for (int numero = 5; numero <= 9; ++numero)
            lignes_.fixe(Z_Fiches, numero, presente ? "K" : "");
    }

    // Everybody whom the exchange is about, with the period that counts for him.
    void parcourt(const std::function<void()>& traite)
    {
        demande_.parcourt([&](const F_SAL& salarie) {
            salarie_ = salarie;
            periode_ = demande_.periode;
            if (!references_.empty()) {
                const auto reference = references_.find(salarie.SA_No_Salarie);
                if (reference == references_.end())
                    return true;
                periode_ = reference->second;
            }
            traite();
            return lignes_.erreur().isEmpty();
        });
    }

    void entete()
    {
        const F_PSC& societe = parametresSociete();
        constexpr int identite = 68, version = 69, titre = 244;
        fixe(Z_Salarie, {{1, LibelleCodeC(titre)},
                         {3, LibelleCodeC(identite)},
                         {4, VersionProgramme.toString().trimmed()},
                         {5, LibelleCodeC(identite)},
                         {6, LibelleCodeC(version)},
                         {20, siren(societe.PS_Siret)},
                         {21, nic(societe.PS_Siret)},
                         {22, siren(societe.PS_DASCRESiret)},
                         {23, nic(societe.PS_DASCRESiret)},
                         {74, Exter_DateTexte(demande_.periode.debut)},
                         {75, Exter_DateTexte(demande_.periode.fin)}});
        fixe(Z_Options, {{1, QString::number(int(demande_.genre))},
                         {5, Exter_DateTexte(demande_.derniereDeclaration)}});
        lignes_.ecrit(Entete);
    }

    // --- The company

    void lesCaisses()
    {
        for (const auto& [code, caisse] : caisses_) {
            caisse_ = caisse;
            if (caisse_.KE_Intitule2.isBlank())
                caisse_.KE_Intitule2 = caisse_.KE_Intitule1;
            const auto [nature, reference] = natureEtReference(caisse_);
            const QString departement =
                codes_.entree(TypeTable::OrganismeDestinataire, reference).TA_Variable.Departement;
            fixe(Z_Fiches, {{61, QString::number(code)},
                            {62, nic(caisse_.KE_Siret)},
                            {67, departement.isEmpty() ? reference : departement},
                            {68, nature},
                            {93, codes_.pays(caisse_.KE_Adr.Pays)}});
            lignes_.ecrit(Caisse);
        }
    }

    static std::pair<QString, QString> natureEtReference(const F_KES& caisse)
    {
        constexpr const char* natures[] = {"1", "2", "3", "5", "8", "0"};
        const int nature = caisse.KE_NatureOrganisme;
        return {nature < int(std::size(natures)) ? natures[nature] : "0",
                nature == Retraite               ? caisse.KE_OrgDestin.text()
                : nature == PrevoyanceCollective ? caisse.KE_CodePrevoyance.text()
                                                 : QString()};
    }

    static bool estOrganisme(const F_KES& caisse)
    {
        return !natureEtReference(caisse).second.isEmpty();
    }

    void lesEtablissements()
    {
        if (!etablissements_.empty())
            lignes_.ecrit(Etablissements);
        for (const auto& [code, etablissement] : etablissements_) {
            etablissement_ = etablissement;
            fixe(Z_Fiches, {{47, etablissement_.ET_CodeInseeCommune},
                            {92, codes_.pays(etablissement_.ET_Adr.Pays)}});
            lignes_.ecrit(UnEtablissement);
            if (sections_.infosEtablissement)
                infosEtablissement();
            adressePrecedente();
            if (sections_.organismes && demande_.genre == GenreEchange::Periode)
                organismes();
        }
    }

    void infosEtablissement()
    {
        const F_ETA& e = etablissement_;
        const auto ouiNon = [](bool oui) { return QString(oui ? "01" : "02"); };
        const double horaire = evalue(horaireDe(e));
        const std::pair<const char*, QString> infos[] = {
            {"ASSUJ_APPRENTISSAGE", ouiNon(e.ET_AssujTaxeProf)},
            {"ASSUJ_FORMATION_CONTINUE", ouiNon(e.ET_AssujFormationProf)},
            {"ASSUJ_SUPPL_APPRENTISSAGE", ouiNon(e.ET_ContribSupplemDApprent)},
            {"ASSUJ_TAXE_SALAIRE", ouiNon(e.ET_TaxeSurSalaire == 0 || e.ET_TaxeSurSalaire == 2)},
            {"ETAB_HORAIRE_CONTRACTUEL",
             horaire == 0 ? QString() : Exter_FormateNombre(horaire, 2)},
            {"SECTION_DEROG_PRUDHOMALE", e.ET_SectionDerogatoire == 0
                                             ? QString()
                                             : Exter_CodeTable(443, e.ET_SectionDerogatoire)},
            {"SECTION_PRUDHOMALE", Exter_CodeTable(15, e.ET_SectionPrincipale)}};
        lignes_.ecrit(InfosEtablissement);
        for (const auto& [nom, valeur] : infos) {
            if (valeur.isEmpty())
                continue;
            fixe(Z_Salarie, {{45, nom}, {46, valeur}});
            lignes_.ecrit(InfoEtablissement);
        }
    }

    // Where it was last year.
    void adressePrecedente()
    {
        const auto precedent = anneesPrecedentes_.find(etablissement_.ET_Code.text());
        if (precedent == anneesPrecedentes_.end())
            return;
        const F_ETAHST& e = precedent->second;
        lignes_.ecrit(AdresseEtablissement);
        fixe(Z_Fiches, {{57, Exter_DateTexte(annee_.debut)}});
        lignes_.ecrit(DateAdresse);
        lignes_.ecrit(ElementsAdresse);
        const std::pair<const char*, QString> elements[] = {
            {"NumeroVoie", e.ETH_Adr.Rue1},
            {"Complement", e.ETH_Adr.Rue2},
            {"CodePostal", e.ETH_Adr.CodePostal},
            {"Ville", e.ETH_Adr.Commune},
            {"BureauDistributeur", e.ETH_Adr.BureauDistributeur},
            {"CodePays", codes_.pays(e.ETH_Adr.Pays)},
            {"CodeInseeCommune", e.ETH_CodeInseeCommune},
            {"SIREN", e.ETH_SIREN},
            {"NIC", e.ETH_NIC},
            {"CodeAPE", e.ETH_CodeNAF2008}};
        for (const auto& [nom, valeur] : elements) {
            fixe(Z_Fiches, {{59, nom}, {60, Exter_ValeurOuVide(valeur)}});
            lignes_.ecrit(ElementAdresse);
        }
    }

    void organismes()
    {
        bool premier = true;
        const auto ecrit = [&](int caisse, const QString& gestionnaire) {
            if (std::exchange(premier, false))
                lignes_.ecrit(Organismes);
            fixe(Z_Fiches, {{71, QString::number(caisse)}, {73, gestionnaire}});
            lignes_.ecrit(Organisme);
        };
        const auto ecritCaisse = [&](const F_KES& caisse) {
            caisse_ = caisse;
            contrat_ = {};
            marque(true);
            ecrit(caisse.KE_Code, Exter_ValeurOuVide(caisse.KE_OrganismeGestionnaire));
        };
        if (sections_.organismesDeLaSociete) {
            for (const F_PREVOYANCE& contrat : records(openFile<F_PREVOYANCE>(), 1)) {
                contrat_ = contrat;
                caisse_ = caisses_[contrat.CP_Caisse];
                marque(unRenseigne(contrat.CP_Reference, contrat.CP_CodeOption,
                                   contrat.CP_CodePopulation));
                ecrit(contrat.CP_Caisse, {});
            }
            for (const auto& [code, caisse] : caisses_) {
                if (estOrganisme(caisse))
                    ecritCaisse(caisse);
            }
        }
        for (const F_ETC& adresse : records(openFile<F_ETC>(), 2)) {
            const auto caisse = caisses_.find(adresse.KE_CodeCaisse);
            if (adresse.ET_Code != etablissement_.ET_Code || caisse == caisses_.end())
                continue;
            F_KES locale = caisse->second;
            locale.KE_OrgDestin = adresse.EC_OrgDestin;
            locale.KE_CodePrevoyance = adresse.EC_CodePrevoyance;
            locale.KE_OrganismeGestionnaire = adresse.EC_OrganismeGestionnaire;
            locale.KE_NumRattachement = adresse.EC_NumRattachement;
            if (estOrganisme(locale))
                ecritCaisse(locale);
        }
    }

    // --- The employees

    void lesSalaries()
    {
        bool premier = true;
        parcourt([&] {
            if (std::exchange(premier, false))
                lignes_.ecrit(Salaries);
            if (!prepare())
                return;
            ++ecrit_.salaries;
            marque(true);
            lignes_.ecrit(Salarie);
            if (sections_.infosSalarie)
                infosSalarie();
            if (avecPaie_ && sections_.evenements)
                evenements();
            if (avecPaie_ && sections_.historique)
                historique();
            if (demande_.genre == GenreEchange::Periode && sections_.prevoyance)
                prevoyance();
            if (demande_.genre == GenreEchange::Attestations && fiche_.FP_Societe_.DateDepart != 0)
                datesAttestation();
        });
    }

    // Reads the employee, and fills the values that come with him.
    bool prepare()
    {
        *owner_.files().add<F_SAL>() = salarie_;
        const File<F_RENSSAL> fiche = owner_.files().add<F_RENSSAL>();
        if (!LIRE_SAL(owner_.files(), salarie_.SA_No_Salarie,
                      LireSal::Fiche | LireSal::Bulletin | LireSal::Cumuls))
            return false;
        fiche_ = *fiche;
        if (demande_.genre == GenreEchange::Attestations)
            periode_ = periodeAttestation();
        etablissement_ = etablissements_[fiche_.FP_Etab_.Code.text()];
        const F_RENSSAL& f = fiche_;
        const QString nationalite =
            codes_
                .entree(TypeTable::Nationalite, QString("%1").arg(f.FP_.Nation, 3, 10, QChar('0')))
                .TA_Variable.CodeTableLiee;
        const QString numero = f.FP_Secu_.Numero.text().trimmed();
        constexpr int sansCle = 13;
        const bool ailleurs = f.FP_Etab_.LieuDifferent != 0;
        const QString siretLieu = ailleurs ? f.FP_InfosDADSU_.SiretLieuDeTrav.text() : QString();
        fixe(Z_Salarie,
             {{7, Exter_DateTexte(f.FP_Salaire_.DebutPeriodePaie)},
              {8, Exter_DateTexte(f.FP_Salaire_.FinPeriodePaie)},
              {9, Exter_DateTexte(f.FP_Salaire_.DateDePaie)},
              {28, Exter_DateTexte(f.FP_Societe_.DateDepart)},
              {29, f.FP_CodeInseeCommune},
              {30, numero.size() == sansCle ? numero + f.FP_Secu_.Cle.text() : numero},
              {31, f.FP_InfoDateDeNaissance ? QString() : Exter_DateTexte(f.FP_Naissance_.Date)},
              {32, Exter_DateTexte(f.FP_Societe_.DateDEmbauche)},
              {33, nationalite},
              {34, f.FP_Identite_.NomJeuneFille},
              {37, codes_.pays(f.FP_CodePays)},
              {38, codes_.pays(nationalite)},
              {39, codes_.pays(f.FP_Adr_.Pays)},
              {40, QString::number(f.FP_Identite_.Civilite)},
              {51, Exter_FormateNombre(contractuel(f), 2)},
              {52, Exter_CodeTable(467, f.FP_CategorielConvention)},
              {53, Exter_ValeurOuVide(codes_.convention(f.FP_Affectation2_Convention.Convention))},
              {54, codes_.entree(TypeTable::NatureContrat, f.FP_Contrat_.Nature).TA_CodeDADSU},
              {55, codeSituationFamiliale(f.FP_Famille_.Situation)},
              {56, Exter_DateTexte(f.FP_Contrat_.DateFint)},
              {62, codes_.pays(f.FP_Adr2_.Pays)},
              {63, siren(siretLieu)},
              {64, nic(siretLieu)}});
        return true;
    }

    double evalue(const Operand& operande)
    {
        ContexteEvaluation contexte(owner_);
        contexte.dateDePaie = contexte.finPeriode = periode_.fin;
        contexte.debutPeriode = periode_.debut;
        return CALCCST_CalculUneConstante(contexte, operande);
    }

    static Operand horaireDe(const F_ETA& etablissement)
    {
        const Operand& horaire = etablissement.ET_HeureCollectif;
        return horaire.isCode() || horaire.value() != 0 ? horaire : Operand::ofCode(u"HORAISOC");
    }

    // The hours of the contract: by the week for those who are paid by the hour.
    double contractuel(const F_RENSSAL& fiche)
    {
        const int numero =
            fiche.FP_Salaire_.Type ? Cumul::HoraireHebdomadaire : Cumul::HoraireContrat;
        if (const F_CUMSAL* cumul = Get_PCumulSalarie(owner_).LireLigne<F_CUMSAL>(numero))
            return evalue(cumul->VB_.ElementCum);
        const auto historique = owner_.files().add<F_HCUM>();
        PrepareCleHistoConstante(historique, fiche.SA_No_Salarie, numero, periode_.fin + 1, 0);
        SCHERCHER(historique, 1);
        const bool known = hasRecord(SRECULER(historique, 1)) &&
                           historique->SA_No_Salarie == fiche.SA_No_Salarie &&
                           historique->HU_Constante == numero;
        return known ? historique->HU_ValeurCumul.get() : 0;
    }

    const TTarifAT* tarif(const F_RENSSAL& fiche, const QString& etablissement, DayNumber date)
    {
        const int rang = fiche.FP_DAS_.Taux_AT;
        const auto precedent = anneesPrecedentes_.find(etablissement);
        const bool anneePrecedente =
            date != 0 && date < annee_.debut && precedent != anneesPrecedentes_.end();
        const auto& tarifs =
            anneePrecedente ? precedent->second.ETH_.AT_ : etablissements_[etablissement].ET_.AT_;
        const bool valide =
            rang >= 1 && rang <= int(tarifs.size()) && !(tarifs[rang - 1] == TTarifAT());
        return valide ? &tarifs[rang - 1] : nullptr;
    }

    QString valeurDe(const InformationSalarie& information, const ChangementsSalarie::Etat& etat)
    {
        const F_ETA& etablissement = etablissements_[etat.etablissement];
        SituationSalarie situation{etat.fiche, codes_,
                                   tarif(etat.fiche, etat.etablissement, etat.date)};
        situation.horaireCollectif =
            horaireCollectif_.try_emplace(etat.etablissement, -1).first->second;
        if (situation.horaireCollectif < 0)
            situation.horaireCollectif = horaireCollectif_[etat.etablissement] =
                evalue(horaireDe(etablissement));
        situation.horaireSalarie = evalue(etat.fiche.FP_DadsCRC_.DureeNombre);
        situation.contractuel = etat.contractuel ? evalue(*etat.contractuel) : contractuel_;
        situation.congesRestants = congesRestants_;
        situation.adhesionConges = adhesionConges_;
        return information.valeur(situation);
    }

    void infosSalarie()
    {
        contractuel_ = contractuel(fiche_);
        congesRestants_ = congesRestants();
        adhesionConges_ = adhesionConges();
        lignes_.ecrit(InfosSalarie);
        const ChangementsSalarie::Etat etat{fiche_, 0, fiche_.FP_Etab_.Code.text()};
        for (const InformationSalarie& information : Exter_Informations()) {
            const QString valeur = valeurDe(information, etat);
            if (valeur.isEmpty())
                continue;
            fixe(Z_Salarie, {{43, information.nom}, {44, valeur}});
            lignes_.ecrit(InfoSalarie);
        }
    }

    double congesRestants()
    {
        double conges = fiche_.FP_Conges_.ResteAPrendre + fiche_.FP_Conges_.AcquisEnCours;
        if (demande_.bulletinEnCours && estCalcule(salarie_)) {
            const ContexteEvaluation contexte(owner_);
            const auto cumul = [&](int numero) { return CALCCST_LitValeurCumul(contexte, numero); };
            conges += cumul(Cumul::CongesSupplementaires) + cumul(Cumul::CongesAcquis) -
                      cumul(Cumul::CongesPris);
        }
        return conges;
    }

    // His number at the fund that pays the leave of the construction industry: that of the item
    // which he last paid for it.
    QString adhesionConges()
    {
        constexpr int congesBTP = 14; // bit 6 of the second byte
        if (!rubriquesConges_) {
            rubriquesConges_.emplace();
            for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
                if (rubrique.RU_type == RubriqueCotisation &&
                    (rubrique.RU_Divers_EnPlus2.test(congesBTP) ||
                     rubrique.RU_Divers_EnMoins2.test(congesBTP)))
                    rubriquesConges_->push_back(rubrique);
            }
        }
        const auto paye = owner_.files().add<F_HCOT>();
        DayNumber derniere = 0;
        int caisse = 0;
        for (const F_RUB& rubrique : *rubriquesConges_) {
            PrepareCleHistoCotisation(paye, salarie_.SA_No_Salarie, rubrique.RU_Rubrique, 0, 0);
            for (const F_HCOT& ligne : recordsFromKey(paye, 1)) {
                if (ligne.SA_No_Salarie != salarie_.SA_No_Salarie ||
                    ligne.HC_Rubrique != rubrique.RU_Rubrique || ligne.HC_Date > periode_.fin)
                    break;
                if (ligne.HC_Montant_Patronal != 0 && ligne.HC_Date > derniere) {
                    derniere = ligne.HC_Date;
                    caisse = rubrique.RU_Caisse;
                }
            }
        }
        if (derniere == 0)
            return {};
        const auto adresse = owner_.files().add<F_ETC>();
        SVIDER(adresse);
        PrepareCleAdresseOrganisme(adresse, fiche_.FP_Etab_.Code, caisse);
        if (found(SCHERCHER(adresse, 1)) && !adresse->EC_No_Affiliation.isBlank())
            return adresse->EC_No_Affiliation;
        return caisses_[caisse].KE_No_Affiliation;
    }

    void evenements()
    {
        constexpr int parValidite = 3;
        DayNumber fin = periode_.fin;
        if (demande_.bulletinEnCours && estCalcule(salarie_))
            fin = std::max(fin, DonneFinDeMois(fiche_.FP_Salaire_.FinPeriodePaie));
        lignes_.ecrit(Evenements);
        const auto evenements = owner_.files().add<F_GHRSAL>();
        const auto natures = owner_.files().add<F_GHR>();
        const auto arrets = owner_.files().add<F_ArretDeTravail>();
        PrepareCleEvenementSalarieValidite(evenements, salarie_.SA_No_Salarie, periode_.debut, 0);
        for (const F_GHRSAL& evenement : recordsFromKey(evenements, parValidite)) {
            if (evenement.SA_No_Salarie != salarie_.SA_No_Salarie ||
                evenement.EV_DateValidite > fin)
                break;
            if (evenement.EV_FlagsControl.test(1) || evenement.TA_Motif.isBlank() ||
                evenement.EV_Valeur == 0)
                continue;
            if (evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret) {
                PrepareCleArretDeTravailId(arrets, evenement.EV_NumeroDeLaFicheDOrigine);
                if (!found(SCHERCHER(arrets, 2)) || arrets->ARR_Statut & StatutArret::Annule)
                    continue;
            } else if (evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Regularisation ||
                       evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::ArretIndemnise) {
                continue;
            }
            const QString motif =
                codes_.entree(TypeTable::MotifAbsence, evenement.TA_Motif).TA_CodeDADSU;
            const bool known = litNature(natures, evenement.NE_CodeNature);
            constexpr int declare = 11; // bit 3 of the second byte
            if (motif.isEmpty() && !evenement.EV_FlagsControl.test(declare) &&
                !(known && natures->NE_BaseDeCalcul.test(declare)))
                continue;
            evenement_ = evenement;
            const int unite = known ? natures->NE_UniteCaisseCP : 0;
            const int qualifiant = known ? natures->NE_QualifiantUniteDeTemps : 0;
            fixe(Z_Fiches, {{48, Exter_DateTexte(evenement.EV_DateValidite)},
                            {49, QString::number(qualifiant == 0   ? 2
                                                 : qualifiant == 1 ? 0
                                                                   : 1)},
                            {51, Exter_DateTexte(evenement.EV_PeriodeDebut)},
                            {52, Exter_DateTexte(evenement.EV_PeriodeFin)},
                            {53, motif},
                            {54, Exter_FormateNombre(evenement.EV_Valeur, 2)},
                            {55, QString::number(unite < 2 ? 1 - unite : unite)}});
            lignes_.ecrit(Evenement);
        }
    }

    void historique()
    {
        const ChangementsSalarie histoire(
            owner_, fiche_, periode_, annee_, codes_,
            [this](const InformationSalarie& information, const ChangementsSalarie::Etat& etat) {
                return valeurDe(information, etat);
            });
        if (histoire.entrees().empty())
            return;
        lignes_.ecrit(Historique);
        for (const EntreeHistorique& entree : histoire.entrees()) {
            const QString date = Exter_DateTexte(entree.date);
            fixe(Z_Fiches, {{56, date},
                            {57, entree.code.isEmpty() ? QString() : date},
                            {58, entree.code},
                            {72, QString::number(entree.fin)}});
            lignes_.ecrit(DateHistorique);
            if (histoire.aDesChangements())
                lignes_.ecrit(Changements);
            for (const ValeurChangee* changement : histoire.changements(entree)) {
                fixe(Z_Fiches, {{59, changement->information->nom}, {60, changement->valeur}});
                lignes_.ecrit(Changement);
            }
        }
    }

    // --- Provident contracts and fund attachments

    void prevoyance()
    {
        lignes_.ecrit(Prevoyance);
        std::vector<F_HST_PREVOYANCE> changements;
        const RecordFile file =
            HST_PrepareCle(owner_, TypeHistorique::Prevoyance, fiche_.SA_Matricule, periode_.debut);
        if (file) {
            for (const F_HST_PREVOYANCE& each : recordsFromKey(file.as<F_HST_PREVOYANCE>(), 1)) {
                if (each.SA_Matricule != fiche_.SA_Matricule ||
                    each.ZR_ACP_Entite != TypeHistorique::Prevoyance)
                    break;
                changements.push_back(each);
            }
        }
        std::vector<F_PREVOYANCESALARIE> contrats;
        const auto sien = owner_.files().add<F_PREVOYANCESALARIE>();
        PrepareClePrevoyanceSalarie(sien, fiche_.SA_Matricule, {});
        for (const F_PREVOYANCESALARIE& each : recordsFromKey(sien, 1)) {
            if (each.SA_Matricule != fiche_.SA_Matricule)
                break;
            contrats.push_back(each);
        }
        rattachement_ = {};
        for (const F_PREVOYANCESALARIE& contrat : contrats)
            contratPrevoyance(contrat, changements);
        if (contrats.empty())
            contratsDisparus(changements);
        rattachements();
    }

    void contratPrevoyance(const F_PREVOYANCESALARIE& contrat,
                           const std::vector<F_HST_PREVOYANCE>& changements)
    {
        contratSalarie_ = contrat;
        const QString enfants = nombreOuVide(contrat.PS_NbEnfantCouvert);
        const QString adultes = nombreOuVide(contrat.PS_NbAdultesAyantsDroit);
        const QString autres = nombreOuVide(contrat.PS_NbAutresAyantsDroit);
        fixe(
            Z_Fiches,
            {{63, QString::number(contrat.PS_Caisse)}, {64, enfants}, {65, adultes}, {66, autres}});
        const bool individuel =
            contrat.PS_ContratIndiv != 0 &&
            (unRenseigne(contrat.PS_Reference, contrat.PS_CodeOption, contrat.PS_CodePopulation) ||
             !adultes.isEmpty() || !autres.isEmpty());
        marque(individuel || !enfants.isEmpty());
        lignes_.ecrit(ContratPrevoyance);

        bool premier = true;
        for (const F_HST_PREVOYANCE& changement : changements) {
            if (changement.ACP_Prevoyance != contrat.CP_Code)
                continue;
            if (std::exchange(premier, false))
                lignes_.ecrit(HistoriquePrevoyance);
            marque(true);
            fixe(Z_Fiches, {{94, QString::number(changement.ACP_NbEnfantCouvert)},
                            {95, QString::number(changement.ACP_NbAdultesAyantsDroit)},
                            {96, QString::number(changement.ACP_NbAutresAyantsDroit)},
                            {97, Exter_DateTexte(changement.ACP_Date)},
                            {98, Exter_CodeTable(4601, changement.ACP_Motif)}});
            lignes_.ecrit(ChangementPrevoyance);
        }
    }

    // Those that only his history still knows.
    void contratsDisparus(const std::vector<F_HST_PREVOYANCE>& changements)
    {
        std::set<QString> vus;
        for (const F_HST_PREVOYANCE& changement : changements) {
            if (!vus.insert(changement.ACP_Prevoyance.text()).second)
                continue;
            contratSalarie_ = {};
            contratSalarie_.CP_Code = changement.ACP_Prevoyance;
            contratSalarie_.PS_Caisse = changement.ACP_Caisse;
            marque(false);
            fixe(Z_Fiches,
                 {{63, QString::number(changement.ACP_Caisse)}, {64, {}}, {65, {}}, {66, {}}});
            lignes_.ecrit(ContratPrevoyance);
        }
    }

    void rattachements()
    {
        std::vector<int> identifiants;
        const auto ajoute = [&](const auto& cinq) {
            for (const int identifiant : cinq) {
                if (identifiant != 0 && std::ranges::count(identifiants, identifiant) == 0)
                    identifiants.push_back(identifiant);
            }
        };
        ajoute(fiche_.FP_IdRattachementCaisse);
        const RecordFile file =
            HST_PrepareCle(owner_, TypeHistorique::DADSU, fiche_.SA_Matricule, periode_.debut);
        if (file) {
            for (const F_HST_DADSU& each : recordsFromKey(file.as<F_HST_DADSU>(), 1)) {
                if (each.SA_Matricule != fiche_.SA_Matricule ||
                    each.ZR_ADU_Entite != TypeHistorique::DADSU || each.ADU_Date > periode_.fin)
                    break;
                ajoute(each.ADU_IdRattachementCaisse);
            }
        }
        const auto fichier = owner_.files().add<F_RATTACHEMENTCAISSE>();
        contratSalarie_ = {};
        marque(false);
        fixe(Z_Fiches, {{64, {}}, {65, {}}, {66, {}}});
        for (const int identifiant : identifiants) {
            RattachementCaisse_PoseCleIdentifiant(fichier, identifiant);
            if (!found(SCHERCHER(fichier, 2)) ||
                caisses_[fichier->KE_Caisse].KE_NatureOrganisme != Retraite)
                continue;
            rattachement_ = *fichier;
            fixe(Z_Fiches, {{63, QString::number(rattachement_.KE_Caisse)}});
            lignes_.ecrit(ContratPrevoyance);
        }
    }

    // --- The certificates of those who leave

    // The twelve months before the last day worked.
    Periode periodeAttestation()
    {
        constexpr int joursAvant = 350;
        const auto& societe = fiche_.FP_Societe_;
        const auto moisAvant = [](DayNumber jour) { return DayNumber(DonneDebutDeMois(jour) - 1); };
        Periode periode;
        const auto finitLe = [&](DayNumber fin) {
            periode = {DonneDebutDeMois(DayNumber(fin - joursAvant)), fin};
        };
        const auto affectation = owner_.files().add<F_HAFF>();
        PrepareCleHistoAffectation(affectation, salarie_.SA_No_Salarie, DateSansFin, 0);
        SCHERCHER(affectation, 1);
        if (hasRecord(SRECULER(affectation, 1)) &&
            affectation->SA_No_Salarie == salarie_.SA_No_Salarie) {
            const DayNumber mois = DonneFinDeMois(affectation->HA_Date);
            const bool duDepart =
                societe.DateDepart != 0 && DonneFinDeMois(societe.DateDepart) == mois;
            finitLe(duDepart ? moisAvant(mois) : mois);
        }
        if (societe.DernierJTravEtPaye != 0)
            finitLe(moisAvant(societe.DernierJTravEtPaye));
        if (societe.DateDepart != 0 && periode.fin < societe.DateDepart)
            periode.fin = DonneFinDeMois(societe.DateDepart);
        // More, when the other program has had nothing for longer.
        if (demande_.derniereDeclaration != 0 && demande_.derniereDeclaration + 1 < periode.debut)
            periode.debut = DayNumber(demande_.derniereDeclaration + 1);
        if (periode == Periode() && estCalcule(salarie_))
            periode = {fiche_.FP_Salaire_.DebutPeriodePaie, fiche_.FP_Salaire_.FinPeriodePaie};
        return periode;
    }

    void datesAttestation()
    {
        const auto& societe = fiche_.FP_Societe_;
        ecrit_.attestations.push_back(salarie_.SA_No_Salarie);
        const DayNumber fin = societe.DernierJTravEtPaye != 0 ? societe.DernierJTravEtPaye.get()
                                                              : societe.DateDepart.get();
        DayNumber debut = std::max(
            {societe.DateDEmbauche.get(), fiche_.FP_Contrat_.DateDebutt.get(), periode_.debut});
        if (debut == 0 || debut > fin)
            debut = fin;
        fixe(Z_Salarie, {{72, Exter_DateTexte(debut)}, {73, Exter_DateTexte(fin)}});
        lignes_.ecrit(DatesAttestation);
    }

    // --- Work stoppages

    void lesArrets()
    {
        lignes_.ecrit(Arrets);
        if (!demande_.arrets)
            return;
        constexpr int natures[] = {0, 0, 1, 2, 3, 5, 4};
        const auto fichier = openFile<F_ArretDeTravail>();
        const auto fiches = openFile<F_RENSSAL>();
        const auto nature = openFile<F_GHR>();
        for (const PositionMarque numero : demande_.arrets->positions()) {
            if (!found(readRecord(fichier, numero)))
                continue;
            arret_ = *fichier;
            PrepareCleFichePersonnel(fiches, arret_.SA_NumeroSal);
            if (found(SCHERCHER(fiches, 1)))
                fiche_ = *fiches;
            const int genre =
                litNature(nature, arret_.NE_CodeNature) ? nature->NE_ArretsDeTravail : 0;
            fixe(Z_Arret,
                 {{101, Exter_DateTexte(arret_.ARR_DateDeDebutArretInitial)},
                  {102, Exter_DateTexte(arret_.ARR_DateDeDebut)},
                  {103, Exter_DateTexte(arret_.ARR_DateDeFin)},
                  {104, QString::number(genre < int(std::size(natures)) ? natures[genre] : 0)}});
            lignes_.ecrit(Arret);
        }
    }

    // --- The payroll plan

    void lesRubriquesEtConstantes()
    {
        for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
            rubriques_[rubrique.RU_Rubrique] = rubrique;
            if (!sections_.rubriques || !rubrique.RU_activite)
                continue;
            rubrique_ = rubrique;
            lignes_.ecrit(RubriqueDePaie);
        }
        if (!sections_.constantes)
            return;
        for (const F_CST& constante : records(openFile<F_CST>(), 3)) {
            if (constante.CT_TypeCst != ConstanteCumul)
                continue;
            constante_ = constante;
            cumuls_[constante.CT_Operande1] = constante.CT_Code.text();
            lignes_.ecrit(ConstanteDeCumul);
        }
    }

    // --- The payslips

    void lesBulletins()
    {
        if (demande_.genre == GenreEchange::Periode &&
            demande_.periode.fin < demande_.periode.debut)
            return;
        if (!demande_.parLignes)
            montants_.emplace(int(demande_.genre));
        bool premier = true;
        parcourt([&] {
            if (ecrit_.sansMontant || !prepare())
                return;
            if (std::exchange(premier, false))
                lignes_.ecrit(Bulletins);
            // The payslip in progress may be paid after the period.
            const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
            paie_.lit(salarie_, {periode_.debut, std::max(periode_.fin, mois)});
            for (const BulletinPaye& bulletin : paie_.bulletins()) {
                if (bulletin.ouvert && enCoursDemande())
                    unBulletin(bulletin);
            }
            for (const BulletinPaye& bulletin : paie_.bulletins()) {
                if (!bulletin.ouvert && bulletin.affectation.HA_Date <= periode_.fin)
                    unBulletin(bulletin);
            }
        });
    }

    bool enCoursDemande() const
    {
        const auto& salaire = fiche_.FP_Salaire_;
        return demande_.bulletinEnCours && (demande_.genre == GenreEchange::Attestations ||
                                            (salaire.DebutPeriodePaie <= periode_.fin &&
                                             salaire.FinPeriodePaie >= periode_.debut));
    }

    void unBulletin(const BulletinPaye& bulletin)
    {
        if (ecrit_.sansMontant)
            return;
        const F_HAFF& affectation = bulletin.affectation;
        fixe(Z_Salarie, {{7, Exter_DateTexte(affectation.HA_DebutPaiement)},
                         {8, Exter_DateTexte(affectation.HA_FinPaiement)},
                         {9, Exter_DateTexte(affectation.HA_DatePaiement)}});
        lignes_.fixe(233, 200, QString::number(affectation.HA_TypeDuBulletin));
        lignes_.ecrit(Bulletin);
        ++ecrit_.bulletins;
        if (demande_.parLignes)
            lignesEtCumuls(bulletin);
        else
            montantsDuBulletin(bulletin);
    }

    void lignesEtCumuls(const BulletinPaye& bulletin)
    {
        lignes_.ecrit(LignesDuBulletin);
        for (const LignePayee& ligne : bulletin.lignes) {
            const F_RUB& rubrique = rubriques_[ligne.rubrique];
            const auto valeur = [&](Element element) {
                return Exter_FormateNombre(ligne.valeurs[std::size_t(element)], 6);
            };
            using enum Element;
            fixe(Z_Salarie, {{10, valeur(Base)},
                             {11, valeur(Nombre)},
                             {12, valeur(TauxSalarial)},
                             {13, valeur(MontantSalarial)},
                             {14, valeur(TauxPatronal)},
                             {15, valeur(MontantPatronal)},
                             {16, QString::number(ligne.rubrique)},
                             {17, rubrique.RU_ContratPrevoyance},
                             {18, nombreOuVide(rubrique.RU_Caisse)}});
            lignes_.ecrit(LigneDuBulletin);
        }
        lignes_.ecrit(FinDesLignes);
        for (const auto& [numero, valeur] : bulletin.cumuls) {
            if (valeur == 0 && bulletin.ouvert)
                continue;
            const auto constante = cumuls_.find(numero);
            if (bulletin.ouvert && constante == cumuls_.end())
                continue;
            fixe(Z_Salarie, {{41, constante == cumuls_.end() ? QString() : constante->second},
                             {42, Exter_FormateNombre(valeur, 6)}});
            lignes_.ecrit(CumulDuBulletin);
        }
    }

    void montantsDuBulletin(const BulletinPaye& bulletin)
    {
        const int periodique = demande_.genre == GenreEchange::Periode ? 4 : 0;
        ecrit_.sansMontant = montants_->montants().empty();
        for (const MontantDefini& montant : montants_->montants()) {
            montant_ = montant.montant;
            lignes_.ecrit(MontantDuBulletin + periodique);
            for (const PartDeMontant& part : montants_->parts(montant, bulletin)) {
                fixe(Z_Montant, {{21, part.item},
                                 {22, Exter_FormateNombre(part.valeur, 6)},
                                 {23, nombreOuVide(part.caisse)},
                                 {24, part.contrat}});
                lignes_.ecrit(PartDuMontant + periodique);
            }
        }
    }

    // --- Who sends, and what the amounts are

    void emetteur()
    {
        const F_PSC& societe = parametresSociete();
        const bool externe = !societe.PS_Emet.NomRaisonSociale.isBlank();
        marque(externe);
        fixe(Z_Fiches, {{99, externe ? QString() : societe.ET_Etablissement.text()},
                        {100, externe ? societe.PS_CodeContactEmetExt.text() : QString()},
                        {101, societe.PS_Emet.NomRaisonSociale},
                        {102, societe.PS_Emet.SIREN},
                        {103, societe.PS_Emet.NIC},
                        {120, codes_.pays(societe.PS_Emet.Adr.Pays)}});
        lignes_.ecrit(Emetteur);
        const auto contacts = openFile<F_CONTACT>();
        for (const F_CEMET& each : records(openFile<F_CEMET>(), 1)) {
            emetteur_ = each;
            PrepareCleContact(contacts, each.CEM_CodeContact);
            contact_ = found(SCHERCHER(contacts, 1)) ? F_CONTACT(*contacts) : F_CONTACT();
            lignes_.ecrit(ContactEmetteur);
        }
    }

    void lesMontants()
    {
        const MontantsDefinis definis(int(demande_.genre));
        for (const MontantDefini& montant : definis.montants()) {
            montant_ = montant.montant;
            const int appartenance = montant_.MT_CodeDAppartenance;
            fixe(Z_Fiches, {{91, QString::number(appartenance == 2 ? 2 : appartenance + 1)}});
            lignes_.ecrit(MontantADefinir);
            bool premiere = true;
            for (const F_MONTANTDEF& ligne : montant.lignes) {
                for (const auto& [numero, retire] : cumulsDeLaLigne(ligne)) {
                    const auto constante = cumuls_.find(numero);
                    if (ligne.MDF_TypeDeDonnee != 0 || constante == cumuls_.end())
                        continue;
                    if (std::exchange(premiere, false))
                        lignes_.ecrit(ConstantesDuMontant);
                    fixe(Z_Fiches, {{86, constante->second}, {87, QString::number(retire)}});
                    lignes_.ecrit(ConstanteDuMontant);
                }
            }
            premiere = true;
            for (const F_MONTANTDEF& ligne : montant.lignes) {
                if (ligne.MDF_TypeDeDonnee == 0)
                    continue;
                if (std::exchange(premiere, false))
                    lignes_.ecrit(RubriquesDuMontant);
                const int element = ligne.MDF_Element;
                fixe(Z_Fiches, {{81, QString::number(ligne.MDF_CodeRubrique)},
                                {82, QString::number(!ligne.MDF_Operation)},
                                {83, QString::number(element)},
                                {84, ligne.MDF_CodeItem},
                                {85, QString::number(element == 0   ? 5
                                                     : element <= 5 ? element - 1
                                                                    : element + 10)}});
                lignes_.ecrit(RubriqueDuMontant);
            }
        }
    }

    const DemandeEchange& demande_;
    const SectionsEchange& sections_;
    const bool avecPaie_;
    const Periode annee_;
    LignesEchange lignes_;
    EchangeEcrit ecrit_;
    CodesEchange codes_;

    // The whole company's, read once.
    std::map<int, Periode> references_;
    std::map<QString, F_ETA> etablissements_;
    std::map<QString, F_ETAHST> anneesPrecedentes_;
    std::map<QString, double> horaireCollectif_;
    std::map<int, F_KES> caisses_;
    std::map<int, F_RUB> rubriques_;
    std::optional<std::vector<F_RUB>> rubriquesConges_;
    std::map<int, QString> cumuls_;
    std::optional<MontantsDefinis> montants_;

    // The current records, which the blocks name.
    FileOwner owner_;
    HistoriqueDePaie paie_;
    Periode periode_;
    F_SAL salarie_;
    F_RENSSAL fiche_;
    F_ETA etablissement_;
    F_KES caisse_;
    F_PREVOYANCE contrat_;
    F_PREVOYANCESALARIE contratSalarie_;
    F_RATTACHEMENTCAISSE rattachement_;
    F_RUB rubrique_;
    F_CST constante_;
    F_MONTANT montant_;
    F_ArretDeTravail arret_;
    F_CEMET emetteur_;
    F_CONTACT contact_;
    F_GHRSAL evenement_;
    double contractuel_ = 0;
    double congesRestants_ = 0;
    QString adhesionConges_;
};

} // namespace

EchangeEcrit ecritEchange(const DemandeEchange& demande, const QString& chemin)
{
    return Echange(demande, chemin).ecrit();
}

} // namespace ravo
