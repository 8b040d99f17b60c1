#include "core/payroll/skills/interviews.h"

#include "core/database/company/bases.h"
#include "core/database/record_edit.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/links/marked_records.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/skills/posts.h"
#include "core/payroll/training/wishes.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

enum Bit { Ajoute = 0, Retire = 1 };

template <typename Keep>
std::vector<F_ENTREVAL> entretiens(const QString& matricule, Keep keep)
{
    std::vector<F_ENTREVAL> siens;
    const auto fichier = openFile<F_ENTREVAL>();
    PrepareCleEntretien(*fichier, matricule, Jour31Decembre1979);
    for (const F_ENTREVAL& entretien : recordsOf(fichier, 1, &F_ENTREVAL::SA_Matricule)) {
        if (keep(entretien))
            siens.push_back(entretien);
    }
    return siens;
}

// Confirms what the edit marked, or undoes it.
bool regleMarques(int numero, bool confirme)
{
    return reglePiecesJointes(documentsDeLEntretien, numero, confirme) &&
           regleCompetencesDemandees(numero, confirme);
}

// The day that it gives to the employee's last professional interview; 0 for another one.
DayNumber jourProfessionnel(const F_ENTREVAL& entretien)
{
    return entretien.ECC_EntretienProfessionnel ? DayNumber(entretien.ECC_DateEntretien) : 0;
}

bool readFiche(const File<F_RENSSAL>& personnel, int numero)
{
    PrepareCleFichePersonnel(*personnel, numero);
    return found(SCHERCHER(personnel, 1));
}

// A later day moves that of his last one. When the interview that gave it changes or goes, the
// latest of the others gives it.
bool followDernierEntretien(const F_ENTREVAL& entretien, DayNumber avant, DayNumber apres)
{
    if (avant == apres)
        return true;
    const auto salaries = openFile<F_SAL>();
    const auto personnel = openFile<F_RENSSAL>();
    if (!found(ChercheSalarie(salaries, entretien.SA_Matricule)) ||
        !readFiche(personnel, salaries->SA_No_Salarie))
        return false;
    DayNumber dernier = personnel->FP_DIF_.DIFDernierEntProf;
    if (avant != 0 && dernier == avant) {
        dernier = 0;
        for (const F_ENTREVAL& autre : entretiensDe(entretien.SA_Matricule)) {
            if (autre.NoEnreg != entretien.NoEnreg && jourProfessionnel(autre) != 0)
                dernier = jourProfessionnel(autre); // they come by date
        }
    }
    if (apres != 0 && (dernier == 0 || isBefore(dernier, apres)))
        dernier = apres;
    if (dernier == personnel->FP_DIF_.DIFDernierEntProf)
        return true;
    personnel->FP_DIF_.DIFDernierEntProf = dernier;
    return written(SMODIFIER(personnel));
}

bool isStillThere(const F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart == 0 || !isBefore(depart, DonneDateDuJour());
}

// Whoever holds the post above his, or else the superior that his own record names.
QString responsableDe(const F_SAL& salarie)
{
    if (const auto sien = readPoste(GenrePoste::Poste, salarie.PCC_poste)) {
        const std::vector<F_RENSSAL> titulaires = titulairesDuPoste(sien->PCC_CodePere);
        if (!titulaires.empty())
            return titulaires.front().SA_Matricule;
    }
    const auto salaries = openFile<F_SAL>();
    const auto personnel = openFile<F_RENSSAL>();
    if (!readFiche(personnel, salarie.SA_No_Salarie))
        return {};
    const QString superieur = personnel->FP_MatriculeSuperieurHie;
    const bool there = !superieur.trimmed().isEmpty() &&
                       found(ChercheSalarie(salaries, superieur)) &&
                       readFiche(personnel, salaries->SA_No_Salarie) && isStillThere(personnel);
    return there ? superieur : QString();
}

QString statutDemande()
{
    return codeGRHComplet(TypeTableGRH::StatutSouhait, "DEM");
}

// Saves the wish. Its first status is the request itself, which had the date `avant`.
bool changeSouhait(const File<F_SOUHAIT>& souhaits, DayNumber avant)
{
    if (!written(SMODIFIER(souhaits)))
        return false;
    const auto statuts = openFile<F_SOUHAITHISTOSTATUTS>();
    for (const F_SOUHAITHISTOSTATUTS& statut : statutsDe(*souhaits)) {
        if (statut.SHS_CodeStatut != statutDemande() || statut.SHS_DateAffectation != avant)
            continue;
        if (!readAt(statuts, statut.NoEnreg))
            return false;
        statuts->SHS_DateAffectation = souhaits->SO_DateDemande;
        return written(SMODIFIER(statuts));
    }
    return true;
}

