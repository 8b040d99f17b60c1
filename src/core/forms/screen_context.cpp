#include "core/forms/screen_context.h"

namespace ravo {

namespace {

StandardBinder standardBinder;
StandardNumbers standardNumbers;

FieldHandler conditional(std::function<bool()> condition, Answer otherwise)
{
    return [condition = std::move(condition), otherwise](FieldCall& call) {
        if (call.validating())
            return call.changed() ? Answer::YesRedisplay : Answer::Yes;
        return condition() ? Answer::Yes : otherwise;
    };
}

} // namespace

void setStandardBinder(StandardBinder binder, StandardNumbers numbers)
{
    standardNumbers = std::move(numbers);
    standardBinder = std::move(binder);
}

ContexteEcran::ContexteEcran() : FileOwner(EcranCourant() ? &EcranCourant()->Contexte() : nullptr)
{
}

ContexteEcran::~ContexteEcran()
{
    ContexteEcran::release();
}

void ContexteEcran::bind(int group, int number, ValueRef value)
{
    values_[{group, number}] = value;
}

void ContexteEcran::bindGroup(int group, std::function<ValueRef(int)> numbering)
{
    groups_[group] = std::move(numbering);
}

void ContexteEcran::giveNumbers(DescripteurChamp& champ) const
{
    if (standardNumbers && !champ.NomDonnee.isEmpty())
        standardNumbers(*this, champ);
}

ValueRef ContexteEcran::resolve(const DescripteurChamp& champ)
{
    if (const ValueRef value = names_(champ))
        return value;
    if (const auto value = values_.find({champ.CodeFile, champ.CodeChamp}); value != values_.end())
        return value->second;
    if (const auto group = groups_.find(champ.CodeFile); group != groups_.end()) {
        if (const ValueRef value = group->second(champ.CodeChamp))
            return value;
    }
    return standardBinder ? standardBinder(*this, champ) : ValueRef();
}

HandlerTable& ContexteEcran::handlers()
{
    TMDIChildDeBase* running = FenetreEnTraitement();
    const bool inOwnInit = running && running->EnInitialisation() && &running->Contexte() == this;
    return inOwnInit ? running->handlers() : handlers_;
}

void ContexteEcran::onField(const FieldKey& key, FieldHandler handler)
{
    handlers().addField(key, std::move(handler));
}

void ContexteEcran::onField(const FieldKey& key, FieldEvents events)
{
    onField(key, handlerOf(std::move(events)));
}

void ContexteEcran::onValidate(const FieldKey& key, FieldHandler validate)
{
    onField(key, FieldEvents{.validate = std::move(validate)});
}

void ContexteEcran::enabledIf(const FieldKey& key, std::function<bool()> condition)
{
    onField(key, conditional(std::move(condition), Answer::Disabled));
}

void ContexteEcran::visibleIf(const FieldKey& key, std::function<bool()> condition)
{
    onField(key, conditional(std::move(condition), Answer::Hidden));
}

void ContexteEcran::onRequest(int number, ScreenHandler handler)
{
    handlers().addScreen(number, std::move(handler));
}

void ContexteEcran::atRelease(std::function<void()> action)
{
    releaseActions_.push_back(std::move(action));
}

void ContexteEcran::release()
{
    while (!releaseActions_.empty()) {
        const std::function<void()> action = std::move(releaseActions_.back());
        releaseActions_.pop_back();
        action();
    }
}

void ContexteEcran::attachField(FieldKind type, int noFonction)
{
    DescripteurChamp champ;
    champ.TypeChamp = type;
    champ.NoFonction = noFonction;
    attachedFields_.push_back(champ);
}

} // namespace ravo
