// Remote calls.
#include "engine/core/Frame.h"
#include "engine/core/Log.h"
#include "engine/net/Client.h"

void Client::Call(NetView& view, const char* name, Target target, const Bytes& arguments)
{
    if (!InRoom() || !view.Id()) return Notice(std::string("Network: nobody can hear the call ") + name);
    const int id = view.Id(); // the view may be gone when the call returns
    const int addressee = target.kind == CallTarget::Master ? master : target.actor;
    const bool alone = target.kind >= CallTarget::Master && addressee == Local().number;
    if (!alone) SendCall(id, name, target.kind, target.actor, arguments);
    if (alone || target.kind == CallTarget::All || target.kind == CallTarget::AllBuffered)
        RunCall(id, name, arguments, {&Local(), Local().number, ServerTime()});
}

// Also on components that are off: spectators' missions are. Those that never woke have nothing to answer with.
void Client::RunCall(int id, std::string_view name, std::span<const uint8_t> arguments, const MessageInfo& info)
{
    const Ref<NetView> view = NetView::Find(id);
    bool taken = false;
    if (view)
        for (const Ref<NetCallable>& callable : view->node->AllHere<NetCallable>()) {
            const Ref<Component> component = callable.As<Component>();
            if (!component || !component->HasCreated()) continue;
            try {
                taken |= callable->TakeCall({name, arguments, info});
            } catch (const BadMessage& fault) {
                taken = true;
                if (MayComplain())
                    LogWarning("Network: the call " + std::string(name) + " was dropped: " + fault.what(),
                               component.Pointer());
            } catch (...) {
                taken = true, ReportException(component.Pointer(), name);
            }
        }
    if (!taken && MayComplain())
        Notice("Network: nobody takes the call " + std::string(name) + " to view " + std::to_string(id));
}
