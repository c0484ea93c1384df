#include "engine/core/Files.h"

#include "engine/core/Log.h"
#include "engine/core/NumberText.h"
#include "engine/core/Ticks.h"

#include <algorithm>
#include <cerrno>
#include <condition_variable>
#include <csignal>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <fnmatch.h>
#include <list>
#include <map>
#include <mutex>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {
constexpr std::string_view temporaryEnding = ".unfinished";

FileResult Failure(std::string_view path, std::string_view doing, int code)
{
    return {std::string(path) + " can't be " + std::string(doing) + ": " + std::strerror(code)};
}

std::string FullPath(const std::string& path)
{
    std::error_code ignored;
    const fs::path full = fs::absolute(path, ignored).lexically_normal();
    return full.has_filename() ? full.string() : full.parent_path().string();
}

// Moves finished temporary files into place, one after another in the order of writing, each after its content has
// reached the disk.
class Mover {
public:
    ~Mover()
    {
        {
            std::lock_guard lock(guard);
            ending = true;
        }
        wake.notify_all();
        if (thread.joinable()) thread.join();
    }

    // Where the newest content of a path is. Hold the lock while the answer is in use.
    std::unique_lock<std::mutex> Lock() { return std::unique_lock(guard); }
    const std::string& Newest(const std::string& path) const
    {
        const auto found = newest.find(path);
        return found == newest.end() ? path : found->second;
    }

    std::string TemporaryFor(const std::string& path)
    {
        std::lock_guard lock(guard);
        return path + '.' + std::to_string(getpid()) + '-' + std::to_string(++number) + std::string(temporaryEnding);
    }

    void Add(const std::string& path, std::string temporary, int file, bool onlyNew)
    {
        {
            std::lock_guard lock(guard);
            // Content that nobody will ever need is not worth a wait for the disk.
            std::erase_if(moves, [&](const Move& move) { return move.path == path && !move.running && Drop(move); });
            newest[path] = temporary;
            moves.push_back({path, std::move(temporary), file, onlyNew});
            if (!thread.joinable()) thread = std::thread([this] { Run(); });
        }
        wake.notify_all();
    }

    void Forget(const std::string& path) // with the lock held
    {
        newest.erase(path);
        for (Move& move : moves)
            if (move.path == path) move.cancelled = true;
    }

    void Settle()
    {
        std::unique_lock lock(guard);
        settled.wait(lock, [this] { return moves.empty(); });
    }

    bool IsNewest(const std::string& path) const { return newest.contains(path); }
    template<class F> void EachNewest(F&& visit) const
    {
        for (const auto& [path, temporary] : newest) visit(path);
    }

private:
    struct Move {
        std::string path, temporary;
        int file;
        bool onlyNew;
        bool running = false, cancelled = false;
    };

    static bool Drop(const Move& move)
    {
        close(move.file);
        unlink(move.temporary.c_str());
        return true;
    }

    void Run()
    {
        std::unique_lock lock(guard);
        for (;;) {
            wake.wait(lock, [this] { return ending || !moves.empty(); });
            if (moves.empty()) return;
            Move& move = moves.front();
            move.running = true;
            int failure = 0;
            if (!move.cancelled) {
                lock.unlock();
                if (fsync(move.file) != 0 && errno != EINVAL && errno != ENOTSUP) failure = errno;
                lock.lock();
            }
            Finish(move, failure);
            moves.pop_front();
            if (moves.empty()) settled.notify_all();
        }
    }

    void Finish(Move& move, int failure) // with the lock held
    {
        close(move.file);
        if (!move.cancelled && failure == 0) {
            const unsigned flags = move.onlyNew ? RENAME_NOREPLACE : 0;
            if (renameat2(AT_FDCWD, move.temporary.c_str(), AT_FDCWD, move.path.c_str(), flags) != 0) {
                failure = errno;
                if (flags && failure == EINVAL) // a file system that knows no flags
                    failure = rename(move.temporary.c_str(), move.path.c_str()) == 0 ? 0 : errno;
            }
        }
        if (move.cancelled || failure != 0) unlink(move.temporary.c_str());
        if (failure != 0) LogError(Failure(move.path, "written", failure).error + ". The old file stays.");
        const auto current = newest.find(move.path);
        if (current != newest.end() && current->second == move.temporary) newest.erase(current);
    }

