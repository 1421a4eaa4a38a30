#include "app/main/desktop/DataLock.h"

#include "app/base/AppFolders.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace mirovo {

DataLock::DataLock()
    : _file(open(QFile::encodeName(AppFolders::data() + "/lock").constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)),
      _isHeldByAnother(_file >= 0 && flock(_file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {}

// The file stays: another program may just have opened it.
DataLock::~DataLock() {
    if (_file >= 0)
        close(_file);
}

} // namespace mirovo
