#include "app/Options.h"
#include "engine/net/Transport.h"

#include <charconv>
#include <cstring>
#include <string_view>

namespace {
template<class Number> bool ReadNumber(const char* text, Number& value)
{
    const char* end = text + std::strlen(text);
    auto [stop, error] = std::from_chars(text, end, value);
    return error == std::errc() && stop == end && value >= 0;
}
bool ReadNumber(const char* text, std::string& value) { return value = text, true; }
} // namespace

Options Options::Read(int count, char** words)
{
    Options o;
    for (int i = 1; i < count && o.error.empty(); ++i) {
        const std::string_view word = words[i];
        auto flag = [&](const char* name, bool& value) { return word == name && (value = true); };
        auto with = [&](const char* name, auto& value) {
            if (word != name) return false;
            if (i + 1 >= count || !ReadNumber(words[i + 1], value)) o.error = std::string(name) + " needs a value";
            ++i;
            return true;
        };
        const bool known = flag("--off-screen", o.offScreen) || flag("--phone", o.phone) || flag("--real", o.real) ||
                           flag("--strict", o.strict) || flag("--help", o.help) || flag("--online", o.online) ||
                           with("--scene", o.scene) || with("--seconds", o.seconds) || with("--picture", o.picture) ||
                           with("--data", o.data) || with("--cores", o.cores) || with("--width", o.width) ||
                           with("--height", o.height) || with("--server", o.server) || with("--probe", o.probe) ||
                           with("--frame", o.frame);
        if (!known) o.error = "unknown option " + std::string(word);
    }
    if (!o.server.empty() && !NetAddress::Read(o.server, usualServicePort).port) o.error = "--server needs HOST:PORT";
    return o;
}

const char* Options::Help()
{
    return "Open City: drive through a town.\n\n"
           "  --scene NAME       start in this scene\n"
           "  --off-screen       no window; draws into memory and runs as fast as it can\n"
           "  --seconds N        end after so many seconds of game time\n"
           "  --picture FILE     leave the last picture as PNG\n"
           "  --width W, --height H\n"
           "  --data FOLDER      keep saves, preferences and reports there\n"
           "  --online           join other players at once, in any open room or a new one\n"
           "  --server HOST:PORT the room service for playing with others (the program room_server)\n"
           "  --phone            play as on a phone\n"
           "  --cores N          use so many processors\n"
           "  --probe NAME[:OPERATION]   run a test bench in the live game and print its verdict\n"
           "     --frame SECONDS   length of each frame on its clock\n"
           "     --real            on the wall clock\n"
           "     --strict          skipped checks count as failed\n"
           "  --help             this text\n";
}
