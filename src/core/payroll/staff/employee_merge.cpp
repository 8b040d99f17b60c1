// What others changed in an employee while he was edited.
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_CST.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/staff/employee_edit.h"

namespace ravo {
namespace {

bool sameValue(const Operand& a, Operand b)
{
    b.flags = a.flags;
    return a == b;
}

bool sameValues(ValeursDuContrat a, ValeursDuContrat b)
{
    return a.brutConges == b.brutConges && std::ranges::all_of(cumulsDuContrat, [&](int cumul) {
               return sameValue(*a.operande(cumul), *b.operande(cumul));
           });
}

QString texteDe(const Operand& valeur)
{
    return valeur.isCode() ? valeur.code().text() : QString::number(valeur.value(), 'f', 2);
}

// The employee as the base has him now, beside the one who is edited.
struct Relecture {
    explicit Relecture(int numero)
        : present(LIRE_SAL(owner.files(), numero, LireSal::Fiche | LireSal::Cumuls))
    {
    }

    F_RENSSAL& fiche() { return *owner.files().add<F_RENSSAL>(); }
    Class_CumulSalarie& cumuls() { return Get_PCumulSalarie(owner.files()); }

    FileOwner owner;
    bool present;
};

} // namespace

bool SaisieSalarie::isAsRead()
{
    if (creation_)
        return true;
    Relecture base(fiche.SA_No_Salarie);
    return !base.present ||
           (edition_.isAsRead(recordBytes(base.fiche())) &&
            sameValues(stockees_, readValeursDuContrat(base.cumuls(), lue.FP_Salaire_.Type)));
}

Clashes SaisieSalarie::merge()
{
    if (isAsRead())
        return {};
    cancel();
    Relecture base(fiche.SA_No_Salarie);
    Clashes clashes = edition_.merge(recordBytes(base.fiche()));
    *stockee_ = base.fiche();
    mergeValeurs(base.cumuls(), clashes);
    return clashes;
}

void SaisieSalarie::mergeValeurs(Class_CumulSalarie& stored, Clashes& clashes)
{
    ValeursDuContrat siennes = readValeursDuContrat(stored, lue.FP_Salaire_.Type);
    DonneesDePaie plan;
    const auto intitule = [&plan](int numero) {
        const F_CST* cumul = plan.constanteDuCumul(numero);
        return cumul ? cumul->CT_Intitule.text() : QString();
    };
    for (const int numero : cumulsDuContrat) {
        Operand& saisi = *valeurs.operande(numero);
        Operand& lu = *valeursLues.operande(numero);
        const Operand& sien = *siennes.operande(numero);
        if (sameValue(*stockees_.operande(numero), sien))
            continue;
        lu = sien;
        if (!saisi.isEntered()) {
            saisi = sien;
        } else if (!sameValue(saisi, sien)) {
            clashes.push_back({.title = intitule(numero),
                               .mine = texteDe(saisi),
                               .theirs = texteDe(sien),
                               .takeTheirs = [&saisi, &lu] { saisi = lu; },
                               .own = saisi,
                               .other = lu});
        }
    }
    if (siennes.brutConges != stockees_.brutConges) {
        const bool saisi = brutCongesModifie() && valeurs.brutConges != siennes.brutConges;
        valeursLues.brutConges = siennes.brutConges;
        if (!saisi)
            valeurs.brutConges = siennes.brutConges;
        else
            clashes.push_back(
                {.title = intitule(Cumul::BrutConges),
                 .mine = texteDe(Operand::ofValue(valeurs.brutConges)),
                 .theirs = texteDe(Operand::ofValue(siennes.brutConges)),
                 .takeTheirs = [this] { valeurs.brutConges = valeursLues.brutConges; }});
    }
    stockees_ = siennes;

    // The totals that go with them are those of the base too.
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(set_);
    for (const int numero : cumulsDuContrat) {
        const F_CUMSAL* sien = CSAL_X_Lire_Cum_sal(stored, numero);
        if (F_CUMSAL* cumul = sien ? CSAL_X_Free_Cum_sal(cumuls, numero) : nullptr) {
            cumul->VB_ = sien->VB_;
            CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
        }
    }
}

} // namespace ravo
