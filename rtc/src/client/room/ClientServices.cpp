#include "rtc/src/client/room/ClientServices.h"

#include "rtc/src/zos/Log.h"

namespace vyx {

std::string inLogFolder(const std::string& name) {
    const std::string folder = Zos_CfgGetLogDir();
    return (folder.empty() ? "." : folder) + "/" + name;
}

} // namespace vyx
