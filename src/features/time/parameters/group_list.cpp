#include "features/time/parameters/groups.h"

#include "core/payroll/events/input_grids.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "features/time/parameters/group_record.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {

namespace {

enum Ecran { ListeDesGrilles = 879, Liste = 887 };
enum CommandeMenu { AjouterAuMenu = 252, RetirerDuMenu };

struct Genre {
    int type;
    int traitement;
    int libelle;
    int ecranDeFiche;
    void (*ouvre)(const OptionsFiche&);
};

constexpr Genre genres[] = {
    {TypeFiche::HeuresSupplementaires, 380, 235, 875, openHeuresSup},
    {TypeFiche::Grille, 291, 230, 880, openGrilleDeSaisie},
    {TypeFiche::ModeleHebdomadaire, 328, 231, 589, openModeleHebdomadaire},
    {TypeFiche::Ponderation, 329, 232, 590, openPonderation},
};

const Genre& genreDe(int type)
{
    return *std::ranges::find(genres, type, &Genre::type);
}

template <DictionaryRecord R>
class ListeGroupes : public ContexteListe {
public:
    const File<R> groupe = files().template add<R>();
    const TeteDeGroupe tete = teteDe(*groupe);

    explicit ListeGroupes(ModeListe mode, int numero = 0)
    {
        tete.typeFiche = Byte(tete.type);
        tete.numero = Byte(numero);
        FSS_L_InitContexteListe({.fichier = groupe, .mode = mode});
        FSS_L_DeclareRecherche(tete.numero, tete.titre);
        bind("numero", tete.numero);
        bind("titre", tete.titre);
        bind("lettre", lettre_);
        onListCommand({Commande::Creer, Commande::Modifier, Commande::Dupliquer},
                      [this](OptionsFiche options) {
                          options.serie = false;
                          PARGRS_G_OuvreGroupe(tete.type, options);
                      });
        onListCommand(Commande::Supprimer, [this] { remove(); });
        if (tete.type != TypeFiche::Grille) {
            onListCommand(Commande::Imprimer, [this] { PARGRS_E_ImprimeFiches(tete.type); });
            return;
        }
        onListCommand(AjouterAuMenu, Needs::Rows, [this] { metsAuMenu(tete.numero, true); });
        onListCommand(RetirerDuMenu, Needs::Rows, [this] { metsAuMenu(tete.numero, false); });
        this->needRightOf(Commande::Modifier, {AjouterAuMenu, RetirerDuMenu});
    }

    void init() override
    {
        ContexteListe::init();
        FIN_STD_FixeTitre(ecran(), LibelleCodeC(genreDe(tete.type).libelle));
    }

private:
    RowAnswer acceptLigne() override { return acceptIf(!isStub(tete.indicateurs)); }

    void loadLigne() override
    {
        const std::optional<int> place = placeAuMenu(tete.numero);
        lettre_ = place ? QString(QChar(u'A' + *place)) : QString();
    }

    void remove()
    {
        const int type = tete.type, numero = tete.numero;
        FSS_S_OuvreFiche(*this, groupe,
                         {.test = [=] { return !groupeUtilise(type, numero); },
                          .after = [=] { return deleteCompagnonDuGroupe(type, numero); },
                          .end =
                              [=] {
                                  if (type == TypeFiche::Grille)
                                      oublieGrille(numero);
                              },
                          .reserve = reserveDeletion,
                          .designation = QString::number(numero) + ' ' + tete.titre.text(),
                          .testFirst = true});
    }

    QString lettre_;
};

int ecranDeListe(int type)
{
    return type == TypeFiche::Grille ? ListeDesGrilles : Liste;
}

void manageGroupes(int type)
{
    selonLeType(type, [type]<typename R>(R) {
        EXECUTE2_OuvreListe<ListeGroupes<R>>(genreDe(type).traitement, ecranDeListe(type),
                                             ModeListe::Gestion);
    });
}

std::optional<QString> titreSiPresent(int type, int numero)
{
    return selonLeType(type, [numero](auto groupe) {
        return Get_PARFOR(numero, groupe) ? std::optional(teteDe(groupe).titre.text())
                                          : std::nullopt;
    });
}

// A constant's screen holds the number of its weighting table as a text.
void registerWeightingChooser()
{
    registerChooser(NatureCode::TablePonderation,
                    {.cherche =
                         [](const DemandeCode& demande) {
                             return titreSiPresent(TypeFiche::Ponderation,
                                                   demande.code.text().toInt())
                                 .has_value();
                         },
                     .choisit = onTextCode([](QString& code, int) {
                         int numero = code.toInt();
                         const bool chosen = PARGRS_L_ChoisitGroupe(TypeFiche::Ponderation, numero);
                         code = chosen ? QString::number(numero) : code;
                         return chosen;
                     })});
}

} // namespace

bool PARGRS_L_ChoisitGroupe(int type, int& numero)
{
    return selonLeType(type, [&]<typename R>(R) {
        const auto liste = chooseInList<ListeGroupes<R>>(
            genreDe(type).traitement, ecranDeListe(type), ModeListe::Choix, numero);
        if (liste)
            numero = liste->tete.numero;
        return bool(liste);
    });
}

Answer saisieGroupe(FieldCall& call, int type)
{
    if (!needsCheck(call))
        return Answer::Yes;
    int numero = int(call.value.integer());
    if ((call.zoom() || !titreSiPresent(type, numero)) && !PARGRS_L_ChoisitGroupe(type, numero))
        return Answer::No;
    call.value.setNumber(numero);
    return Answer::YesRedisplay;
}

QString titreDuGroupe(int type, int numero)
{
    return titreSiPresent(type, numero).value_or(QString());
}

void PARGRS_G_OuvreGroupe(int type, const OptionsFiche& options)
{
    genreDe(type).ouvre(options);
}

void registerGroups()
{
    for (const Genre& genre : genres) {
        MainCommand command{.numero = genre.traitement, .run = [&] { manageGroupes(genre.type); }};
        if (genre.type == TypeFiche::ModeleHebdomadaire) {
            command.besoin = Besoin::SocieteSeule;
            command.travaux = {Travail::Planning};
        }
        registerCommand(command);
        declareScreenSample(genre.ecranDeFiche, [&] {
            const RecordNumber first = selonLeType(genre.type, []<typename R>(R) {
                const auto groupes = openFile<R>();
                SPREMIERE(groupes, 1);
                return groupes.recordNumber();
            });
            genre.ouvre({first != 0 ? ModeFiche::Modification : ModeFiche::Creation, first});
        });
    }
    registerWeightingChooser();
    declareScreenSample(Liste, [] { manageGroupes(TypeFiche::ModeleHebdomadaire); });
    declareScreenSample(ListeDesGrilles, [] { manageGroupes(TypeFiche::Grille); });
}

} // namespace ravo
