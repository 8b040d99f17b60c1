#include "core/payroll/training/declaration_2483.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/training/declaration_columns.h"
#include "core/payroll/training/declared_payroll.h"
#include "core/payroll/training/declared_training.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

using namespace Declaration2483;

namespace {

// Declared in whole units.
constexpr Real F::*calcules[] = {&F::CER_NbSalariesMensuelMoyen,
                                 &F::CER_NbHeuresAllocation,
                                 &F::CER_MontantDesSalarairesVerses,
                                 &F::CER_DepensesFormationInterne,
                                 &F::CER_ConventionFormation,
                                 &F::CER_ConventionBilanCompetence,
                                 &F::CER_ConventionVAE,
                                 &F::CER_RemunerationBeneficiaires,
                                 &F::CER_AllocationsFormationDIF,
                                 &F::CER_AutresVersementsDepenses,
                                 &F::CER_SalairesDesCDD};

double arrondi(double montant)
{
    return ArrondiDecimales(0, montant) + 0.0; // never "-0"
}

template <typename Champs>
double somme(const F& fiche, const Champs& champs)
{
    double total = 0;
    for (const auto champ : champs)
        total += fiche.*champ;
    return total;
}

// --- Who declares

template <typename Adresse>
QString ville(const Adresse& adresse)
{
    return (adresse.CodePostal.text().trimmed() + ' ' + adresse.Commune.text()).trimmed();
}

// As the company's parameters have it, until something else is typed.
void readEntreprise(F_CERFA2483& f)
{
    if (!f.CER_NomEntreprise.isBlank())
        return;
    const F_PSC& societe = parametresSociete();
    f.CER_NomEntreprise = societe.PS_Raison.text();
    f.CER_EntAdresse1 = societe.PS_Adr.Rue1.text();
    f.CER_EntAdresse2 = societe.PS_Adr.Rue2.text();
    f.CER_EntCP_Et_Commune = ville(societe.PS_Adr);
}

void readEtablissement(F_CERFA2483& f, bool dejaSaisie)
{
    const auto etablissements = openFile<F_ETA>();
    if (!ChercheEtablissement(etablissements, parametresSociete().ET_Etablissement))
        return;
    const F_ETA& e = *etablissements;
    if (!dejaSaisie) {
        f.CER_IdentificationDest = e.ET_Intitule.text();
        f.CER_DestAdresse1 = e.ET_Adr.Rue1.text();
        f.CER_DestAdresse2 = e.ET_Adr.Rue2.text();
        f.CER_DestCP_Et_Commune = ville(e.ET_Adr);
        f.CER_SIREN = e.ET_SIREN.text();
        f.CER_NIC = e.ET_NIC.text();
        f.CER_CodeAPE = e.ET_APE.text();
        f.CER_CodeNAF2008 = e.ET_CodeNAF2008.text();
    }
    if (f.CER_NomEntreprise.isBlank()) {
        const F_PSC& societe = parametresSociete();
        const auto& siege = societe.PS_Adr.Commune.isBlank() ? e.ET_Adr : societe.PS_Adr;
        f.CER_NomEntreprise = societe.PS_Raison.text();
        f.CER_EntAdresse1 = siege.Rue1.text();
        f.CER_EntAdresse2 = siege.Rue2.text();
        f.CER_EntCP_Et_Commune = ville(siege);
    }
    f.CER_Paiement_A = e.ET_Adr.Commune.text();
    const QString ancienne = (e.ZR_ET_Fil3.Rue1.text() + ' ' + e.ZR_ET_Fil3.Rue2.text()).trimmed();
    if (!ancienne.isEmpty()) {
        f.CER_Modifications1 = e.ET_Intitule.text();
        f.CER_Modifications2 = ancienne;
        f.CER_Modifications3 = ville(e.ZR_ET_Fil3);
    }
    const QString nic = e.ZR_ET_Filler2.text().trimmed();
    if (!nic.isEmpty())
        f.CER_Modifications3 = f.CER_Modifications3.isEmpty()
                                   ? "NIC : " + nic
                                   : f.CER_Modifications3.text() + " - NIC : " + nic;
}

// A new one, with the identity that was entered for the last one.
F_CERFA2483 avecIdentiteDe(const F_CERFA2483& saisie)
{
    F_CERFA2483 fiche;
    // It comes first in the record, up to the average headcount.
    const auto bytes = [](const F_CERFA2483& f) { return reinterpret_cast<const Byte*>(&f); };
    std::copy(bytes(saisie), reinterpret_cast<const Byte*>(&saisie.CER_NbSalariesMensuelMoyen),
              reinterpret_cast<Byte*>(&fiche));
    fiche.NoEnreg = 0;
    return fiche;
}

} // namespace

bool TForm2483::Calcule(const Periode& periode, const Filtre& filtre,
                        const std::function<bool()>& avance)
{
    const ReadGuard reads;
    const bool dejaSaisie = Consulte();
    fiche = avecIdentiteDe(fiche);
    derivees = {};
    fiche.CER_DateDebut = periode.debut;
    fiche.CER_DateFin = periode.fin;
    fiche.CER_Annee = Int16(DateDepuisJour(periode.debut).annee);
    nonDeclares.clear();
    sansBulletin = 0;

    PaieDeclaree paie(fiche, periode);
    if (!paie.readParametres())
        return false;
    FormationsDeclarees formations(fiche, periode);
    formations.read(filtre, nonDeclares);
    readEntreprise(fiche);
    readEtablissement(fiche, dejaSaisie);
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        paie.addSalarie(salarie, formations);
        if (!avance())
            return false;
    }
    if (reads.failed())
        return false;
    paie.addIntermittents();
    sansBulletin = paie.sansBulletin();
    for (const auto champ : calcules)
        fiche.*champ = arrondi(fiche.*champ);
    fiche.CER_TxParticipationDevForm = 1.6;
    fiche.CER_TxParticipationCIF = 0.2;
    fiche.CER_TxParticipationProfDIF = 0.5;
    fiche.CER_Paiement_Le = DonneDateDuJour();
    CalculeTotaux();
    CalculeMontants(true);
    return true;
}

