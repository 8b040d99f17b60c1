#include "features/generator/list_bounds.h"

#include "toolkit/common/code_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int ecranBornes = 7602;
constexpr int dernierCode = 9999;
constexpr Byte evenementsCumules = 0x80; // in ET_TriSecondaire
enum Champ { Rubrique = 101, Constante = 102, Nature = 103, Caisse = 104 };

Int16& numberIn(auto& bytes)
{
    return reinterpret_cast<Int16&>(bytes);
}

ShortString<13>& codeIn(auto& bytes)
{
    return reinterpret_cast<ShortString<13>&>(bytes);
}

struct SaisieBornes : ContexteStandard {
    FETATS etat;

    SaisieBornes(const FETATS& initial, LigneGA ligne)
        : etat(initial), classement_(classementDesEvenements(initial))
    {
        bindRecord(etat);
        bind("tri", classement_.tri);
        bind("puis", classement_.puis);
        bind("detail", classement_.detail);
        onValidate(classement_.tri, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(classement_.puis, [this] { return classement_.parAxe(); });
        // The first two orders are sums.
        enabledIf(classement_.detail,
                  [this] { return classement_.tri > TriEvenements::ParEvenement; });
        for (const auto& [name, bytes] :
             {std::pair{"borneInf", &etat.ET_BorneInf}, {"borneSup", &etat.ET_BorneSup}}) {
            if (ligne == LigneGA::Rubrique)
                bind(name, numberIn(*bytes));
            else
                bind(name, codeIn(*bytes));
        }
        for (const auto& [champ, nature] : {std::pair{Rubrique, NatureCode::Rubrique},
                                            {Constante, NatureCode::Constante},
                                            {Nature, NatureCode::NatureEvenement},
                                            {Caisse, NatureCode::Caisse}})
            // A bound need not exist.
            onValidate(champ, [nature](FieldCall& call) {
                return call.zoom() ? controlCode(call, nature) : Answer::Yes;
            });
        onValidate(etat.ET_ParCaisse, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(Caisse, [this] { return etat.ET_ParCaisse != 0; });
        FIN_STD_DeclareCommande(Commande::Valider, [this, ligne] {
            if (ligne == LigneGA::Evenement) {
                etat.ET_TriEvenements = classement_.tri + 1;
                etat.ET_TriSecondaire =
                    classement_.puis | (classement_.detail ? 0 : evenementsCumules);
            }
            return ScreenAnswer::Close;
        });
    }

private:
    ClassementEvenements classement_;
};

} // namespace

bool isInBounds(FETATS etat, int code)
{
    return !etat.ET_AvecBornes ||
           (numberIn(etat.ET_BorneInf) <= code && code <= numberIn(etat.ET_BorneSup));
}

bool isInBounds(FETATS etat, const QString& code)
{
    return !etat.ET_AvecBornes || (codeIn(etat.ET_BorneInf).text().trimmed() <= code &&
                                   code <= codeIn(etat.ET_BorneSup).text().trimmed());
}

void openBornes(FETATS& etat, LigneGA ligne)
{
    etat.ET_BorneInf = {};
    etat.ET_BorneSup = {};
    etat.ET_TypeRubrique = 0;
    etat.ET_ParCaisse = 0;
    etat.ET_PremiereCaisse = etat.ET_DerniereCaisse = 0;
    etat.ET_TriEvenements = etat.ET_TriSecondaire = 0;
    etat.ET_AvecBornes = hasBornes(ligne);
    if (ligne == LigneGA::Rubrique)
        numberIn(etat.ET_BorneSup) = etat.ET_DerniereCaisse = dernierCode;
    else if (ligne == LigneGA::Constante)
        codeIn(etat.ET_BorneSup) = QString(10, u'Z');
    else if (ligne == LigneGA::Evenement)
        codeIn(etat.ET_BorneSup) = QString::number(dernierCode);
}

bool hasBornes(LigneGA ligne)
{
    return ligne == LigneGA::Rubrique || ligne == LigneGA::Constante || ligne == LigneGA::Evenement;
}

ClassementEvenements classementDesEvenements(const FETATS& etat)
{
    ClassementEvenements classement;
    if (etat.ET_TriEvenements != 0)
        classement.tri = etat.ET_TriEvenements - 1;
    classement.puis = etat.ET_TriSecondaire & ~evenementsCumules;
    classement.detail = !(etat.ET_TriSecondaire & evenementsCumules);
    return classement;
}

bool enterBornes(FETATS& etat, LigneGA ligne)
{
    const auto saisie = std::make_shared<SaisieBornes>(etat, ligne);
    if (OuvreEcran(ecranBornes, saisie, {.modes = {0, int(ligne)}, .alwaysModal = true}) !=
        Commande::Valider)
        return false;
    etat = saisie->etat;
    return true;
}

void declareEcranDesBornes()
{
    declareScreenSample(ecranBornes, [] {
        FETATS etat;
        openBornes(etat, LigneGA::Rubrique);
        enterBornes(etat, LigneGA::Rubrique);
    });
}

} // namespace ravo
