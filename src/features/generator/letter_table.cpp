#include "features/generator/letter_table.h"

namespace ravo {

NiveauEdition TableauDeLettre::niveau()
{
    return {[this](DemandeFiche demande) { return read(demande); },
            [this] {
                const LigneDeTableau* line = ligne();
                if (!line)
                    return Blocs{blocsDuTableau + 1 + morceau()};
                Blocs blocs{line->total ? 3 : 2};
                blocs.set(1, titres_);
                return blocs;
            },
            {}};
}

int TableauDeLettre::read(DemandeFiche demande)
{
    if (demande == DemandeFiche::NouvellePage) {
        titres_ = true;
        return ReponseFiche::Prete;
    }
    rang_ = demande == DemandeFiche::Premiere ? 0 : rang_ + 1;
    titres_ = rang_ == avant_;
    if (rang_ >= std::ssize(sauts_) + std::ssize(lignes))
        return ReponseFiche::Fin;
    return demande == DemandeFiche::Suivante && !ligne() && sauts_[morceau()]
               ? ReponseFiche::SurNouvellePage
               : ReponseFiche::Prete;
}

const LigneDeTableau* TableauDeLettre::ligne() const
{
    const int rang = rang_ - avant_;
    return rang >= 0 && rang < std::ssize(lignes) ? &lignes[rang] : nullptr;
}

ValueRef TableauDeLettre::resolve(const QString& nom)
{
    const int rang = nom.startsWith(u't') ? nom.mid(1).toInt() : 0;
    const LigneDeTableau* line = ligne();
    return line && rang >= 1 && rang <= std::ssize(line->textes)
               ? ValueRef(const_cast<QString&>(line->textes[rang - 1]))
               : ValueRef();
}

} // namespace ravo