// Whatever was asked at the interview has its date, unless another one was typed.
bool followDateDesDemandes(int entretien, const std::set<DayNumber>& avant, DayNumber apres)
{
    const auto follow = [&](Day& date) {
        const bool follows = date != apres && avant.contains(date);
        if (follows)
            date = apres;
        return follows;
    };
    const auto demandes = openFile<F_COMPETENCESDEMANDEES>();
    const auto souhaits = openFile<F_SOUHAIT>();
    for (const F_COMPETENCESDEMANDEES& demande : competencesDemandeesA(entretien, false)) {
        if (!readAt(demandes, demande.NoEnreg))
            return false;
        if (follow(demandes->CD_DateDemande) && !written(SMODIFIER(demandes)))
            return false;
        if (!ChercheSouhaitLie(souhaits, demande))
            continue;
        const DayNumber demandeLe = souhaits->SO_DateDemande;
        if (follow(souhaits->SO_DateDemande) && !changeSouhait(souhaits, demandeLe))
            return false;
    }
    return true;
}

F_SOUHAIT souhaitSelon(const F_COMPETENCESDEMANDEES& demande, const QString& matricule)
{
    F_SOUHAIT souhait;
    souhait.SO_CompDemandeeLiee = demande.CD_CompteurCompDemandee;
    souhait.SA_Matricule = matricule;
    souhait.SO_AInitiativeDe = demande.CD_AInitiativeDe;
    souhait.SO_DateDemande = demande.CD_DateDemande;
    souhait.ST_Stage = demande.ST_Stage;
    souhait.TG_ThemeSouhait = demande.TG_Theme;
    souhait.TG_DomaineSouhait = demande.TG_Domaine;
    souhait.TG_Objectif = demande.TG_Objectif;
    souhait.SO_Justificatif1 = demande.CD_Justificatif1;
    souhait.SO_Justificatif2 = demande.CD_Justificatif2;
    // Confirmed with its request.
    souhait.ZR_SO_FlagInfosGenerales = demande.ZR_CD_FlagInfosGenerales & 1 << Ajoute;
    const auto stages = openFile<F_STAGE>();
    PrepareCleStage(*stages, demande.ST_Stage);
    if (!demande.ST_Stage.isBlank() && found(SCHERCHER(stages, 1))) {
        souhait.SO_TypeDAction = stages->ST_TypeDAction;
        souhait.SO_ClassificationAF = stages->ST_ClassificationAF;
    }
    return souhait;
}

bool createSouhait(const F_COMPETENCESDEMANDEES& demande, const QString& matricule)
{
    const auto souhaits = openFile<F_SOUHAIT>();
    *souhaits = souhaitSelon(demande, matricule);
    if (!written(SCREER(souhaits)))
        return false;

    const auto statuts = openFile<F_SOUHAITHISTOSTATUTS>();
    SVIDER(statuts);
    statuts->SO_IdSouhait = souhaits->IdSouhait;
    statuts->SHS_CodeStatut = statutDemande();
    statuts->SHS_DateAffectation = demande.CD_DateDemande;
    return written(SCREER(statuts));
}

} // namespace

std::vector<F_ENTREVAL> entretiensDe(const QString& matricule)
{
    return entretiens(matricule, [](const F_ENTREVAL& entretien) {
        return !(entretien.ZR_ECC_InfosGenerales & entretienProvisoire);
    });
}

std::vector<F_COMPETENCESDEMANDEES> competencesDemandeesA(int entretien, bool enregistrees)
{
    const int ecartees = enregistrees ? Ajoute : Retire;
    std::vector<F_COMPETENCESDEMANDEES> demandees;
    const auto demandes = openFile<F_COMPETENCESDEMANDEES>();
    PrepareCleCompetenceDemandee(*demandes, entretien, {});
    for (const F_COMPETENCESDEMANDEES& demande :
         recordsOf(demandes, 1, &F_COMPETENCESDEMANDEES::ECC_CompteurEntretien)) {
        if (!(demande.ZR_CD_FlagInfosGenerales >> ecartees & 1))
            demandees.push_back(demande);
    }
    return demandees;
}

F_ENTREVAL entretienPropose(const F_SAL& salarie)
{
    F_ENTREVAL entretien;
    entretien.SA_Matricule = salarie.SA_Matricule;
    entretien.ECC_Poste = salarie.PCC_poste;
    entretien.ECC_DateEntretien = DonneDateDuJour();
    entretien.ECC_MatriculeManager = responsableDe(salarie);
    entretien.ECC_AppreciationManager = sansAppreciation;
    entretien.ECC_AppreciationCollaborateur = sansAppreciation;
    return entretien;
}

