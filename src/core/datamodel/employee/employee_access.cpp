#include "core/datamodel/employee/employee_access.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/employee/employee_audit.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/trace.h"

namespace ravo {

std::function<void(TBaseF&, int, ChangementSalarie)> CrochetSalarieEcrit;

namespace {

constexpr int maxEmployeeNumber = 65535;

// A batch may hold the two records in two sets of one owner.
File<F_SAL> employeeFile(const TBaseF& set)
{
    const bool elsewhere = set.owner() && !set.holds(F_SAL::table().number());
    return elsewhere ? OFIC_DonneFichier<F_SAL>(*set.owner()) : set.file<F_SAL>();
}

void traceAccess(const char* operation, const TBaseF& set, Status status, int numero)
{
    if (!TraceActive())
        return;
    DEBUGW_EcritTraceEntiers(QStringLiteral("NUMAUTO %1 de %2 Salarié : %3 %4 ")
                                 .arg(operation, currentUserCode(),
                                      set.file<F_RENSSAL>()->SA_Matricule.text(),
                                      employeeFile(set)->SA_Matricule.text()),
                             int(status), numero);
}

bool readPersonnelRecord(TBaseF& set, int numero)
{
    const File<F_RENSSAL> fiche = set.add<F_RENSSAL>();
    if (numero != 0 && fiche) {
        PrepareCleFichePersonnel(fiche, numero);
        const Status status = SCHERCHER(fiche, 1);
        traceAccess(found(status) ? "LIRE_SAL" : "----- ERREUR ----- LIRE_SAL", set, status,
                    numero);
        if (found(status))
            return true;
    }
    *fiche = {};
    return numero == 0;
}

int cumulParts(int mode)
{
    if (mode & LireSal::Cumuls)
        return Class_CumulSalarie::allParts;
    return (mode & LireSal::Acomptes ? Class_CumulSalarie::partAcomptes : 0) |
           (mode & LireSal::Participation ? Class_CumulSalarie::partParticipation : 0);
}

// A screen or a batch that writes what it never declared has a bug.
ResultatEcriture checkSet(const TBaseF& set, int mode)
{
    const auto missing = [](const char* what, ResultatEcriture::Erreur erreur) {
        MessageAvecTrace(QStringLiteral("Erreur de ecrire_Sal_0; %1 non présent!!").arg(what));
        return ResultatEcriture{erreur};
    };
    if (mode & LireSal::Fiche && !employeeFile(set))
        return missing("FP_SAL", ResultatEcriture::Fiche);
    if (mode & LireSal::Fiche && !set.file<F_RENSSAL>())
        return missing("FP_RENSSAL", ResultatEcriture::Fiche);
    if (mode & LireSal::Bulletin && !set.holds(Class_BulletinSalarie::objectNumber))
        return missing("F_BulletinSalarié", ResultatEcriture::Bulletin);
    if (mode & LireSal::Cumuls && !set.holds(Class_CumulSalarie::objectNumber))
        return missing("F_CumulSalarié", ResultatEcriture::Cumuls);
    return {};
}

QString describeEmployee(const TBaseF& set, int numero)
{
    const File<F_RENSSAL> fiche = set.file<F_RENSSAL>();
    if (fiche->SA_Matricule.isEmpty() || (fiche->SA_No_Salarie != numero && numero != 0))
        return QStringLiteral("Salarié n° %1").arg(numero);
    return "Salarié " + matriculeEtNom(fiche);
}

// One attempt to write an employee. Unless it commits, the records of the set get back the numbers
// that they had, so that the attempt can be made again.
class EmployeeWriter {
public:
    explicit EmployeeWriter(TBaseF& set)
        : set_(set), fiche_(set.file<F_RENSSAL>()), transaction_(databaseOf(set.bases()))
    {
    }

    ResultatEcriture write(int numero, int mode)
    {
        if (mode & LireSal::Fiche && !writePersonnelRecord(numero))
            return fail(Echec::FichePersonnel, ResultatEcriture::Fiche, numero);
        if (mode & LireSal::Bulletin && !writeLines(Get_PBulletinSalarie(set_), numero))
            return fail(Echec::Bulletin, ResultatEcriture::Bulletin, numero);
        if (mode & LireSal::Cumuls && !writeLines(Get_PCumulSalarie(set_), numero))
            return fail(Echec::Cumuls, ResultatEcriture::Cumuls, numero);
        if (!transaction_.commit())
            return fail(Echec::Salarie, ResultatEcriture::Fiche, numero);

        if (mode & LireSal::Fiche && CrochetSalarieEcrit)
            CrochetSalarieEcrit(set_, numero, changement_);
        return {};
    }

