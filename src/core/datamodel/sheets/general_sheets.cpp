// The cached general records of training, working time and skills.
#include "core/datamodel/sheets/general_sheets.h"

#include "core/runtime/dates.h"

namespace ravo {
namespace {

// The stored requests that read each record on a server.
constexpr int requeteCompetences = 301;
constexpr int requeteFormation = 305;
constexpr int requeteTemps = 307;

void setTrainingDefaults(F_PARFOR_PG& record, int annee)
{
    constexpr int codeLength = 4;
    auto& formation = record.PF_.FORM_;
    formation.EnCours = annee;
    formation.DebutExercice = JourDepuisDate(1, 1, annee);
    formation.FinExercice = JourDepuisDate(31, 12, annee);
    formation.DerCloture = 0;
    formation.FormatCodeStage = formation.FormatCodeFormation = QString(codeLength, u'A');
    formation.LongueurCodeStage = formation.LongueurCodeFormation = codeLength;
    formation.CadrageCodeStage = formation.CadrageCodeFormation = 0;
    formation.CodeStage_numerique = formation.CodeForm_numerique = ' ';
    formation.CodeStage_alphabetique = formation.CodeForm_alphabetique = ' ';
    formation.CodeStage_alphanumerique = formation.CodeForm_alphanumerique = ' ';
    formation.StatutAbsence = 1;
}

void replaceFirstPosition(TMasqueCode& masque, QChar from, QChar to)
{
    QString forme = masque.Forme;
    if (!forme.startsWith(from))
        return;
    forme[0] = to;
    masque.Forme = forme;
}

} // namespace

Class_PARFOR_PG::Class_PARFOR_PG(const TDescripteurBase* base)
    : ParameterRecord(requeteFormation, base)
{
}

void Class_PARFOR_PG::CopieVersEnregistrement(F_PARFOR_PG& record) const
{
    const auto stored = record.PF_.FORM_;
    record = record_;
    record.PF_.FORM_.AbsencePlanFormation = stored.AbsencePlanFormation;
    record.PF_.FORM_.AbsenceCIF = stored.AbsenceCIF;
    record.PF_.FORM_.AbsenceAlternance = stored.AbsenceAlternance;
    record.PF_.FORM_.AbsenceAutre = stored.AbsenceAutre;
}

bool Class_PARFOR_PG::CreeEnregistrementDefaut(int annee)
{
    const File<F_PARFOR_PG> file;
    requireFullRead();
    if (LitEnregistrement(file) == Lecture::FichierFerme)
        return false;
    setTrainingDefaults(*file, annee);
    CopieDepuisEnregistrement(*file);
    if (EnregistrementPresent())
        return true;
    if (!written(SCREER(file)))
        return false;
    Charge();
    return true;
}

Class_PARFOR_GHR_PGEN::Class_PARFOR_GHR_PGEN(const TDescripteurBase* base)
    : ParameterRecord(requeteTemps, base)
{
}

Class_Parfor_GCC_PG::Class_Parfor_GCC_PG(const TDescripteurBase* base)
    : ParameterRecord(requeteCompetences, base)
{
}

void Class_Parfor_GCC_PG::CopieDepuisEnregistrement(const F_PARFOR_GCC& record)
{
    record_ = record;
    TMasqueCode& masque = record_.PGCC_.GCC_.MasqueComp;
    const bool plain = masque.Forme.text().startsWith(QString(masque.Longueur, u'A'));
    if (plain && masque.Longueur > 3 && masque.Justification == 0)
        replaceFirstPosition(masque, u'A', u'T');
}

void Class_Parfor_GCC_PG::CopieVersEnregistrement(F_PARFOR_GCC& record) const
{
    record = record_;
    replaceFirstPosition(record.PGCC_.GCC_.MasqueComp, u'T', u'A');
}

} // namespace ravo