    std::mutex guard;
    std::condition_variable wake, settled;
    std::map<std::string, std::string> newest; // path -> temporary file
    std::list<Move> moves;
    uint64_t number = 0;
    bool ending = false;
    std::thread thread;
};

Mover& TheMover()
{
    static Mover mover;
    return mover;
}

// The newest content of a path, opened; -1 and errno without one.
int OpenNewest(const std::string& path)
{
    Mover& mover = TheMover();
    const auto lock = mover.Lock();
    return open(mover.Newest(FullPath(path)).c_str(), O_RDONLY | O_CLOEXEC);
}

bool StatNewest(const std::string& path, struct stat& facts)
{
    Mover& mover = TheMover();
    const auto lock = mover.Lock();
    return stat(mover.Newest(FullPath(path)).c_str(), &facts) == 0;
}

template<class Container> FileResult ReadAll(const std::string& path, Container& to)
{
    const int file = OpenNewest(path);
    if (file < 0) return Failure(path, "read", errno);
    struct stat facts {};
    int failure = fstat(file, &facts) != 0 ? errno : S_ISDIR(facts.st_mode) ? EISDIR : 0;
    Container content;
    size_t filled = 0;
    while (failure == 0) {
        content.resize(std::max(filled + 4096, static_cast<size_t>(facts.st_size) + 1));
        const ssize_t got = read(file, content.data() + filled, content.size() - filled);
        if (got < 0 && errno != EINTR) failure = errno;
        if (got == 0) break;
        if (got > 0) filled += static_cast<size_t>(got);
    }
    close(file);
    if (failure != 0) return Failure(path, "read", failure);
    content.resize(filled);
    to = std::move(content);
    return {};
}

FileResult WriteAll(const std::string& path, const void* data, size_t size, bool onlyNew)
{
    const std::string full = FullPath(path);
    if (fs::is_directory(full)) return Failure(path, "written", EISDIR);
    Mover& mover = TheMover();
    std::string temporary = mover.TemporaryFor(full);
    const int file = open(temporary.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
    if (file < 0) return Failure(path, "written", errno);
    const char* rest = static_cast<const char*>(data);
    while (size > 0) {
        const ssize_t written = write(file, rest, size);
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) {
            const int failure = written < 0 ? errno : ENOSPC;
            close(file);
            unlink(temporary.c_str());
            return Failure(path, "written", failure);
        }
        rest += written;
        size -= static_cast<size_t>(written);
    }
    mover.Add(full, std::move(temporary), file, onlyNew);
    return {};
}
} // namespace

FileResult Files::CreateFolders(const std::string& path)
{
    std::error_code failure;
    fs::create_directories(path, failure);
    if (failure) return {path + " can't be created: " + failure.message()};
    return {};
}

bool Files::Exists(const std::string& path)
{
    struct stat facts {};
    return StatNewest(path, facts) && S_ISREG(facts.st_mode);
}

bool Files::FolderExists(const std::string& path)
{
    std::error_code ignored;
    return fs::is_directory(path, ignored);
}

int64_t Files::Size(const std::string& path)
{
    struct stat facts {};
    return StatNewest(path, facts) ? int64_t{facts.st_size} : -1;
}

std::vector<std::string> Files::List(const std::string& folder, std::string_view pattern)
{
    const std::string wanted(pattern);
    std::vector<std::string> found;
    const auto add = [&](const std::string& name) {
        if (!name.ends_with(temporaryEnding) && fnmatch(wanted.c_str(), name.c_str(), 0) == 0)
            found.push_back(Join(folder, name));
    };
    Mover& mover = TheMover();
    const auto lock = mover.Lock();
    std::error_code ignored;
    for (const auto& entry : fs::directory_iterator(folder, ignored))
        if (entry.is_regular_file(ignored)) add(entry.path().filename().string());
    const std::string full = FullPath(folder);
    mover.EachNewest([&](const std::string& path) {
        if (FolderOf(path) == full) add(NameOf(path));
    });
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
}