bool commenceEntretien(F_ENTREVAL& entretien, const F_SAL& salarie)
{
    entretien = entretienPropose(salarie);
    entretien.ZR_ECC_InfosGenerales = entretienProvisoire;
    const auto fichier = openFile<F_ENTREVAL>();
    *fichier = entretien;
    if (!written(SCREER(fichier)))
        return false;
    entretien = *fichier;
    return true;
}

bool validateEntretien(F_ENTREVAL& entretien, std::set<DayNumber> dates)
{
    const auto fichier = openFile<F_ENTREVAL>();
    Transaction transaction;
    if (!regleMarques(entretien.ECC_CompteurNumero, true) || !readAt(fichier, entretien.NoEnreg))
        return false;
    const DayNumber avant = fichier->ZR_ECC_InfosGenerales & entretienProvisoire
                                ? DayNumber(0)
                                : jourProfessionnel(*fichier);
    dates.insert(fichier->ECC_DateEntretien);
    *fichier = entretien;
    fichier->ZR_ECC_InfosGenerales &= Byte(~entretienProvisoire);
    if (!written(SMODIFIER(fichier)) ||
        !followDateDesDemandes(entretien.ECC_CompteurNumero, dates, entretien.ECC_DateEntretien) ||
        !followDernierEntretien(entretien, avant, jourProfessionnel(entretien)) ||
        !transaction.commit())
        return false;
    entretien.ZR_ECC_InfosGenerales &= Byte(~entretienProvisoire);
    return true;
}

bool followEntretien(const F_ENTREVAL& entretien, const F_ENTREVAL& avant)
{
    return followDernierEntretien(entretien, jourProfessionnel(avant),
                                  jourProfessionnel(entretien));
}

bool abandonEntretien(const F_ENTREVAL& entretien)
{
    const auto fichier = openFile<F_ENTREVAL>();
    Transaction transaction;
    if (!regleMarques(entretien.ECC_CompteurNumero, false))
        return false;
    if (readAt(fichier, entretien.NoEnreg) &&
        fichier->ZR_ECC_InfosGenerales & entretienProvisoire &&
        !(deleteLiensDeLEntretien(entretien) && readAt(fichier, entretien.NoEnreg) &&
          written(SDETRUIRE(fichier))))
        return false;
    return transaction.commit();
}

bool deleteLiensDeLEntretien(const F_ENTREVAL& entretien)
{
    Transaction transaction;
    const bool provisoire = entretien.ZR_ECC_InfosGenerales & entretienProvisoire;
    return deleteDependances(entretien) &&
           (provisoire || followDernierEntretien(entretien, jourProfessionnel(entretien), 0)) &&
           transaction.commit();
}

bool nettoieEntretiens(const QString& matricule)
{
    return std::ranges::all_of(entretiens(matricule, [](const F_ENTREVAL&) { return true; }),
                               abandonEntretien);
}

bool accordeSouhait(const F_COMPETENCESDEMANDEES& demande, const QString& matricule,
                    const F_COMPETENCESDEMANDEES& avant)
{
    const auto souhaits = openFile<F_SOUHAIT>();
    const bool existe = ChercheSouhaitLie(souhaits, demande);
    if (!demande.CD_BesoinFormation)
        return !existe || deleteAvecDependances(souhaits);
    if (ChercheParticipantLie(openFile<F_PARTICIPANT>(), demande))
        return true;
    Transaction transaction;
    if (existe) {
        const DayNumber demandeLe = souhaits->SO_DateDemande;
        F_SOUHAIT selon = souhaitSelon(demande, matricule);
        selon.NoEnreg = souhaits->NoEnreg;
        *souhaits = withChanges(selon, souhaitSelon(avant, matricule), *souhaits);
        return changeSouhait(souhaits, demandeLe) && transaction.commit();
    }
    return createSouhait(demande, matricule) && transaction.commit();
}

bool removeCompetenceDemandee(const F_COMPETENCESDEMANDEES& demande)
{
    const auto demandes = openFile<F_COMPETENCESDEMANDEES>();
    Transaction transaction;
    if (!readAt(demandes, demande.NoEnreg))
        return false;
    if (demandes->ZR_CD_FlagInfosGenerales >> Ajoute & 1) {
        if (!deleteAvecDependances(demandes))
            return false;
    } else {
        demandes->ZR_CD_FlagInfosGenerales |= 1 << Retire;
        if (!written(SMODIFIER(demandes)))
            return false;
    }
    return transaction.commit();
}

} // namespace ravo
