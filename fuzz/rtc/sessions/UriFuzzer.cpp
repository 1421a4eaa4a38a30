#include "rtc/sessions/names/UserUri.h"
#include "rtc/sessions/rse/conference/ConfUri.h"

#include <cstdlib>

// A URI that is rebuilt from its parts says the same, less the password.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    if (const auto user = Mtc_UserParseUri(text);
        user && "[" + user->type + ":" + user->id + "@" + user->realm + "]" != text)
        std::abort();

    const std::string complete = "vyxi://r?agent=a&number=1&title=&video=1&viewmode=1&vidquality=0&vidsquare=0&";
    for (const std::string& uri : {text, complete + text}) {
        rtc::rse::uriWithoutSecrets(uri);
        auto props = Rse_ConfParseUri(uri);
        const auto rebuilt = props ? Rse_ConfUri(*props) : std::nullopt;
        if (!rebuilt)
            continue;
        props->erase(kRseConfPwdKey);
        if (Rse_ConfParseUri(*rebuilt) != props)
            std::abort();
    }
    return 0;
}
