#include "features/ducs/rules/ducs_register.h"

#include "core/database/company/bases.h"
#include "core/database/keys.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"

namespace ravo {
namespace {

template <typename R>
std::string firstKey(const R& record)
{
    return keyOf(R::table(), 1, {reinterpret_cast<const Byte*>(&record), sizeof record});
}

bool rewriteEntete(F_DUCS1 entete)
{
    const std::optional<F_DUCS1> stored = findDUCS(entete);
    if (!stored)
        return false;
    entete.NoEnreg = stored->NoEnreg;
    entete.IdDucs1 = stored->IdDucs1;
    const auto entetes = openFile<F_DUCS1>();
    *entetes = entete;
    return written(SMODIFIER(entetes));
}

} // namespace

CleDUCS cleDUCS(const F_DUCS1& entete)
{
    return firstKey(entete);
}

RegistreDUCS::RegistreDUCS(const TablesDUCS& tables) : tables_(&tables)
{
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1))
        at(entete) = entete;
}

F_DUCS1& RegistreDUCS::at(const F_DUCS1& entete)
{
    return entetes_[{entete.ET_Etablissement, entete.EC_Caisse}][cleDUCS(entete)];
}

std::vector<F_DUCS1> RegistreDUCS::entetes() const
{
    std::map<CleDUCS, const F_DUCS1*> inOrder;
    for (const auto& [source, entetes] : entetes_) {
        for (const auto& [cle, entete] : entetes)
            inOrder.emplace(cle, &entete);
    }
    std::vector<F_DUCS1> all;
    for (const auto& [cle, entete] : inOrder)
        all.push_back(*entete);
    return all;
}

std::vector<F_DUCS1> RegistreDUCS::entetesDe(const QString& etablissement, int caisse) const
{
    std::vector<F_DUCS1> found;
    if (const auto source = entetes_.find({etablissement, caisse}); source != entetes_.end())
        std::ranges::copy(source->second | std::views::values, std::back_inserter(found));
    return found;
}

std::vector<F_DUCS1> RegistreDUCS::entetesDe(int caisse) const
{
    std::vector<F_DUCS1> found;
    for (const auto& [source, entetes] : entetes_) {
        if (source.second == caisse)
            std::ranges::copy(entetes | std::views::values, std::back_inserter(found));
    }
    return found;
}

std::optional<F_DUCS1> RegistreDUCS::find(const F_DUCS1& entete) const
{
    const auto source = entetes_.find({entete.ET_Etablissement, entete.EC_Caisse});
    if (source == entetes_.end())
        return std::nullopt;
    const auto same = source->second.find(cleDUCS(entete));
    return same == source->second.end() ? std::nullopt : std::optional(same->second);
}

std::vector<F_DUCS2> RegistreDUCS::lignes(const F_DUCS1& entete) const
{
    const auto nouvelle = nouvelles_.find(cleDUCS(entete));
    return nouvelle == nouvelles_.end() ? lignesDUCS(entete) : nouvelle->second.lignes;
}

std::vector<F_DUCS1EFF> RegistreDUCS::effectifs(const F_DUCS1& entete) const
{
    const auto nouvelle = nouvelles_.find(cleDUCS(entete));
    return nouvelle == nouvelles_.end() ? effectifsDUCS(entete) : nouvelle->second.effectifs;
}

double RegistreDUCS::montantDemande(const F_DUCS1& entete) const
{
    const bool noted = entete.D1_DUCSVersion != 0;
    return ravo::montantDemande(entete, noted ? 0 : DUCS_E_SommeLignes(lignes(entete)));
}

F_DUCS1 RegistreDUCS::put(DeclarationEntiere declaration)
{
    F_DUCS1& entete = declaration.entete;
    const std::optional<F_DUCS1> former = find(entete);
    entete.IdDucs1 = former ? former->IdDucs1.get() : --dernierNumero_;
    if (former && estEnvoyee(*former))
        entete.ZR_D1_FlagInfosGenerales |= transmise;
    if (former) {
        entete.ZR_D1_FlagInfosGenerales |= former->ZR_D1_FlagInfosGenerales & imprimee;
        if (entete.D1_NumeroInterne == former->D1_NumeroInterne) // or its form is out of date
            entete.D1_Imprime_ = former->D1_Imprime_;
    }
    F_DUCS1& own = at(entete);
    own = entete;
    changements_.push_back({Changement::Remplace, declaration});
    for (F_DUCS2& ligne : declaration.lignes)
        attachLigne(ligne, entete);
    std::ranges::stable_sort(declaration.lignes, {}, firstKey<F_DUCS2>);
    nouvelles_.insert_or_assign(cleDUCS(own), std::move(declaration));
    return own;
}

void RegistreDUCS::change(const F_DUCS1& entete)
{
    at(entete) = entete;
    changements_.push_back({Changement::Corrige, {entete, {}, {}}});
}

void RegistreDUCS::remove(const F_DUCS1& entete)
{
    const CleDUCS cle = cleDUCS(entete);
    entetes_[{entete.ET_Etablissement, entete.EC_Caisse}].erase(cle);
    nouvelles_.erase(cle);
    changements_.push_back({Changement::Supprime, {entete, {}, {}}});
}

bool RegistreDUCS::write() const
{
    std::map<int, int> numeros; // what the file gives the new ones for theirs here
    return std::ranges::all_of(changements_, [&](const Changement& changement) {
        F_DUCS1 entete = changement.declaration.entete;
        if (changement.genre == Changement::Supprime)
            return deleteDUCS(entete);
        const auto principale = numeros.find(entete.D1_DUCSPrincipale);
        if (principale != numeros.end())
            entete.D1_DUCSPrincipale = principale->second;
        if (changement.genre == Changement::Corrige)
            return rewriteEntete(entete);
        const int numero = entete.IdDucs1;
        const bool done =
            writeDUCS(entete, changement.declaration.lignes, changement.declaration.effectifs);
        numeros[numero] = entete.IdDucs1;
        return done;
    });
}

} // namespace ravo
