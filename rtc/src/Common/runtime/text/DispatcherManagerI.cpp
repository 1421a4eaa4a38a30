#include "rtc/src/Common/runtime/text/DispatcherManagerI.h"

namespace Common {

Handle<TextDispatcher> DispatcherManagerI::createDispatcher(const String& name, int form,
                                                            const Handle<TextSender>& sender) {
    if (!sender || (form != StreamXml && form != StreamJson))
        return nullptr;
    const auto dispatcher = makeHandle<TextDispatcherI>(this, name, form, sender);
    if (!add("DispatcherManagerI::createDispatcher", name, dispatcher))
        return nullptr;
    dispatcher->open();
    return dispatcher;
}

void DispatcherManagerI::deactivate() {
    _suspended = true;
    forEach(&TextDispatcherI::terminateCalls);
}

} // namespace Common
