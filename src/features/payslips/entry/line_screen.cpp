#include "features/payslips/entry/line_screen.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/employee_lock.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int ecranLigne = 4500;
constexpr int tableElements = 4501;
constexpr int champSaisi = 1;
constexpr int champValeur = 2;

class FicheLigne : public ContexteStandard {
public:
    FicheLigne(BulletinEnSaisie& bulletin, const F_RUB& rubrique)
        : bulletin_(bulletin), rubrique_(rubrique),
          commentaire_(bulletin.commentaire(rubrique.RU_Rubrique))
    {
        titre_ = QString("%1  %2").arg(rubrique.RU_Rubrique.get()).arg(rubrique.RU_Intitule.text());
        listElements();
        int numero = 0;
        for (const ValueRef value : std::initializer_list<ValueRef>{
                 titre_, active_, commentaire_.lignes[0], commentaire_.lignes[1],
                 commentaire_.report, shown_.intitule, shown_.parDefaut, shown_.saisi,
                 shown_.operande, shown_.resultat})
            bind(200, ++numero, value);

        onValidate(champSaisi, [this](FieldCall& call) {
            Row& row = elements_[rows_.current()];
            const bool saisi = call.value.integer() != 0;
            if (saisi && !row.saisi && refuseNombre(bulletin_.variable(rubrique_, row.element)))
                return Answer::No;
            row.modifie |= row.saisi != saisi;
            shown_.saisi = row.saisi = saisi;
            return Answer::YesRedisplay;
        });
        onField(champValeur, {.display = [this](FieldCall&) { return yesIf(shown_.saisi); },
                              .validate = [this](FieldCall& call) { return validate(call); }});
    }

    void apply()
    {
        if (!active_)
            return bulletin_.removeRubrique(rubrique_);
        for (Row& row : elements_) {
            if (!row.modifie)
                continue;
            row.operande.flags |= Operand::Entered;
            bulletin_.enter(rubrique_, row.element, row.saisi ? row.operande : Operand());
        }
        bulletin_.commente(rubrique_.RU_Rubrique, commentaire_);
    }

private:
    struct Row {
        Element element = Element::Nombre;
        QString intitule;
        QString parDefaut;
        bool saisi = false;
        Operand operande;
        QString resultat;
        bool modifie = false;
    };

    void listElements()
    {
        const LigneBulletin ligne = bulletin_.ligne(rubrique_);
        for (int index = 0; index <= int(Element::BaseCotisation); ++index) {
            const auto element = Element(index);
            if (!elementSaisissable(rubrique_, ligne, element))
                continue;
            const auto text = [=](double value) {
                return value == 0 ? QString() : formatAmount(value, decimalesDePaie().of(element));
            };
            const Operand defaut = bulletin_.operandeParDefaut(rubrique_, element);
            const Operand own = bulletin_.saisi(rubrique_, element);
            elements_.push_back({element, LibelleCodeTable(tableElements, index + 1),
                                 defaut.isCode() ? defaut.code().text() : text(defaut.value()),
                                 own.isEntered(), own.isEntered() ? own : Operand(),
                                 text(ligne.valeur(element))});
        }
    }

    Answer validate(FieldCall& call)
    {
        if (!call.changed() && !call.zoom() && call.key != Qt::Key_Delete)
            return Answer::Yes;
        if (!accepts(CST_ControleCodeConstante(call)))
            return Answer::No;
        Row& row = elements_[rows_.current()];
        if (call.key != Qt::Key_Delete && refuseNombre(bulletin_.variable(rubrique_, row.element)))
            return Answer::No;
        row.modifie = true;
        row.operande = *call.value.operand();
        shown_.saisi = row.saisi = call.key != Qt::Key_Delete;
        return Answer::YesRedisplay;
    }

    BulletinEnSaisie& bulletin_;
    const F_RUB rubrique_;
    CommentaireRubrique commentaire_;
    QString titre_;
    bool active_ = true;
    std::vector<Row> elements_;
    Row shown_;
    MemoryRows rows_{*this, 1, [this] { return int(elements_.size()); },
                     [this](int row) { shown_ = elements_[row]; }};
};

} // namespace

bool editLigne(BulletinEnSaisie& bulletin, F_RUB rubrique)
{
    const auto fiche = std::make_shared<FicheLigne>(bulletin, rubrique);
    if (OuvreEcran(ecranLigne, fiche, {.alwaysModal = true}) != Commande::Valider)
        return false;
    fiche->apply();
    return true;
}

void consulteLigne(BulletinEnSaisie& bulletin, const F_RUB& rubrique)
{
    OuvreEcran(ecranLigne, std::make_shared<FicheLigne>(bulletin, rubrique),
               {.alwaysModal = true, .suspendCaller = false});
}

std::optional<F_RUB> chooseRubrique(int code, const std::function<bool(const F_RUB&)>& filtre)
{
    FileOwner cursor;
    const auto rubrique = cursor.files().add<F_RUB>();
    const IssueCode issue = ChoisitCodeParNature({.owner = cursor,
                                                  .nature = NatureCode::Rubrique,
                                                  .code = code,
                                                  .liste = true,
                                                  .accepte = [&] { return filtre(*rubrique); }});
    PrepareCleRubrique(*rubrique, code);
    if (!hasCode(issue) || !found(SCHERCHER(rubrique, 2)))
        return std::nullopt;
    return *rubrique;
}

bool addToBulletin(BulletinEnSaisie& bulletin, const F_RUB& rubrique)
{
    if (bulletin.addRubrique(rubrique))
        return true;
    MAIN_AfficheBoite(Boite::Information, programText(u"BSPLEA"), programText(u"BSPLEB"));
    return false;
}

void BRUB_G_RubriquesSalarie(RecordNumber salarie)
{
    const std::optional<F_RUB> rubrique =
        chooseRubrique(0, [](const F_RUB& r) { return r.RU_activite != 0; });
    if (!rubrique)
        return;
    const VerrouSalarie verrou(salarie);
    BulletinEnSaisie bulletin;
    if (!verrou || !bulletin.load(salarie) || !addToBulletin(bulletin, *rubrique))
        return;
    // After a failed save he finds what he had typed.
    while (editLigne(bulletin, *rubrique) && !bulletin.save()) {
    }
}

} // namespace ravo
