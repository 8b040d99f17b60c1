#include "features/payslips/entry/line_screen.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/employee_lock.h"
#include "toolkit/launcher/run_report.h"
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
    // `salaries` get what is typed. What one of several has already is not shown as theirs.
    FicheLigne(BulletinEnSaisie& bulletin, const F_RUB& rubrique, int salaries = 1)
        : bulletin_(bulletin), rubrique_(rubrique), several_(salaries > 1),
          commentaire_(several_ ? CommentaireRubrique()
                                : bulletin.commentaire(rubrique.RU_Rubrique)),
          commentaireLu_(commentaire_)
    {
        titre_ = QString("%1  %2").arg(rubrique.RU_Rubrique.get()).arg(rubrique.RU_Intitule.text());
        if (several_)
            titre_ = programText(u"BSPLUS").arg(titre_).arg(salaries);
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

    // On the payslip that was shown, or on that of somebody else who is to have the same. False
    // when it can't take a value.
    bool apply(BulletinEnSaisie& bulletin) const
    {
        if (!active_) {
            bulletin.removeRubrique(rubrique_);
            return true;
        }
        bool taken = true;
        for (const Row& row : elements_) {
            if (!row.modifie)
                continue;
            Operand operande = row.saisi ? row.operande : Operand();
            operande.flags |= row.saisi ? Operand::Entered : 0;
            bulletin.enter(rubrique_, row.element, operande);
            // A variable that is back to 0 no longer counts as typed.
            const bool isZero = !operande.isCode() && operande.value() == 0 &&
                                !bulletin.variable(rubrique_, row.element).fermee;
            taken &= isZero || bulletin.saisi(rubrique_, row.element).isEntered() == row.saisi;
        }
        if (several_)
            dropAmounts(bulletin);
        bulletin.commente(rubrique_.RU_Rubrique, commented(bulletin));
        return taken;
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

    // One that he had would be paid as it stands, whatever number is typed for all.
    void dropAmounts(BulletinEnSaisie& bulletin) const
    {
        const auto isGiven = [this](Element element) {
            return std::ranges::any_of(elements_, [=](const Row& row) {
                return row.element == element && row.modifie && row.saisi;
            });
        };
        for (const auto& [amount, rate] :
             {std::pair(Element::MontantSalarial, Element::TauxSalarial),
              {Element::MontantPatronal, Element::TauxPatronal}}) {
            if (!isGiven(amount) &&
                (isGiven(Element::Nombre) || isGiven(Element::Base) || isGiven(rate)))
                bulletin.enter(rubrique_, amount, {});
        }
    }

    // His own words stay where nothing else was typed.
    CommentaireRubrique commented(const BulletinEnSaisie& bulletin) const
    {
        CommentaireRubrique his = bulletin.commentaire(rubrique_.RU_Rubrique);
        for (std::size_t line = 0; line < his.lignes.size(); ++line) {
            if (commentaire_.lignes[line] != commentaireLu_.lignes[line])
                his.lignes[line] = commentaire_.lignes[line];
        }
        if (commentaire_.report != commentaireLu_.report)
            his.report = commentaire_.report;
        return his;
    }

    static QString nomDe(const Operand& constante)
    {
        const QString intitule = intituleConstante(constante);
        return intitule.isEmpty() ? constante.code().text() : intitule;
    }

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
            const Operand own = several_ ? Operand() : bulletin_.saisi(rubrique_, element);
            elements_.push_back({element, LibelleCodeTable(tableElements, index + 1),
                                 defaut.isCode() ? nomDe(defaut) : text(defaut.value()),
                                 own.isEntered(), own.isEntered() ? own : Operand(),
                                 several_ ? QString() : text(ligne.valeur(element))});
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
    const bool several_;
    CommentaireRubrique commentaire_;
    const CommentaireRubrique commentaireLu_;
    QString titre_;
    bool active_ = true;
    std::vector<Row> elements_;
    Row shown_;
    MemoryRows rows_{*this, 1, [this] { return int(elements_.size()); },
                     [this](int row) { shown_ = elements_[row]; }};
};

// False when the user gave up.
bool saisitLigne(BulletinEnSaisie& bulletin, const std::shared_ptr<FicheLigne>& fiche)
{
    if (OuvreEcran(ecranLigne, fiche, {.alwaysModal = true}) != Commande::Valider)
        return false;
    fiche->apply(bulletin);
    return true;
}

} // namespace

bool editLigne(BulletinEnSaisie& bulletin, F_RUB rubrique)
{
    return saisitLigne(bulletin, std::make_shared<FicheLigne>(bulletin, rubrique));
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

void BRUB_G_RubriquesSalarie(RecordNumber salarie, const std::vector<RecordNumber>& autres,
                             const std::function<bool(const F_SAL&)>& accepte)
{
    // The line shown is that of the first who can take what is typed.
    std::vector<RecordNumber> salaries{salarie};
    salaries.insert(salaries.end(), autres.begin(), autres.end());
    QStringList sans, partis;
    const auto candidat = openFile<F_SAL>();
    std::erase_if(salaries, [&](RecordNumber position) {
        const bool refused = readAt(candidat, position) && accepte && !accepte(candidat);
        if (refused)
            (candidat->SA_Etat_Paie == EtatPaie::Parti ? partis : sans)
                << identiteSalarie(candidat);
        return refused;
    });
    // Nobody expects a line for who has left, unless he alone was selected.
    if (salaries.empty())
        sans << partis;
    const auto nameThem = [&sans] {
        if (!sans.isEmpty())
            MAIN_AfficheBoite(Boite::Information, programText(u"BSSANS"), listeAbregee(sans));
    };
    if (salaries.empty())
        return nameThem();

    const std::optional<F_RUB> rubrique =
        chooseRubrique(0, [](const F_RUB& r) { return r.RU_activite != 0; });
    if (!rubrique)
        return;
    const VerrouSalarie verrou(salaries.front());
    BulletinEnSaisie bulletin;
    if (!verrou || !bulletin.load(salaries.front()) || !addToBulletin(bulletin, *rubrique))
        return;
    // After a failed save he finds what he had typed.
    const auto saisie = std::make_shared<FicheLigne>(bulletin, *rubrique, int(salaries.size()));
    do {
        if (!saisitLigne(bulletin, saisie))
            return;
    } while (!bulletin.save());

    for (const RecordNumber autre : std::span(salaries).subspan(1)) {
        const Sablier waiting;
        const VerrouSalarie tenu(autre, true);
        BulletinEnSaisie sien;
        const bool read = sien.load(autre);
        const bool done = tenu && read && (!accepte || accepte(sien.salarie())) &&
                          sien.addRubrique(*rubrique) && saisie->apply(sien) && sien.save();
        if (!done && read)
            sans << identiteSalarie(sien.salarie());
    }
    nameThem();
}

} // namespace ravo
