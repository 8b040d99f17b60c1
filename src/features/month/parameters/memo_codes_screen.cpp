// The list of the memo codes, from which a new company takes whole families of items and constants.
#include "features/month/registration.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/forms/marks/marked_set.h"
#include "core/runtime/texts.h"
#include "toolkit/screens/lists/list_commands.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

#include <QSet>

namespace ravo {

std::function<void(const TDescripteurBase*, const EnsembleMarques&, const EnsembleMarques&)>
    TraitementDesModeles;

namespace {

constexpr int ecranCodesMemo = 398;

class ListeCodesMemo : public ContexteStandard {
public:
    explicit ListeCodesMemo(const TDescripteurBase* plan) : plan_(plan)
    {
        bind(200, 1, code_);
        bind(200, 2, texte_);
        bind(200, 3, marque_);
        onValidate(champCommandes, [this](FieldCall& call) { return mark(call.command); });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return handOver(); });
    }

    void init() override
    {
        ContexteStandard::init();
        MENU_RetireCommande(!TraitementDesModeles, Commande::Valider);
        FIN_STD_DeclareRaccourci(Qt::Key_Plus, {Command::Field, Commande::Marquer});
        FIN_STD_DeclareRaccourci(Qt::Key_Minus, {Command::Field, Commande::Demarquer});
        MemoryRows::declare(*this, 1, memos_, [this](const KeyedText& memo) { load(memo); });
    }

private:
    void load(const KeyedText& memo)
    {
        code_ = memo.key.mid(1).trimmed();
        texte_ = memo.text;
        marque_ = ticked_.contains(code_) ? "*" : "";
    }

    Answer mark(int commande)
    {
        if (commande == 0 || memos_.empty())
            return Answer::Yes;
        if (commande == Commande::Marquer || (commande == Commande::Modifier && marque_.isEmpty()))
            ticked_ << code_;
        else
            ticked_.remove(code_);
        return Answer::YesRedisplay;
    }

    template <DictionaryRecord R>
    EnsembleMarques bearers(ShortString<5> R::*memo) const
    {
        EnsembleMarques marks;
        for (const R& record : records(openFile<R>(plan_), 1)) {
            if (ticked_.contains((record.*memo).text().trimmed()))
                marks.add(record.NoEnreg);
        }
        return marks;
    }

    ScreenAnswer handOver()
    {
        if (ticked_.isEmpty() || !TraitementDesModeles)
            return ScreenAnswer::Stay;
        TraitementDesModeles(plan_, bearers(&F_CST::CT_CodeMemo), bearers(&F_RUB::RU_CodeMemo));
        return ScreenAnswer::Close;
    }

    const TDescripteurBase* plan_;
    const std::vector<KeyedText> memos_ = programTextsWithPrefix(u"Q");
    QSet<QString> ticked_;
    QString code_;
    QString texte_;
    QString marque_;
};

} // namespace

bool hasMemoCodes()
{
    return !programTextsWithPrefix(u"Q").empty();
}

void QST_L_LanceQuestionnaire(const TDescripteurBase* plan)
{
    OuvreEcran(ecranCodesMemo, std::make_shared<ListeCodesMemo>(plan));
}

} // namespace ravo
