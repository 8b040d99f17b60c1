// What a workbook of employees may say: each field's check, and what it says of others.
#include "features/import/rules/kinds/staff/staff_import.h"

#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/tables/addresses.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/missing_values.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/past_salary.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/told_stay.h"
#include "core/payroll/events/planning_and_contract.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/remarks/past_elsewhere.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/records/lookups.h"
#include "features/import/rules/reading/code_titles.h"

namespace ravo {

using namespace ErreurImportation;

namespace {

// A line needs his first name too, to tell two brothers apart.
bool estSonNomEntier(const F_RENSSAL& fiche, const QString& nom)
{
    const auto mots = [](const QString& texte) {
        QStringList mots = foldText(texte).split(' ', Qt::SkipEmptyParts);
        mots.sort();
        return mots;
    };
    const auto& identite = fiche.FP_Identite_;
    return mots(nom) == mots(identite.Nom.text() + ' ' + identite.Prenom.text());
}

} // namespace

void ImportSalaries::declare()
{
    constexpr int typed = 100;
    constexpr int name = 101;
    constexpr int plusGrandRang = 2;
    checkChamp(typed, [](const ChampLu& champ) {
        return champ.valeur.integer() <= plusGrandRang || refuseChamp(Civilite);
    });
    // A name that fills its column was cut there, and keeps its end.
    checkChamp(name, [this](const ChampLu& champ) {
        const QString stored = saisie_.lue.FP_Identite_.Nom;
        const bool isFull = !IMPORTE_TexteDuChamp().endsWith(u' ');
        if (!saisie_.creation() && ((isFull && stored.startsWith(champ.valeur.text())) ||
                                    foldText(stored) == foldText(champ.valeur.text()) ||
                                    estSonNomEntier(saisie_.lue, champ.valeur.text())))
            champ.valeur.setText(stored);
        else // as the record's screen writes what is typed
            champ.valeur.setText(ConvertitCasse(champ.valeur.text(), Casse::MajusculesAccentuees));
        return true;
    });
    declareCodes();
    declareDates();
    declareSalaire();
    declareSoldes();
    declareRattachements();
    declareBanques();
}

// What is unknown only warns, and changes nothing.
void ImportSalaries::declareCodes()
{
    for (const CodeDeFiche& unite : unitesDesFiches) {
        checkChamp(unite.controle, [this, unite](const ChampLu& champ) {
            const QString code =
                codeSousMasque(UTILGA_ConvertitTypeUnite(unite.type), champ.valeur.text());
            const auto unites = openFile<F_ORG>();
            if (code.isEmpty() || !UTILGA_ChercheTable(unites, unite.type, code))
                return keep(champ, unite.erreur);
            if (unite.erreur == Categorie &&
                (saisie_.creation() || unites->OR_Code != saisie_.lue.FP_Affectation_.Categorie))
                takeCategorie(saisie_.fiche, unites);
            return champ.valeur.setText(unites->OR_Code.text());
        });
    }

    for (const CodeDeFiche& table : tablesDesFiches) {
        checkChamp(table.controle, [this, table](const ChampLu& champ) {
            const QString code = codeDeTableComplet(table.type, champ.valeur.text());
            const auto codes = openFile<F_TAB>();
            if (!TABLE_ChercheCode(codes, table.type, code))
                return keep(champ, table.erreur);
            if (table.type == TypeTable::EmploiInsee) {
                champ.reprend();
                takeEmploi(saisie_.fiche, saisie_.lue, codes->TA_Code);
            }
            if (table.type == TypeTable::MotifDepart) {
                champ.reprend();
                putMotifDeDepart(saisie_.fiche, codes->TA_Code);
                // Another date has said it already.
                const bool sameDate =
                    saisie_.lue.FP_Societe_.DateDepart == saisie_.fiche.FP_Societe_.DateDepart;
                if (sameDate && !sejourDejaPaye() && changeSonDepart(saisie_.lue, saisie_.fiche) &&
                    departDejaPaye(saisie_.fiche))
                    IMPORTE_FixeErreur(DepartDejaPaye);
            }
            return champ.valeur.setText(codes->TA_Code.text());
        });
    }
    // Nobody gives a level that he could not give in the record.
    constexpr int level = 1325;
    checkChamp(level, [this](const ChampLu& champ) {
        constexpr int highest = 15;
        const int niveau = int(champ.valeur.integer());
        champ.reprend();
        const int ancien = int(champ.valeur.integer());
        const bool permis =
            niveau >= 0 && niveau <= highest &&
            UFILED_FonctionAutorisee(droitImporterSalaries, niveau) &&
            niveauAutorise(niveau, saisie_.creation() ? std::optional<int>() : ancien);
        return (niveau == ancien || permis) ? champ.valeur.setNumber(niveau)
                                            : refuseChamp(NiveauInterdit);
    });

    checkChamp(ControleDeFiche::Convention, [](const ChampLu& champ) {
        const auto conventions = openFile<F_COL>();
        return UTILGA_ChercheCode(conventions, champ.valeur.text())
                   ? champ.valeur.setText(conventions->CO_Code.text())
                   : keep(champ, 148);
    });
    checkChamp(ControleDeFiche::Etablissement, [](const ChampLu& champ) {
        const QString code = codeSousMasque(NumeroMasque::Etablissement, champ.valeur.text());
        const auto sites = openFile<F_ETA>();
        return !code.isEmpty() && ChercheEtablissement(sites, code)
                   ? champ.valeur.setText(sites->ET_Code.text())
                   : keep(champ, Etablissement);
    });
    checkChamp(ControleDeFiche::Modele, [this](const ChampLu& champ) {
        const auto modeles = openFile<F_BMOD>();
        PrepareCleBulletinModele(*modeles, int(champ.valeur.integer()));
        if (!found(SCHERCHER(modeles, 1)))
            return keep(champ, Modele);
        saisie_.changeModele(*modeles);
        return true;
    });
}

void ImportSalaries::declareDates()
{
    F_RENSSAL& fiche = saisie_.fiche;
    for (const int controle : {19, 29, 35, 36, 37, 39, 46, 47, 48, 49, 51,
                               81, 82, 83, 84, 85, 86, 90, 91, 93, 94, 136}) {
        checkChamp(controle, [this, &fiche](const ChampLu& champ) {
            const auto jour = DayNumber(champ.valeur.integer());
            const RegleDate regle =
                regleDeDate(fiche, *reinterpret_cast<Day*>(champ.valeur.bytes().data()));
            if (regle.date == &fiche.FP_Contrat_.DateFint) {
                dites_.fin = jour;
                if (sejourDejaPaye()) {
                    champ.reprend();
                    return true;
                }
                // The same end is that of the same contract, whenever it began.
                const auto& lue = saisie_.lue;
                if (jour == lue.FP_Contrat_.DateFint || jour == lue.FP_Societe_.DateDepart)
                    saisie_.changeDepart(fiche.FP_Societe_.DateDepart);
            }
            if (!regle.ouverte())
                return keep(champ, OrdreDesDates);
            if (regle.check(jour))
                return refuseChamp(OrdreDesDates);
            posteDate_ |= regle.date == &fiche.FP_Affectation_.DateEntree;
            // His months follow the date that they are counted from, unless they were corrected.
            champ.reprend();
            const bool counted = regle.date == &fiche.FP_Societe_.DateAnciennete &&
                                 *regle.anciennete == float(ancienneteEnMois(regle.date->get()));
            regle.putDebut(jour);
            if (options_.anciennete || counted)
                regle.recomputeAnciennete();
            return true;
        });
    }
    // A seniority that its date gives is not taken from the line.
    const std::map<int, Day*> origines = {{95, &fiche.FP_Societe_.DateAnciennete},
                                          {96, &fiche.FP_Etab_.DateDEntree},
                                          {97, &fiche.FP_Affectation_.DateEntree},
                                          {99, &fiche.FP_InfosDADSU_.DateEntreeProf}};
    for (const auto& [controle, date] : origines) {
        checkChamp(controle, [this, &fiche, date = date](const ChampLu&) {
            if (options_.anciennete && *date != 0)
                regleDeDate(fiche, *date).recomputeAnciennete();
            return true;
        });
    }
    constexpr int preavis = 186;
    checkChamp(preavis, [&fiche](const ChampLu& champ) {
        const auto jour = DayNumber(champ.valeur.integer());
        if (fiche.FP_TypeReaEtPaiementPreavis != 0 || fiche.FP_DateDebutTypeDePreavis == 0)
            champ.valeur.setNumber(0);
        else if (isBefore(jour, fiche.FP_DateDebutTypeDePreavis))
            champ.valeur.setNumber(fiche.FP_DateDebutTypeDePreavis);
        return true;
    });
    constexpr int hiring = 30;
    constexpr int departure = 50;
    // The same day again is no new hire: it would bring a leaver back.
    checkChamp(hiring, [this](const ChampLu& champ) {
        const auto date = DayNumber(champ.valeur.integer());
        champ.reprend();
        dites_.embauche = date;
        if (date == saisie_.fiche.FP_Societe_.DateDEmbauche)
            return true;
        revient_ |= HST_EstRetour(saisie_.fiche, date);
        saisie_.changeEmbauche(date);
        return true;
    });
    checkChamp(departure, [this](const ChampLu& champ) {
        const auto date = DayNumber(champ.valeur.integer());
        champ.reprend();
        dites_.depart = date;
        if (sejourDejaPaye())
            return true;
        if (date != 0 && isBefore(date, saisie_.fiche.FP_Societe_.DateDEmbauche))
            return refuseChamp(OrdreDesDates);
        const bool change = date != saisie_.fiche.FP_Societe_.DateDepart;
        saisie_.changeDepart(date);
        // A first one brings his complementary payslip.
        const bool sameStay =
            saisie_.lue.FP_Societe_.DateDEmbauche == saisie_.fiche.FP_Societe_.DateDEmbauche;
        if (change && sameStay && saisie_.lue.FP_Societe_.DateDepart != 0 &&
            departDejaPaye(saisie_.fiche))
            IMPORTE_FixeErreur(DepartDejaPaye);
        return true;
    });
    // The days of his open payslip, which stay within the pay month.
    constexpr int payPeriod = 1265;
    checkChamp(payPeriod, [&fiche](const ChampLu& champ) {
        auto& paie = fiche.FP_Salaire_;
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        const auto jour = DayNumber(champ.valeur.integer());
        const bool starts = champ.valeur == ValueRef(paie.DebutPeriodePaie);
        const DayNumber first = std::max({mois.debut, addDays(paie.DateDeCloture, 1),
                                          fiche.FP_Societe_.DateDEmbauche.get(),
                                          starts ? DayNumber(0) : paie.DebutPeriodePaie.get()});
        if (paie.EtaPaie == EtatPaie::Cloture)
            return refuseChamp(DejaCloture);
        if (jour > mois.fin)
            return refuseChamp(DateAVenir);
        if (jour < first)
            return refuseChamp(OrdreDesDates);
        if (!starts)
            paie.DateDePaie = jour;
        else if (isBefore(paie.FinPeriodePaie, jour))
            paie.FinPeriodePaie = paie.DateDePaie = mois.fin;
        return true;
    });
}

void ImportSalaries::declareSalaire()
{
    for (const int amount : {150, 1328}) {
        checkChamp(amount, [](const ChampLu& champ) {
            return constanteExiste(*champ.valeur.operand()) || refuseChamp(Constante);
        });
    }
    constexpr int typeOfPay = 1525; // ours
    checkChamp(typeOfPay, [this](const ChampLu& champ) {
        if (champ.valeur.integer() > TypeSalaire::Aucun)
            return refuseChamp(HorsDesBornes);
        const Operand& horaire = *saisie_.valeurs.operande(Cumul::SalaireHoraire);
        const Operand donne = horaire;
        saisie_.changeTypeDeSalaire(Byte(champ.valeur.integer()));
        if (horaire != donne)
            horaireRepris_ = horaire;
        return true;
    });
    // As the contribution forms number the categories of staff
    constexpr int category = 183;
    checkChamp(category, [](const ChampLu& champ) {
        constexpr std::array categories{3, 3, 0, 2, 1, 4};
        const long long lue = champ.valeur.integer();
        return lue >= 0 && lue < std::ssize(categories) ? champ.valeur.setNumber(categories[lue])
                                                        : refuseChamp(Categorie);
    });
    // One that does not exist is created with him.
    constexpr int account = 72;
    checkChamp(account, [](const ChampLu& champ) {
        const QString compte =
            codeSousMasque(NumeroMasque::CompteAuxiliaire, champ.valeur.text().trimmed());
        return compte.isEmpty() || champ.valeur.setText(compte);
    });
    checkChamp(ControleDeFiche::Planning, [this](const ChampLu& champ) {
        const Recherche recherche{&F_GHRTAB::table(),
                                  "GT_Code",
                                  1,
                                  {{"GT_TypeAffectation", TableTemps::Plannings}},
                                  codeDeTemps(TableTemps::Plannings)};
        return findRecord(owner_, recherche, champ.valeur) || keep(champ, SemaineInconnue);
    });
    // One bit for each way of taking charge of his expenses, and for each pension fund
    struct Bits {
        int controle;
        Byte& champ;
    };
    F_RENSSAL& fiche = saisie_.fiche;
    for (const Bits& bits : {Bits{modaliteDesFrais, fiche.FP_Fiscales_.EnCharge_.Modalite},
                             {1275, fiche.FP_BTPCaisseRetComplementaire}}) {
        checkChamp(bits.controle, [&champ = bits.champ](const ChampLu& lu) {
            ValueRef(champ).setBit(lu.rang, lu.valeur.integer() != 0);
            return true;
        });
    }
}

// Each closing moves these balances. The list that hires people gives them as they were when the
// company started, and keeps what became of them since; the one of their leave corrects them.
void ImportSalaries::declareSoldes()
{
    constexpr int solde = 1526; // ours
    constexpr int deDepart = 1;
    checkChamp(solde, [this](const ChampLu& champ) {
        const double donne = champ.valeur.number();
        champ.reprend();
        const double actuel = champ.valeur.number();
        const bool change = donne != actuel && saisie_.lue.FP_Salaire_.DateDeCloture != 0;
        const bool garde = change && champ.rang == deDepart;
        if (change)
            (garde ? soldesGardes_ : soldesRemplaces_)
                << IMPORTE_TitreDuChamp() + ' ' + formatAmount(actuel);
        return garde || champ.valeur.setNumber(donne);
    });
}

void ImportSalaries::declareRattachements()
{
    constexpr int numero = 184;
    checkChamp(numero, [this](const ChampLu& champ) {
        const int rang = champ.rang - 1;
        const auto connus = openFile<F_RATTACHEMENTCAISSE>();
        RattachementCaisse_PoseCle(*connus, rattachements_[rang].KE_Caisse,
                                   rattachements_[rang].RC_NumRattachement);
        if (found(SCHERCHER(connus, 1)))
            saisie_.fiche.FP_IdRattachementCaisse[rang] = connus->IdRattachementCaisse;
        else
            IMPORTE_FixeErreur(RattachementInconnu);
        return true;
    });
}

void ImportSalaries::declareBanques()
{
    constexpr int zone = 1511; // ours
    constexpr int cle = 1258;
    // A spreadsheet drops the zeros that it starts with.
    const auto complete = [](const ValueRef& valeur) {
        valeur.setText(valeur.text().trimmed().rightJustified(valeur.capacity(), u'0'));
    };
    checkChamp(zone, [complete](const ChampLu& champ) {
        complete(champ.valeur);
        return true;
    });
    checkChamp(cle, [this, complete](const ChampLu& champ) {
        complete(champ.valeur);
        TRibCFONB& rib = saisie_.fiche.FP_Banque._CFONB_[champ.rang - 1];
        if (rib.CodeBanque.isBlank() || rib.CodeGuichet.isBlank() || rib.NumeroCompte.isBlank() ||
            CleRibValide(rib))
            return true;
        if (options_.cleRib)
            CalculeCleRib(rib);
        IMPORTE_FixeErreur(options_.cleRib ? CleRibCorrigee : CleRib);
        return true;
    });
}

// Another stay than his record's, which the line tells again. Its end may be that of the contract.
std::optional<TPresenceSociete> ImportSalaries::sejourDejaPaye() const
{
    const F_RENSSAL& lue = saisie_.lue;
    const auto& [embauche, fin, depart] = dites_;
    const DayNumber dernier = depart != 0 ? depart : fin;
    const DayNumber connue = lue.FP_Societe_.DateDEmbauche;
    // An end alone is that of his record's stay, unless it comes before it.
    if (saisie_.creation() || embauche == connue ||
        (embauche == 0 && (dernier == 0 || dernier >= connue)))
        return std::nullopt;
    const auto isTold = [&](const TPresenceSociete& stay) {
        if (stay.DateDEmbauche == connue || (embauche != 0 && stay.DateDEmbauche != embauche))
            return false;
        return dernier == 0 || dernier == stay.DateDepart ||
               (depart == 0 && fin == premierTerme(sejourDu(lue, stay.DateDEmbauche)));
    };
    for (const TPresenceSociete& stay : presencesDe(lue)) {
        if (isTold(stay) && (embauche == 0 || sejourPaye(lue, stay)))
            return stay;
    }
    return std::nullopt;
}

// The workbook of a month's contracts comes again with each of them: his record is of the last one.
bool ImportSalaries::connaitSonSejour()
{
    const auto presence = sejourDejaPaye();
    if (!presence)
        return false;
    const bool isPaid = sejourPaye(saisie_.lue, *presence);
    journal_.connait(
        programText(isPaid ? u"IMDSEJ" : u"IMDSEC")
            .arg(FormateDate(presence->DateDEmbauche), FormateDate(presence->DateDepart)));
    return true;
}

// His record's screen proposes it for a departure whose month is closed, that of a new hire too.
void ImportSalaries::ouvreSonComplementaire()
{
    F_RENSSAL& fiche = saisie_.fiche;
    const auto& avant = saisie_.lue.FP_Societe_;
    const bool wasGone =
        avant.DateDepart != 0 && avant.DateDEmbauche == fiche.FP_Societe_.DateDEmbauche;
    if (saisie_.estUnSejourPasse() || wasGone || !departDejaPaye(fiche))
        return;
    fiche.FP_EtatPaieComplementaire = etatComplementairePour(fiche);
    journal_.note(LigneImportation::Avertissement,
                  programText(saisie_.creation() ? u"MODCNV" : u"MODCOM"));
}

// What his record's screen asks or says. With nobody to ask, an item that was taken off stays off.
void ImportSalaries::noteBulletin()
{
    QStringList remarques = saisie_.remarque().split('\n', Qt::SkipEmptyParts);
    remarques << contradictionsDuNIR(saisie_.lue, saisie_.fiche);
    if (const QStringList remises = saisie_.rubriquesRemises(); !remises.isEmpty()) {
        saisie_.laisseRetirees();
        remarques << programText(u"MODRET").arg(remises.join(", "));
    }
    const Byte etat = saisie_.fiche.FP_Salaire_.EtaPaie;
    if (!saisie_.estUnSejourPasse() && isCalculated(saisie_.lue.FP_Salaire_.EtaPaie) &&
        (etat == EtatPaie::HorsPaie || etat == EtatPaie::Parti))
        remarques << programText(u"IMDHOR");
    for (const QString& remarque : remarques)
        journal_.note(LigneImportation::Avertissement, remarque);
}

// A line that was left over from a former list takes the place of the one that was meant.
void ImportSalaries::noteSalaireRemplace()
{
    for (const int cumul : {Cumul::SalaireMensuel, Cumul::SalaireHoraire, Cumul::TauxImpot}) {
        const Operand& donne = *saisie_.valeurs.operande(cumul);
        if (!donne.isEntered())
            continue;
        Operand avant = *saisie_.valeursLues.operande(cumul);
        avant.flags = donne.flags;
        // Each salary of one workbook may have its own day.
        int& ligne = lignesDesSalaires_[{saisie_.fiche.SA_Matricule, cumul,
                                         saisie_.fiche.FP_Affectation_.DateEntree}];
        if (ligne != 0 && donne != avant)
            journal_.note(LigneImportation::Avertissement, texteErreur(ValeurRemplacee).arg(ligne));
        ligne = journal_.ligne;
    }
}

// A list of last year, brought again for an address, gives everybody the pay of then. One that
// begins another post knows today's. So does one that brings an amendment, or comes after its end.
void ImportSalaries::noteSalaireDAvant()
{
    const DayNumber avenant = saisie_.finAvenantLu();
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    if (saisie_.creation() || revient_ || saisie_.finAvenant > avenant ||
        (avenant != 0 && avenant < mois) ||
        saisie_.fiche.FP_Affectation_.DateEntree > saisie_.lue.FP_Affectation_.DateEntree)
        return;
    const ValeursSalaire &dites = saisie_.valeurs.salaire, &connues = saisie_.valeursLues.salaire;
    const auto note = [&](QStringView message, Operand ValeursSalaire::*valeur) {
        const Operand &dite = dites.*valeur, &connue = connues.*valeur;
        if (dite.isCode() || connue.isCode() || connue.value() == 0 ||
            dite.value() == connue.value())
            return;
        if (const DayNumber jour = finDuSalaireDAvant(owner_, saisie_.lue, valeur, dite.value()))
            journal_.note(LigneImportation::Avertissement,
                          programText(message).arg(formatAmount(connue.value()),
                                                   formatAmount(dite.value()), FormateDate(jour)));
    };
    note(u"IMDAVS", &ValeursSalaire::SalaireBase);
    note(u"IMDAVS", &ValeursSalaire::SalaireHoraire);
    note(u"IMDAVH", &ValeursSalaire::HoraireBase);
}

void ImportSalaries::noteHeuresDuPlanning()
{
    const QString code = saisie_.fiche.FP_GHR_CodePAM;
    const auto planning = code.trimmed().isEmpty() || code == saisie_.lue.FP_GHR_CodePAM.text()
                              ? std::nullopt
                              : readTableTemps(TableTemps::Plannings, code);
    if (!planning)
        return;
    ContexteEvaluation contexte(owner_);
    if (const QString autres = autresHeuresQueSonContrat(contexte, *planning); !autres.isEmpty())
        journal_.note(LigneImportation::Avertissement, autres);
}

} // namespace ravo
