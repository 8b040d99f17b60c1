#include "features/das/screens/das/declaration_panel.h"

#include "core/datamodel/company/company.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

QString heureDeModification(int heure)
{
    return heure == 0 ? QString()
                      : QString("%1").arg(heure, 6, 10, QChar('0')).insert(4, ':').insert(2, ':');
}

PanneauDeclaration::PanneauDeclaration()
{
    bind("avertissement", avertissement_);
}

void PanneauDeclaration::montreEtape(const QString& nom, int etape, bool fichier)
{
    bind(nom, montrees_.emplace_back(etape, fichier).texte);
}

void PanneauDeclaration::declare(int commande, std::vector<int> etapes,
                                 std::function<void()> action)
{
    constexpr int nonPrepare = 6610;
    FIN_STD_DeclareCommande(
        commande, [this, needed = std::move(etapes), action = std::move(action)] {
            const auto dates = this->etapes();
            if (std::ranges::any_of(needed, [&](int etape) { return dates[etape].date == 0; })) {
                MAIN_AfficheMessage(Boite::Information, nonPrepare);
                return ScreenAnswer::Stay;
            }
            action();
            refresh();
            return ScreenAnswer::Redisplay;
        });
}

void PanneauDeclaration::refresh()
{
    const auto dates = etapes();
    for (Etape& etape : montrees_) {
        const TDateHeure& date = dates[etape.rang];
        const QString hour = heureDeModification(date.heure);
        etape.texte = date.date == 0
                          ? LibelleCodeC(etape.fichier ? 6619 : 6618)
                          : LibelleCodeC(etape.fichier ? 6621 : 6620)
                                .arg(FormateDate(date.date), hour.left(2), hour.mid(3, 2));
    }
    avertissement_ = parametresPaie().PP_Mois_Ouvert ? LibelleCodeC(6622) : QString();
}

} // namespace ravo