    ResultatEcriture fail(Echec echec, ResultatEcriture::Erreur erreur, int numero)
    {
        transaction_.rollback();
        reportFailure(set_.bases(), echec, describeEmployee(set_, numero));
        fiche_.setRecordNumber(recordBefore_);
        fiche_->SA_No_Salarie = numberBefore_;
        return {erreur};
    }

private:
    bool writePersonnelRecord(int numero)
    {
        const bool isNew = fiche_.recordNumber() == 0;
        if (isNew || fiche_->SA_No_Salarie == 0)
            fiche_->SA_No_Salarie = numero;

        changement_ = isNew ? ChangementSalarie::Creation : ChangementSalarie::Modification;
        SUIVI_Salarie(set_, changement_);
        const Status status = isNew ? SCREER(fiche_) : SMODIFIER(fiche_);
        traceAccess(isNew ? "ECRIRE_SAL SCreer" : "ECRIRE_SAL SModifier", set_, status, numero);
        return written(status);
    }

    template <typename Table>
    bool writeLines(Table& table, int numero)
    {
        SUIVI_Salarie(set_, table, numero);
        return table.EcrireFichier(numero);
    }

    TBaseF& set_;
    File<F_RENSSAL> fiche_;
    const RecordNumber recordBefore_ = fiche_.recordNumber();
    const int numberBefore_ = fiche_->SA_No_Salarie;
    ChangementSalarie changement_ = ChangementSalarie::Modification;
    Transaction transaction_;
};

bool takeShortRecord(const File<F_SAL>& salarie, const F_RENSSAL& fiche, RecordNumber reservation)
{
    *salarie = {};
    if (reservation != 0 &&
        (!found(readRecord(salarie, reservation)) || salarie->SA_No_Salarie != 0))
        return false;
    salarie->ZR_SA_FlagInfosGenerales = 0;
    CopieFichePersonnelVersSalarie(salarie, fiche);
    return reservation != 0 || written(SCREER(salarie));
}

template <typename Table>
bool deleteLines(Table& table, int numero)
{
    if (!table.LireFichier(numero))
        return false;
    table.Raz();
    return table.EcrireFichier(numero);
}

} // namespace

bool LIRE_SAL(TBaseF& set, int numero, int mode)
{
    const bool present = !(mode & LireSal::Fiche) || readPersonnelRecord(set, numero);
    const bool unreadable = !present && set.file<F_RENSSAL>().status() == Status::Failed;
    bool linesRead = true;
    if (mode & LireSal::Bulletin)
        linesRead &= Get_PBulletinSalarie(set).LireFichier(numero);
    if (const int parts = cumulParts(mode))
        linesRead &= Get_PCumulSalarie(set).LireFichier(numero, parts);

    if (unreadable || !linesRead)
        FixeStatutFichier(Status::Failed);
    else
        FixeStatutFichier(present ? Status::Done : Status::None);
    return present && linesRead;
}

ResultatEcriture ecrire_Sal_0(TBaseF& set, int numero, int mode)
{
    if (numero == 0) {
        reportFailure(set.bases(), Echec::NumeroNul);
        return {ResultatEcriture::Numero};
    }
    if (const ResultatEcriture ready = checkSet(set, mode); !ready)
        return ready;
    return EmployeeWriter(set).write(numero, mode);
}

ResultatEcriture createSalarie(TBaseF& set, int mode, RecordNumber reservation)
{
    mode |= LireSal::Fiche;
    const File<F_SAL> salarie = employeeFile(set) ? employeeFile(set) : set.add<F_SAL>();
    const File<F_RENSSAL> fiche = set.add<F_RENSSAL>();
    // The lines may be those of the employee whom the new one is a copy of.
    if (mode & LireSal::Bulletin)
        Get_PBulletinSalarie(set).markAllModified();
    if (mode & LireSal::Cumuls)
        Get_PCumulSalarie(set).markAllModified();

    fiche.setRecordNumber(0);
    fiche->SA_No_Salarie = 0;

    EmployeeWriter writer(set);
    if (!takeShortRecord(salarie, fiche, reservation))
        return writer.fail(Echec::Salarie, ResultatEcriture::Fiche, 0);
    const int numero = DonneCompteurNumeroSalarie(salarie);
    if (numero == 0)
        return writer.fail(Echec::NumerosEpuises, ResultatEcriture::Numero, 0);
    salarie->SA_No_Salarie = numero;
    if (!written(SMODIFIER(salarie)))
        return writer.fail(Echec::Salarie, ResultatEcriture::Fiche, 0);
    return writer.write(numero, mode);
}

ResultatEcriture saveSalarie(TBaseF& set, int mode)
{
    mode |= LireSal::Fiche;
    if (const ResultatEcriture ready = checkSet(set, mode); !ready)
        return ready;
    const File<F_SAL> salarie = employeeFile(set);
    const File<F_RENSSAL> fiche = set.file<F_RENSSAL>();
    const int numero = salarie->SA_No_Salarie;

    EmployeeWriter writer(set);
    if (numero == 0 || salarie.recordNumber() == 0)
        return writer.fail(Echec::NumeroNul, ResultatEcriture::Numero, 0);
    if (fiche->SA_No_Salarie != numero)
        return writer.fail(Echec::Salarie, ResultatEcriture::Fiche, numero);
    CopieFichePersonnelVersSalarie(salarie, fiche);
    if (!written(SMODIFIER(salarie)))
        return writer.fail(Echec::Salarie, ResultatEcriture::Fiche, numero);
    return writer.write(numero, mode);
}

bool detruire_Sal_0(TBaseF& set, int numero)
{
    Transaction transaction(databaseOf(set.bases()));
    const bool present = numero != 0 && readPersonnelRecord(set, numero);
    DEBUGW_EcritTraceEntiers(
        QStringLiteral("NUMAUTO %1 de %2 NumSalarie : ")
            .arg(present ? "Detruire_Sal OK" : "----- ERREUR ----- Detruire_Sal PAS OK",
                 currentUserCode()),
        numero);
    if (present) {
        SUIVI_Salarie(set, ChangementSalarie::Suppression);
        if (!written(SDETRUIRE(set.file<F_RENSSAL>())))
            return false;
    }
    if (!deleteLines(Get_PBulletinSalarie(set), numero) ||
        !deleteLines(Get_PCumulSalarie(set), numero) || !transaction.commit())
        return false;

    if (CrochetSalarieEcrit)
        CrochetSalarieEcrit(set, numero, ChangementSalarie::Suppression);
    return true;
}

Status ChercheSalarie(const File<F_SAL>& salaries, const QString& matricule)
{
    PrepareCleSalarie(salaries, matricule);
    return SCHERCHER(salaries, 1);
}

int DonneCompteurNumeroSalarie(F_SAL& salarie)
{
    if (salarie.SA_CompteurNumero == 0)
        salarie.SA_CompteurNumero = std::int32_t(RecordNumber(salarie.NoEnreg));
    const int compteur = salarie.SA_CompteurNumero;
    return compteur > 0 && compteur <= maxEmployeeNumber ? compteur : 0;
}

void CopieFichePersonnelVersSalarie(F_SAL& salarie, const F_RENSSAL& fiche)
{
    salarie.SA_Matricule = fiche.SA_Matricule;
    salarie.SA_Civilite = fiche.FP_Identite_.Civilite;
    salarie.SA_Nom = fiche.FP_Identite_.Nom;
    salarie.SA_Prenom = fiche.FP_Identite_.Prenom;
    salarie.SA_Confidentialite = fiche.FP_Identite_.Confidentialite;

    salarie.OR_Departement = fiche.FP_Affectation_.Departement;
    salarie.OR_Service = fiche.FP_Affectation_.Service;
    salarie.OR_Unite = fiche.FP_Affectation_.Unite;
    salarie.OR_Categorie = fiche.FP_Affectation_.Categorie;
    salarie.ET_Etablissement = fiche.FP_Etab_.Code;
    salarie.SA_MiseEnSommeil = fiche.FP_Etab_.MiseEnSommeil;
    salarie.PCC_poste = fiche.PCC_Poste;
    salarie.SA_NiveauHierarchique = fiche.FP_NiveauHierarchique;
    salarie.SA_MatriculeSuperieurHie = fiche.FP_MatriculeSuperieurHie;

    salarie.SA_EtatPaieComplementaire = fiche.FP_EtatPaieComplementaire;
    salarie.SA_Etat_Paie = fiche.FP_Salaire_.EtaPaie;
    salarie.SA_Cloture = fiche.FP_Salaire_.Clot;
    salarie.SA_DateDePaie = fiche.FP_Salaire_.DateDePaie;
    salarie.SA_DateDeCloture = fiche.FP_Salaire_.DateDeCloture;
    salarie.SA_Bulletin = fiche.FP_Salaire_.BulletinModele;
}

QString DonneNomFichierPhoto(const F_SAL& salarie)
{
    return QStringLiteral("%1PHOTO/%2%3.BMP")
        .arg(DonneRepertoireSociete(), PrefixeProgramme())
        .arg(salarie.SA_No_Salarie.get());
}

} // namespace ravo
