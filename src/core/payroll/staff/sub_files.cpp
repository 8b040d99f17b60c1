#include "core/payroll/staff/sub_files.h"

#include "core/database/audit/audit_trail.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PER.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/staff/skill_lines.h"

#include <algorithm>
#include <ranges>

namespace ravo {
namespace {

// What the records of every kind start with.
struct TeteAnnexe {
    RecordPosition NoEnreg;
    ShortString<10> SA_Matricule;
    Byte Numero;
};

struct Genre {
    const TableDescription& (*table)();
    std::size_t markOffset;
    int maximum;
    int evenementAjout; // in the audit trail, 0 for none; that of a deletion is two more
};

const Genre& genreOf(int genre)
{
    static const std::array<Genre, 5> genres{{
        {F_MUL::table, offsetof(F_MUL, ZR_MU_FlagInfosGenerales), 5, 47},
        {F_ENF::table, offsetof(F_ENF, ZR_EF_FlagInfosGenerales), 10, 38},
        {F_PER::table, offsetof(F_PER, ZR_PE_FlagInfosGenerales), 5, 41},
        {F_DIP::table, offsetof(F_DIP, ZR_DI_FlagInfosGenerales), 5, 44},
        {F_LANGUE_SALARIE::table, offsetof(F_LANGUE_SALARIE, ZR_LA_FlagInfosGenerales), 10, 0},
    }};
    return genres.at(genre - 1);
}

// One employee's records of one kind.
class SubFile {
public:
    SubFile(FileOwner& owner, int genre, const QString& matricule)
        : file(DonneFichierAnnexe(owner, genre)), genre_(genreOf(genre)), matricule_(matricule)
    {
    }

    TeteAnnexe& head() const { return *file.as<TeteAnnexe>(); }
    Byte& mark() const { return file.buffer()[genre_.markOffset]; }

    void prepare(int ordre) const
    {
        SVIDER(file);
        head().SA_Matricule = matricule_;
        head().Numero = Byte(ordre);
    }

    // Calls `visit` with each record in the buffer, by order; false at its first failure.
    bool forEach(const std::function<bool()>& visit) const
    {
        std::vector<RecordNumber> numbers;
        prepare(0);
        Status status = SCHERCHER(file, 1);
        for (; hasRecord(status) && isHis(); status = SAVANCER(file, 1))
            numbers.push_back(file.recordNumber());
        return status != Status::Failed && std::ranges::all_of(numbers, [&](RecordNumber number) {
                   return hasRecord(readRecord(file, number)) && visit();
               });
    }

    bool renumber() const
    {
        int next = 1;
        return forEach([&] {
            if (mark() & MarqueAnnexe::Supprimee || head().Numero <= next) {
                next = head().Numero + 1;
                return true;
            }
            head().Numero = Byte(next++);
            return written(SMODIFIER(file));
        });
    }

    void TraceAnnexe() const
    {
        const Byte marks = mark() & (MarqueAnnexe::Ajoutee | MarqueAnnexe::Supprimee);
        const bool added = marks == MarqueAnnexe::Ajoutee;
        if (genre_.evenementAjout != 0 && (added || marks == MarqueAnnexe::Supprimee))
            SUIVI_Evenement({.code = genre_.evenementAjout + (added ? 0 : 2),
                             .cle = matricule_,
                             .element = QString::number(head().Numero)});
    }

    const RecordFile file;

private:
    bool isHis() const { return head().SA_Matricule.text().trimmed() == matricule_.trimmed(); }

