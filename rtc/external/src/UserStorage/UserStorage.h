#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// A user's files in the cloud, "#UserStoragePub". The service fixes the types and their order; we interpret no value,
// so the names of the parameters are no promise.
namespace UserStorage {

using Common::Stream, Common::String, Common::StrVec;

struct PathInfoEntry {
    long long value1 = 0;
    String text1;
    String text2;
    long long value2 = 0;
    unsigned char byteValue = 0;

    auto fields() { return std::tie(value1, text1, text2, value2, byteValue); }
};

using PathInfoMap = std::map<String, PathInfoEntry>;

#define USER_STORAGE_PUB_OPERATIONS(OP)                                                                                \
    OP(quickUpload, (String path, String category, String props, long long size, Stream digest), ())                   \
    OP(upload,                                                                                                         \
       (String path, String category, String props, bool overwrite, long long size, Stream digest,                     \
        long long lifetime),                                                                                           \
       (String server, String session, String token))                                                                  \
    OP(upload2,                                                                                                        \
       (String path, String category, String props, bool overwrite, long long size, Stream digest, Stream data), ())   \
    OP(append, (String path, long long size, Stream digest),                                                           \
       (long long offset, String server, String session, String token))                                                \
    OP(append2, (String path, long long offset, Stream digest, Stream data), ())                                       \
    OP(download, (String path, long long offset, long long length),                                                    \
       (long long size, String server, String session, String token))                                                  \
    OP(download2, (String path, long long offset, int length), (Stream data))                                          \
    OP(move, (String from, String to), ())                                                                             \
    OP(remove, (String path), ())                                                                                      \
    OP(save, (String source, String path, String category, long long lifetime), ())                                    \
    OP(setProps, (String path, String category, String props, int flags), ())                                          \
    OP(pathInfo, (String path, long long first, long long count), (PathInfoMap entries))                               \
    OP(categoryCapacity, (String category),                                                                            \
       (long long usedBytes, long long maxBytes, long long files, long long maxFiles))                                 \
    OP(share, (String path, String user), (String link))                                                               \
    OP(unshare, (String path, String user), ())                                                                        \
    OP(unshareAll, (String path), ())                                                                                  \
    OP(sharedPaths, (String user, long long first, long long count), (StrVec paths))                                   \
    OP(sharedUsers, (String path, long long first, long long count), (StrVec users))                                   \
    OP(setPassword, (String path, String password, bool replace), (String link))                                       \
    OP(deletePassword, (String path), ())                                                                              \
    OP(getLink, (String path, String password), (String link))
COMMON_INTERFACE(UserStoragePub, UserStorage, USER_STORAGE_PUB_OPERATIONS);

} // namespace UserStorage
