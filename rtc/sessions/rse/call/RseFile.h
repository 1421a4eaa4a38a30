#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <cstdio>
#include <memory>
#include <string>

namespace Lumarc {

/// One file that a call's peer is sending. What has been written stays on the disk, whole or not.
class RseFile {
public:
    enum class Progress { Failed, More, Complete };

    /// The first write makes the file in `folder`, under a name of our own: the sender's is only passed on.
    RseFile(std::string folder, std::string name, std::string userData, uint64_t length);

    Progress Write(rtc::ByteSpan content);

    const std::string& name() const { return _name; }
    const std::string& userData() const { return _userData; }
    /// Empty until the first write.
    const std::string& path() const { return _path; }

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    bool create();

    const std::string _folder;
    const std::string _name;
    const std::string _userData;
    const uint64_t _length;
    std::string _path;
    std::unique_ptr<std::FILE, Close> _file;
    uint64_t _written = 0;
};

} // namespace Lumarc