    const Genre& genre_;
    const QString matricule_;
};

} // namespace

RecordFile DonneFichierAnnexe(FileOwner& owner, int genre)
{
    const int number = genreOf(genre).table().number();
    TBaseF* holder = OFIC_DonneBaseF(owner, number);
    return (holder ? *holder : owner.files()).add(number);
}

int maximumAnnexes(int genre)
{
    return genreOf(genre).maximum;
}

Byte* compteurAnnexes(F_RENSSAL& fiche, int genre)
{
    switch (genre) {
    case Annexe::Employeurs:
        return &fiche.FP_NbFichesMUL;
    case Annexe::Enfants:
        return &fiche.FP_NbFichesENF;
    case Annexe::Permis:
        return &fiche.FP_NbPermis;
    case Annexe::Diplomes:
        return &fiche.FP_NbDiplome;
    default:
        return nullptr;
    }
}

void raiseDeclared(F_RENSSAL& fiche, int genre)
{
    const auto raise = [](Byte& declared, Byte described) {
        declared = std::max(declared, described);
    };
    if (genre == Annexe::Enfants)
        raise(fiche.FP_Famille_.NbEnfants, fiche.FP_NbFichesENF);
    else if (genre == Annexe::Employeurs)
        raise(fiche.FP_Salaire_.NbMultiEmployeur, fiche.FP_NbFichesMUL);
}

std::vector<RecordNumber> annexesDuSalarie(FileOwner& owner, int genre, const QString& matricule)
{
    const SubFile annexes(owner, genre, matricule);
    std::vector<RecordNumber> numbers;
    annexes.forEach([&] {
        if (!(annexes.mark() & MarqueAnnexe::Supprimee))
            numbers.push_back(annexes.file.recordNumber());
        return true;
    });
    return numbers;
}

int prochainOrdreAnnexe(FileOwner& owner, int genre, const QString& matricule)
{
    const SubFile annexes(owner, genre, matricule);
    int highest = 0;
    annexes.forEach([&] {
        highest = annexes.head().Numero;
        return true;
    });
    return highest + 1;
}

void commenceEnfant(F_ENF& enfant, const QString& nom)
{
    enfant.EF_Nom = nom;
    enfant.EF_ACharge = 1;
}

void commencePermis(F_PER& permis)
{
    constexpr int points = 12;
    permis.PE_Permanent = 1;
    permis.PE_NbPoint = points;
}

bool completeAnnexes(FileOwner& owner, int genre, const F_RENSSAL& fiche, int nombre)
{
    const SubFile annexes(owner, genre, fiche.SA_Matricule);
    int missing = std::min(nombre, maximumAnnexes(genre)) -
                  int(annexesDuSalarie(owner, genre, fiche.SA_Matricule).size());
    int ordre = prochainOrdreAnnexe(owner, genre, fiche.SA_Matricule);

    Transaction transaction(annexes.file);
    for (; missing > 0; --missing) {
        annexes.prepare(ordre++);
        annexes.mark() = MarqueAnnexe::Ajoutee;
        if (genre == Annexe::Enfants)
            commenceEnfant(annexes.file.as<F_ENF>(), fiche.FP_Identite_.Nom);
        if (genre == Annexe::Permis)
            commencePermis(annexes.file.as<F_PER>());
        if (!written(SCREER(annexes.file)))
            return false;
    }
    return transaction.commit();
}

bool UTILGA_DernierNonMarque(FileOwner& owner, const QString& matricule)
{
    const auto diplomes = DonneFichierAnnexe(owner, Annexe::Diplomes).as<F_DIP>();
    const auto obtention = [&](RecordNumber number) {
        return found(readRecord(diplomes, number)) ? int(diplomes->DI_DateObtention) : 0;
    };
    const std::vector<RecordNumber> numbers = annexesDuSalarie(owner, Annexe::Diplomes, matricule);
    return !numbers.empty() &&
           found(readRecord(diplomes,
                            std::ranges::max(numbers | std::views::reverse, {}, obtention)));
}

bool removeAnnexe(FileOwner& owner, int genre, RecordNumber numero)
{
    const SubFile annexes(owner, genre, {});
    if (!hasRecord(readRecord(annexes.file, numero)))
        return true;
    const bool ajoutee = annexes.mark() & MarqueAnnexe::Ajoutee;
    annexes.mark() = MarqueAnnexe::Supprimee;
    return written(ajoutee ? SDETRUIRE(annexes.file) : SMODIFIER(annexes.file));
}

bool ValideAnnexes(FileOwner& owner, int genre, const QString& matricule, bool confirme)
{
    const Byte doomed = confirme ? MarqueAnnexe::Supprimee : MarqueAnnexe::Ajoutee;
    const Byte kept = confirme ? MarqueAnnexe::Ajoutee : MarqueAnnexe::Supprimee;
    const SubFile annexes(owner, genre, matricule);
    Transaction transaction(annexes.file);
    const bool settled = annexes.forEach([&] {
        if (confirme)
            annexes.TraceAnnexe();
        if (annexes.mark() & doomed)
            return written(SDETRUIRE(annexes.file));
        if (!(annexes.mark() & kept))
            return true;
        annexes.mark() &= ~kept;
        return written(SMODIFIER(annexes.file));
    });
    return settled && annexes.renumber() && transaction.commit();
}

bool validateAllAnnexes(FileOwner& owner, const QString& matricule, bool confirme)
{
    using namespace Annexe;
    Transaction transaction;
    for (const int genre : {Employeurs, Permis, Diplomes, Langues, Enfants}) {
        if (!ValideAnnexes(owner, genre, matricule, confirme))
            return false;
    }
    return validateCompetences({.code = matricule}, confirme) && transaction.commit();
}

bool SupprimeAnnexes(FileOwner& owner, int genre, const QString& matricule, bool marqueSeulement)
{
    const SubFile annexes(owner, genre, matricule);
    Transaction transaction(annexes.file);
    const bool removed = annexes.forEach([&] {
        annexes.mark() |= MarqueAnnexe::Supprimee;
        return written(marqueSeulement ? SMODIFIER(annexes.file) : SDETRUIRE(annexes.file));
    });
    return removed && transaction.commit();
}

} // namespace ravo
