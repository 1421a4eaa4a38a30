#pragma once

namespace mirovo {

/// Held for as long as this program uses the app's data. The kernel ends it with the process, however that ends.
class DataLock {
public:
    DataLock();
    ~DataLock();
    DataLock(const DataLock&) = delete;
    DataLock& operator=(const DataLock&) = delete;

    /// Whether another program uses the same data. False also where the file system can't tell.
    bool isHeldByAnother() const { return _isHeldByAnother; }

private:
    int _file;
    bool _isHeldByAnother;
};

} // namespace mirovo