FileResult Files::ReadText(const std::string& path, std::string& text)
{
    FileResult result = ReadAll(path, text);
    if (result && text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
    return result;
}

FileResult Files::ReadBytes(const std::string& path, std::vector<uint8_t>& bytes) { return ReadAll(path, bytes); }

FileResult Files::WriteText(const std::string& path, std::string_view text)
{
    return WriteAll(path, text.data(), text.size(), false);
}

FileResult Files::WriteBytes(const std::string& path, std::span<const uint8_t> bytes)
{
    return WriteAll(path, bytes.data(), bytes.size(), false);
}

FileResult Files::CreateNew(const std::string& path, std::span<const uint8_t> bytes)
{
    if (Exists(path) || FolderExists(path)) return Failure(path, "written", EEXIST);
    return WriteAll(path, bytes.data(), bytes.size(), true);
}

FileResult Files::Copy(const std::string& from, const std::string& to)
{
    std::vector<uint8_t> bytes;
    if (FileResult read = ReadBytes(from, bytes); !read) return read;
    return WriteBytes(to, bytes);
}

FileResult Files::Move(const std::string& from, const std::string& to)
{
    Settle(); // rare: no need for a faster way
    if (rename(from.c_str(), to.c_str()) != 0) return Failure(from, "moved", errno);
    return {};
}

FileResult Files::Delete(const std::string& path)
{
    const std::string full = FullPath(path);
    Mover& mover = TheMover();
    const auto lock = mover.Lock();
    mover.Forget(full);
    if (unlink(full.c_str()) != 0 && errno != ENOENT) return Failure(path, "deleted", errno);
    return {};
}

static constexpr int64_t unixEpoch = 621'355'968'000'000'000; // in ticks

int64_t Files::LastWriteTime(const std::string& path)
{
    struct stat facts {};
    if (!StatNewest(path, facts)) return 0;
    return unixEpoch + int64_t{facts.st_mtim.tv_sec} * ticksPerSecond + facts.st_mtim.tv_nsec / 100;
}

FileResult Files::SetLastWriteTime(const std::string& path, int64_t utcTicks)
{
    const int64_t since1970 = utcTicks - unixEpoch;
    int64_t seconds = since1970 / ticksPerSecond, rest = since1970 % ticksPerSecond;
    if (rest < 0) seconds--, rest += ticksPerSecond;
    const timespec times[2] = {{0, UTIME_OMIT}, {static_cast<time_t>(seconds), static_cast<long>(rest * 100)}};
    Mover& mover = TheMover();
    const auto lock = mover.Lock();
    if (utimensat(AT_FDCWD, mover.Newest(FullPath(path)).c_str(), times, 0) != 0) return Failure(path, "dated", errno);
    return {};
}

void Files::DeleteUnfinished(const std::string& folder)
{
    std::error_code ignored;
    for (const auto& entry : fs::recursive_directory_iterator(folder, ignored)) {
        const std::string path = entry.path().string();
        if (!path.ends_with(temporaryEnding)) continue;
        const size_t dash = path.rfind('-'), dot = path.rfind('.', dash); // NAME.PROCESS-NUMBER.unfinished
        int process = 0;
        const bool known = dot != path.npos && ParseNumber(path.substr(dot + 1, dash - dot - 1), process);
        if (known && kill(process, 0) != 0 && errno == ESRCH) unlink(path.c_str());
    }
}

void Files::Settle() { TheMover().Settle(); }

std::string Files::Join(std::string_view folder, std::string_view name)
{
    std::string path(folder);
    if (!path.empty() && path.back() != '/') path += '/';
    return path.append(name);
}

std::string Files::NameOf(std::string_view path) { return std::string(path.substr(path.rfind('/') + 1)); }

std::string Files::NameWithoutEnding(std::string_view path)
{
    const std::string name = NameOf(path);
    return name.substr(0, name.rfind('.'));
}

std::string Files::FolderOf(std::string_view path)
{
    const size_t slash = path.rfind('/');
    return std::string(slash == path.npos ? "." : slash == 0 ? "/" : path.substr(0, slash));
}

bool Files::IsForbidden(char c)
{
    const auto code = static_cast<unsigned char>(c);
    return code < 32 || code == 127 || (code < 128 && std::strchr("/\\:*?\"<>|", c));
}

std::string Files::SafeName(std::string_view name, char replacement)
{
    std::string safe(name);
    for (char& c : safe)
        if (IsForbidden(c)) c = replacement;
    return safe;
}
