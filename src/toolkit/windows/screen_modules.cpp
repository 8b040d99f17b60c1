// A window whose context and screen change together, beside a part that stays.
#include "core/forms/screen_reader.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QBoxLayout>
#include <QScopedValueRollback>

namespace ravo {

void TMyMDIChild::endModule()
{
    if (!base_)
        return;
    contexte_->release();
    contexte_->attachTo(nullptr);
    endedModules_.push_back(std::exchange(contexte_, std::exchange(base_, nullptr)));
    handlers_.clear();
    inheritHandlers();
}

bool TMyMDIChild::ChangeModule(int numero,
                               const std::function<std::shared_ptr<ContexteEcran>()>& create)
{
    bool changed = false;
    run([&] {
        ScreenDescription page = readScreen(numero);
        if (base_) {
            ScreenCall close{Entete().MsgClose};
            if (!leaveField() || askHandler(close) != ScreenAnswer::Close)
                return;
            contexte_->done();
            endModule();
        }

        std::shared_ptr<ContexteEcran> module = create();
        changed = module != nullptr;
        if (!module) {
            // The fields of the old module must not outlive it.
            module = std::make_shared<ContexteEcran>();
            page.root.children.clear();
        }
        if (!side_) {
            side_ = std::exchange(body_, nullptr);
            centre_->setStretchFactor(side_, 0);
        }
        base_ = std::exchange(contexte_, std::move(module));
        contexte_->attachTo(this);
        inheritHandlers();
        commands_->reset();
        keys_.clear();
        description_ = std::move(page);
        buildBody();
        {
            const QScopedValueRollback initialising(initialising_, true);
            contexte_->init();
        }
        showNewBody();
    });
    return changed;
}

} // namespace ravo
