#include "core/maintenance/old-version/old_import.h"

#include "core/database/company/bases.h"
#include "core/database/own-format/own_files.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_CST.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/old-version/own_format_company.h"
#include "core/maintenance/old-version/raw_company.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/period_totals.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"

#include <QFile>
#include <QTemporaryDir>

namespace ravo {
namespace {

enum Message { Reprise = 8410, Incomplete, Echouee, Arretee };

IdentiteAncienne identiteDesFichiers(const SocieteAncienne& societe)
{
    const QTemporaryDir travail;
    const QString copie = travail.filePath("SOCIETE");
    const RecordFile fichier;
    IdentiteAncienne identite;
    if (!QFile::copy(DossierAncien{societe.dossier, societe.prefixe, societe.code}.chemin("00"),
                     copie) ||
        !QFile::setPermissions(copie, QFile::ReadOwner | QFile::WriteOwner) ||
        !opened(SOUVRIRREPARER(fichier, copie, true)) || !hasRecord(SPREMIERE(fichier, 0)))
        return identite;
    F_PSC psc;
    std::memcpy(reinterpret_cast<char*>(&psc), fichier.buffer().data(),
                std::min(sizeof psc, fichier.buffer().size()));
    const int version = VER_X_NumeroVersion(psc.PS_NoVersion);
    const bool connue = version > 0 && version <= VER_X_NumeroVersion(VersionProgramme.toString());
    identite.etat = connue ? IdentiteAncienne::Lue : IdentiteAncienne::AutreVersion;
    identite.raison = psc.PS_Raison;
    identite.motPasse = psc.PS_MotPasse.text().trimmed();
    return identite;
}

IdentiteAncienne identiteBrute(const SocieteAncienne& societe)
{
    IdentiteAncienne identite;
    const auto entete = readEntete(societe);
    if (!entete)
        return identite;
    const QString version = entete->zone.texte(194, 6);
    const bool connue = version == "1/85" || version == "1/80";
    identite.etat = connue ? IdentiteAncienne::Lue : IdentiteAncienne::AutreVersion;
    identite.raison = entete->zone.texte(0, 50);
    identite.motPasse = entete->zone.chaine(410).trimmed();
    identite.salaries = entete->nombre(4);
    return identite;
}

// The codes of the hours got a digit when the program changed its name.
bool renommeConstantesDHeures(const QString& prefixe)
{
    if (prefixe == PrefixeProgramme())
        return true;
    return upgrade::each<F_CST>([](F_CST& constante) {
        if (constante.CT_TypeCst == ConstanteCumul && constante.CT_Operande1 >= 90 &&
            constante.CT_Operande1 <= 109)
            constante.CT_Code =
                QString::fromLatin1(constante.CT_Code.bytes()).chopped(1).insert(2, '0');
    });
}

// Totals that are not those of the closed payslips. The user may mend them in the verification of
// cumuls.
void noteEcartsDesCumuls()
{
    FileOwner fichiers;
    fichiers.files().add<F_SAL>();
    fichiers.files().add<F_RENSSAL>();
    DonneesDePaie donnees;
    SalarieEnPaie salarie(fichiers, donnees);
    for (const RecordNumber numero : upgrade::recordNumbers(salarie.salarie, 1)) {
        if (!found(readRecord(salarie.salarie, numero)) || !salarie.read())
            continue;
        for (const EcartDeCumul& ecart : VERIFCUM_ChercheEcarts(salarie))
            journalMiseAJour().note(QString("Salarié %1, %2 : %3 au lieu de %4")
                                        .arg(salarie.salarie->SA_Matricule.text().trimmed())
                                        .arg(ecart.libelle)
                                        .arg(ecart.enregistre, 0, 'f', 2)
                                        .arg(ecart.historique, 0, 'f', 2));
    }
}

bool takeOverFichiers(const SocieteAncienne& societe)
{
    constexpr int cumulsVerifies = 61;
    const DossierAncien ancien{societe.dossier, societe.prefixe, societe.code};
    Transaction transaction;
    if (!VER_ConvertitBase(ancien))
        return false;
    const int version = VER_X_NumeroVersion(upgrade::premier<F_PSC>().PS_NoVersion);
    if (!renommeConstantesDHeures(societe.prefixe) || !VER_X_ConvertitDonnees(version) ||
        !VER_CopieDossiers(ancien))
        return false;
    if (version < cumulsVerifies)
        noteEcartsDesCumuls();
    return transaction.commit();
}

bool takeOverFichiersBruts(const SocieteAncienne& societe, const IdentiteAncienne& identite)
{
    const auto entete = readEntete(societe);
    Transaction transaction;
    return entete && PRGROOT_InitialiseNouvelleSociete(identite.raison) &&
           importeSocieteBrute(societe, *entete) &&
           (identite.motPasse.isEmpty() ||
            SocieteCourante->DonnePSC().FixeMotPasse(identite.motPasse)) &&
           transaction.commit();
}

// A plan has no cumuls, but the steps of companies check their number.
bool putCumuls(int version)
{
    return upgrade::each<F_PAI>([=](F_PAI& paie) {
        paie.PP_MaxiCumul = version < 83 ? 100 : version < 85 ? 120 : 160;
        paie.PP_MaxiCumul2 = version < 83 ? 5 : 20;
    });
}

// The first plans had next to no payroll parameters.
bool completeParametres()
{
    Class_PAI paie;
    paie.Charge();
    return paie->PP_.Masque[0].Longueur != 0 || paie.ValeursParDefaut(ModeDefauts::Creation);
}

} // namespace

IdentiteAncienne MOULV3_Identite(const SocieteAncienne& societe, FormatAncien format)
{
    return format == FormatAncien::Fichiers ? identiteDesFichiers(societe) : identiteBrute(societe);
}

bool MOULV3_ImporteAncienneVersion(const SocieteAncienne& societe, FormatAncien format,
                                   const QString& path)
{
    journalMiseAJour() = {};
    const IdentiteAncienne identite = MOULV3_Identite(societe, format);
    if (!createBases(nullptr, path))
        return false;
    const bool sansRestes = ecarteAnciensDossiers(path);
    const bool reprise = sansRestes && [&] {
        const Sablier sablier;
        return openBases(nullptr, path) &&
               (format == FormatAncien::Fichiers ? takeOverFichiers(societe)
                                                 : takeOverFichiersBruts(societe, identite));
    }();
    closeCompany();
    if (!reprise && sansRestes && !deleteSociete(path))
        bip_erreur();
    const QString journal = fileNameOf(journalMiseAJour().ecris(path, identite.raison));
    const Message issue =
        journal.isEmpty() ? (reprise ? Reprise : Arretee) : (reprise ? Incomplete : Echouee);
    MAIN_AfficheMessage(Boite::Information, issue, journal);
    return reprise;
}

bool MOULV3_ReprendPlan(const DossierAncien& ancien, int version, const QString& titre,
                        const QString& path)
{
    if (!createBases(nullptr, path))
        return false;
    const bool repris = [&] {
        if (!openBases(nullptr, path))
            return false;
        Transaction transaction;
        return VER_ConvertitBase(ancien, version) &&
               upgrade::each<F_PSC>([&](F_PSC& psc) { psc.PS_Raison = titre; }) &&
               putCumuls(version) && VER_X_ConvertitDonnees(version) && completeParametres() &&
               transaction.commit();
    }();
    closeCompany();
    return repris;
}

} // namespace ravo
