#include "core/maintenance/company/assistant_answers.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/maintenance/company/company_lists.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/session/reservations.h"

namespace ravo {
namespace {

const QString Prefix = "STEASS";

bool findQuestion(const File<F_QUESTION>& questions, const QString& code)
{
    PrepareCleQuestionNature(*questions, NatureQuestion::Assistant, code);
    return questions && found(SCHERCHER(questions, 1));
}

// Opened only when a question is missing.
class Plan {
public:
    std::optional<F_QUESTION> question(const QString& code)
    {
        if (!opened_) {
            opened_.emplace(FileType::StandardPlan);
            if (openPlanStandard(*opened_))
                questions_ = openFile<F_QUESTION>(&*opened_);
        }
        return findQuestion(questions_, code) ? std::optional(*questions_) : std::nullopt;
    }

private:
    std::optional<ScopedBases> opened_;
    File<F_QUESTION> questions_;
};

bool storeAnswer(const QString& code, int valeur)
{
    const auto reponses = openFile<F_REPONSE>();
    PrepareCleReponse(*reponses, {}, code);
    const bool known = found(SCHERCHER(reponses, 1));
    if (!known)
        PrepareCleReponse(*reponses, {}, code);
    reponses->REP_REPONSE = valeur;
    return written(known ? SMODIFIER(reponses) : SCREER(reponses));
}

} // namespace

void TLstReponseAssistantPaie::ChargeReponses()
{
    const auto questions = openFile<F_QUESTION>();
    const auto reponses = openFile<F_REPONSE>();
    PrepareCleQuestionNature(*questions, NatureQuestion::Assistant, Prefix);
    for (const F_QUESTION& question : recordsFromKey(questions, 1)) {
        const QString code = question.QUEST_Code;
        if (question.QUEST_NatureDeLaQuestion != NatureQuestion::Assistant ||
            !code.startsWith(Prefix))
            break;
        PrepareCleReponse(*reponses, {}, code);
        if (found(SCHERCHER(reponses, 1)))
            FixeValeur(code.mid(Prefix.size()), int(reponses->REP_REPONSE));
    }
}

bool TLstReponseAssistantPaie::SauveReponses()
{
    std::optional<Reservation> reservation;
    if (fonction_ != 0 && !reservation.emplace(ReserveTraitementCompatible(fonction_)))
        return false;
    Plan plan;
    std::vector<F_QUESTION> missing;
    std::vector<std::pair<QString, int>> kept;
    const auto questions = openFile<F_QUESTION>();
    for (const auto& [nom, valeur] : reponses_) {
        const QString code = Prefix + nom;
        if (!findQuestion(questions, code)) {
            const std::optional<F_QUESTION> question = plan.question(code);
            if (!question)
                continue;
            missing.push_back(*question);
        }
        kept.emplace_back(code, valeur);
    }

    Transaction transaction;
    for (const F_QUESTION& question : missing) {
        *questions = question;
        questions.setRecordNumber(0);
        if (!written(SCREER(questions)))
            return false;
    }
    for (const auto& [code, valeur] : kept) {
        if (!storeAnswer(code, valeur))
            return false;
    }
    return transaction.commit();
}

} // namespace ravo
