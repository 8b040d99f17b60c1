#include "toolkit/fields/web/ax_extension.h"

#include <QVBoxLayout>

namespace ravo {
namespace {

std::map<QUuid, TAXExtension::Fabrique>& factories()
{
    static std::map<QUuid, TAXExtension::Fabrique> all;
    return all;
}

} // namespace

void TAXExtension::saveClasse(const QUuid& classe, Fabrique fabrique)
{
    factories()[classe] = std::move(fabrique);
}

bool TAXExtension::CreeControle()
{
    const auto factory = factories().find(classe_);
    if (factory == factories().end())
        return false;
    controle_ = factory->second(&hote_);
    controle_->evenement = [this](int dispId, QVariantList& parametres) {
        if (const auto action = evenements_.find(dispId); action != evenements_.end())
            action->second(parametres);
    };
    auto* layout = new QVBoxLayout(&hote_);
    layout->setContentsMargins({});
    layout->addWidget(controle_->fenetre());
    return true;
}

void TAXExtension::DetruitControle()
{
    if (controle_)
        controle_->evenement = [](int, QVariantList&) {};
    controle_.reset();
}

QVariant TAXExtension::LitPropriete(int dispId) const
{
    return controle_ ? controle_->LitPropriete(dispId) : QVariant();
}

void TAXExtension::EcritPropriete(int dispId, const QVariant& valeur)
{
    if (controle_)
        controle_->EcritPropriete(dispId, valeur);
}

void TAXExtension::FixeEvenement(int dispId, std::function<void(QVariantList&)> action)
{
    evenements_[dispId] = std::move(action);
}

} // namespace ravo
