#include "core/session/assistants/assistant_engine.h"

#include "core/runtime/exceptions.h"
#include "core/runtime/texts.h"

#include <QFile>

namespace ravo {
namespace {

QString takeField(QString& line)
{
    const qsizetype end = line.indexOf(u'|');
    if (end < 0)
        return {};
    const QString field = line.left(end);
    line.remove(0, end + 1);
    return field;
}

int takeNumber(QString& line, const QString& place)
{
    const QString field = takeField(line);
    bool valid = true;
    const int number = field.trimmed().isEmpty() ? 0 : field.toInt(&valid);
    if (!valid)
        throw Error(programText(u"ASSLIG").arg(place));
    return number;
}

} // namespace

int TLstReponse::Valeur(const QString& nom) const
{
    const auto found = std::ranges::find(reponses_, nom, &std::pair<QString, int>::first);
    return found == reponses_.end() ? 0 : found->second;
}

void TLstReponse::FixeValeur(const QString& nom, int valeur)
{
    const auto found = std::ranges::find(reponses_, nom, &std::pair<QString, int>::first);
    if (found == reponses_.end())
        reponses_.emplace_back(nom, valeur);
    else
        found->second = valeur;
}

TMoteurAssistant::TMoteurAssistant(const QString& liens, int premiere,
                                   std::unique_ptr<TLstReponse> reponses)
    : reponses_(std::move(reponses))
{
    QFile file(liens);
    if (!file.open(QIODevice::ReadOnly))
        throw Error(liens + " : " + file.errorString());
    int number = 0;
    for (const QByteArray& line : file.readAll().split('\n')) {
        ++number;
        const QString text = QString::fromUtf8(line).remove(u'\r');
        if (!text.isEmpty())
            addLine(text, QString("%1:%2").arg(liens).arg(number));
    }
    const Etape* first = etape(premiere);
    if (!first)
        throw Error(programText(u"ASSLIG").arg(liens));
    parcours_ = {first};
}

void TMoteurAssistant::addLine(const QString& ligne, const QString& lieu)
{
    QString rest = ligne;
    const int numero = takeNumber(rest, lieu);
    const int suivante = takeNumber(rest, lieu);
    const int ecran = takeNumber(rest, lieu);
    const QString page = takeField(rest);
    const QString condition = takeField(rest);

    const auto known = std::ranges::find(etapes_, numero, [](auto& each) { return each->numero; });
    Etape& etape = known != etapes_.end()
                       ? **known
                       : *etapes_.emplace_back(std::make_unique<Etape>(numero, ecran, page));
    const auto same = std::ranges::find(etape.transitions, suivante, &Transition::suivante);
    Transition& transition =
        same != etape.transitions.end() ? *same : etape.transitions.emplace_back(suivante);
    transition.conditions.push_back(condition);
}

const TMoteurAssistant::Etape* TMoteurAssistant::etape(int numero) const
{
    const auto found = std::ranges::find(etapes_, numero, [](auto& each) { return each->numero; });
    return found == etapes_.end() ? nullptr : found->get();
}

// Blanks around a name or a value are part of it.
bool TMoteurAssistant::holds(const QString& condition) const
{
    QString terms = condition;
    terms.replace(" et ", ";", Qt::CaseInsensitive);
    terms = terms.trimmed();
    return terms.isEmpty() || std::ranges::all_of(terms.split(u';'), [&](const QString& term) {
               return term.isEmpty() ||
                      reponses_->Valeur(term.section(u'=', 0, 0)) == term.section(u'=', 1).toInt();
           });
}

void TMoteurAssistant::EcranSuivant()
{
    for (const Transition& transition : courante().transitions) {
        if (std::ranges::none_of(transition.conditions,
                                 [this](const QString& each) { return holds(each); }))
            continue;
        const Etape* next = etape(transition.suivante);
        if (next && next != &courante())
            parcours_.push_back(next);
        return;
    }
}

void TMoteurAssistant::EcranPrecedent()
{
    if (parcours_.size() > 1)
        parcours_.pop_back();
}

} // namespace ravo
