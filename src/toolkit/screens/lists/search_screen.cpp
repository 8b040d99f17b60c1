#include "toolkit/screens/lists/search_screen.h"

#include "core/forms/screen_context.h"
#include "toolkit/windows/field_control.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

enum ChampRecherche { Code = 1, Numero = 2, Libelle = 3 };

constexpr int familleCode = 1;
constexpr int familleNumero = 2;
constexpr int procCritere = 201;
constexpr int lancerRecherche = 150;

class EcranRecherche : public ContexteEcran {
public:
    explicit EcranRecherche(const DemandeRecherche& demande)
        : criteres(demande.precedents), demande_(demande)
    {
        bind(groupeRecherche, Code, criteres.code);
        bind(groupeRecherche, Numero, criteres.numero);
        bind(groupeRecherche, Libelle, criteres.libelle);
        onField(procCritere, [this](FieldCall& call) { return handleCritere(call); });
    }

    void init() override
    {
        if (demande_.filtre)
            ecran().setTitle("Filtrer");
        for (TEditChamps* field : static_cast<TMyMDIChild&>(ecran()).fields()) {
            const QString& title = field->descripteur().CodeChamp == Libelle ? demande_.titreLibelle
                                                                             : demande_.titreCode;
            if (field->descripteur().CodeFile == groupeRecherche && !title.isEmpty())
                field->setCaption(title);
        }
    }

    CriteresRecherche criteres;

private:
    // One criterion at a time: each field is closed while the other holds something.
    Answer handleCritere(const FieldCall& call) const
    {
        const bool libelle = call.field.CodeChamp == Libelle;
        if (libelle && !demande_.libelle)
            return Answer::Hidden;
        if (call.validating())
            return call.changed() ? Answer::YesRedisplay : Answer::Yes;
        const bool otherGiven = libelle ? criteres.hasCode() : criteres.hasLibelle();
        return otherGiven ? Answer::Disabled : Answer::Yes;
    }

    const DemandeRecherche& demande_;
};

} // namespace

std::optional<CriteresRecherche> askSearchCriteria(const DemandeRecherche& demande)
{
    JeuModes modes{0};
    if (demande.code)
        modes.add(demande.code.isInteger() ? familleNumero : familleCode);
    const auto ecran = std::make_shared<EcranRecherche>(demande);
    if (OuvreEcran(demande.ecran, ecran, {.modes = modes, .alwaysModal = true}) != lancerRecherche)
        return std::nullopt;
    return ecran->criteres;
}

} // namespace ravo