bool TForm2483::Consulte()
{
    const auto fichier = openFile<F_CERFA2483>();
    const bool lue = hasRecord(SPREMIERE(fichier, 0));
    fiche = *fichier;
    CalculeTotaux();
    CalculeMontants(false);
    return lue;
}

bool TForm2483::Enregistre() const
{
    const auto fichier = openFile<F_CERFA2483>();
    Transaction transaction;
    for (const F_CERFA2483& ancienne : records(fichier, 0)) {
        static_cast<void>(ancienne);
        if (!written(SDETRUIRE(fichier)))
            return false;
    }
    *fichier = fiche;
    fichier->NoEnreg = 0;
    return written(SCREER(fichier)) && transaction.commit();
}

void TForm2483::CalculeTotaux()
{
    derivees.hommes = int(somme(fiche, hommes));
    derivees.femmes = int(somme(fiche, femmes));
    derivees.hommesFormes = int(somme(fiche, hommesFormes));
    derivees.femmesFormees = int(somme(fiche, femmesFormees));
    derivees.heures = somme(fiche, heures);
    derivees.salariesDIF = int(somme(fiche, salariesDIF));
    derivees.heuresDIF = somme(fiche, heuresDIF);
    derivees.heuresOuvertesDIF = somme(fiche, heuresOuvertes);
}

void TForm2483::CalculeMontants(bool recalculeExterne)
{
    F_CERFA2483& f = fiche;
    Derivees& d = derivees;
    const double masse = f.CER_MontantDesSalarairesVerses;
    d.cifDu = arrondi(masse * f.CER_TxParticipationCIF / 100);
    d.soldeCIF = d.cifDu - f.CER_VersementsOrganismeCIF;
    d.profDu = arrondi(masse * f.CER_TxParticipationProfDIF / 100);
    d.soldeProf = d.profDu - f.CER_VersementsOrganismeProfDIF;
    d.report2 = f.CER_ExcedentReport_2a - f.CER_ExcedentReport_3c;
    d.report3 = f.CER_ExcedentReport_2b - f.CER_ExcedentReport_3d;
    d.reports = d.report2 + d.report3 + f.CER_ExcedentReport_4e;
    d.participationDue = arrondi(masse * f.CER_TxParticipationDevForm / 100);
    if (recalculeExterne)
        f.CER_TotalDepensesFormationExt =
            f.CER_ConventionFormation + f.CER_ConventionBilanCompetence + f.CER_ConventionVAE;
    d.versementsOrganismes = f.CER_VersementsOrganismeCIF + f.CER_VersementsOrganismeProfDIF;
    d.depenses = f.CER_DepensesFormationInterne + f.CER_TotalDepensesFormationExt +
                 f.CER_RemunerationBeneficiaires + f.CER_AllocationsFormationDIF +
                 d.versementsOrganismes + f.CER_VersementsCompOrgCIFDIF +
                 f.CER_AutresVersementsOrganisme + f.CER_AutresVersementsDepenses -
                 f.CER_SubventionsPubliques;
    d.excedent = std::max(d.depenses - d.participationDue, 0.0);
    d.insuffisance = std::max(d.participationDue - d.depenses, 0.0);
    d.insuffisanceApresReport = std::max(d.insuffisance - d.reports, 0.0);
    d.cddDu = arrondi(f.CER_SalairesDesCDD / 100);
    d.soldeCDD = d.cddDu - f.CER_VersementsOrganismeCIFCDD;
    d.majoration = f.CER_Attestation951_8 == 2 ? arrondi(d.participationDue / 2) : 0;
    d.sousTotalTresor = d.soldeCIF + d.insuffisanceApresReport + 2 * d.soldeCDD;
    d.totalTresor = d.soldeProf + f.CER_VersementRegul3112 + d.majoration + d.sousTotalTresor +
                    f.CER_InsuffDeVrsmtAuFdsParitSPP;
}

QStringList TForm2483::manquants() const
{
    const bool vides[] = {fiche.CER_Annee == 0 || fiche.CER_DateDebut == 0 ||
                              fiche.CER_DateFin == 0,
                          fiche.CER_NomEntreprise.isBlank(),
                          fiche.CER_EntCP_Et_Commune.isBlank(),
                          fiche.CER_IdentificationDest.isBlank(),
                          fiche.CER_DestCP_Et_Commune.isBlank(),
                          fiche.CER_SIE.isBlank(),
                          fiche.CER_SIREN.isBlank(),
                          fiche.CER_NIC.isBlank(),
                          fiche.CER_CodeAPE.isBlank(),
                          fiche.CER_CodeNAF2008.isBlank()};
    const QStringList noms = programText(u"FOR006").split(';');
    QStringList manquants;
    for (int rang = 0; rang < std::ssize(vides); ++rang) {
        if (vides[rang])
            manquants << noms.value(rang);
    }
    return manquants;
}

} // namespace ravo
