// Speech from microphone to speaker on a simulated clock, over a network with jitter and 5 % loss.
// A beep every second shows the delay; between the beeps a hum shows the gaps. The blocks that a
// real speaker is ahead (60 to 80 ms) come on top.

#include <map>
#include <numeric>
#include <random>

#include "kit/base/thread/CThreadManager.h"
#include "support/media/Speech.h"

namespace {

constexpr int stepMs = 10;
constexpr size_t stepSamples = soundRate / 1000 * stepMs;

double mean(std::span<const int> values) {
    return std::accumulate(values.begin(), values.end(), 0.0) / std::ssize(values);
}

void run(int jitterMs, double drift, int seconds) {
    Talker teacher(1), student(2);
    teacher.engine->StartMic();
    student.engine->StartSpeaker();
    const Sound hum = tone(200, stepSamples, 2000), beep = tone(1000, stepSamples, 25000);

    std::mt19937 random(1);
    std::multimap<int, std::string> network;
    std::vector<int> delays;
    int spoken = 0, beepAt = -1, gaps = 0;
    for (int now = 0; now < seconds * 1000; now += stepMs) {
        for (; spoken * stepMs < now * (1 + drift); ++spoken) {
            if (spoken % 100 == 50) beepAt = now - stepMs;
            teacher.sound.speak(spoken % 100 / 5 == 10 ? beep : hum);
        }
        for (std::string& packet : std::exchange(teacher.sent, {}))
            if (random() % 100 >= 5) network.emplace(now + random() % (jitterMs + 1), packet);
        for (; !network.empty() && network.begin()->first <= now; network.erase(network.begin()))
            student.receive(network.begin()->second);

        const double heard = loudness(student.sound.hear(stepSamples));
        if (heard > 6000 && beepAt >= 0) delays.push_back(now - std::exchange(beepAt, -1));
        gaps += heard < 300;
    }
    const std::span all(delays);
    std::printf(
        "jitter %3d ms, drift %+.1f %%, %4d s: delay %3.0f ms (first minute %3.0f, last %3.0f; "
        "goal %d), silent %.2f %% of the time\n",
        jitterMs, drift * 100, seconds, mean(all), mean(all.first(55)), mean(all.last(55)),
        60 + jitterMs + 100, 100.0 * gaps * stepMs / 1000 / seconds);
}

double hertzOf(std::span<const int16_t> sound) {
    int crossings = 0;
    for (size_t i = 1; i < sound.size(); ++i) crossings += (sound[i - 1] < 0) != (sound[i] < 0);
    return crossings / 2.0 * soundRate / std::ssize(sound);
}

/// The connection hangs once, and then all comes at once. Each second has a pitch of its own, which
/// tells when it was said.
void runWithHang(int hangMs) {
    constexpr int start = 20'000;
    constexpr size_t window = 5 * stepSamples;
    const auto pitchOf = [](int second) { return 300 + 100 * (second % 30); };
    Talker teacher(1), student(2);
    teacher.engine->StartMic();
    student.engine->StartSpeaker();
    std::vector<std::string> held;
    Sound heard;
    int second = 0;
    std::printf("after %5d ms without packets, the delay of each second:", hangMs);
    for (int now = 0; now < start + hangMs + 15'000; now += stepMs) {
        Sound spoken = tone(pitchOf(now / 1000), soundRate);
        teacher.sound.speak(std::span(spoken).first(stepSamples));
        for (std::string& packet : std::exchange(teacher.sent, {})) held.push_back(packet);
        if (now < start || now >= start + hangMs)
            for (const std::string& packet : std::exchange(held, {})) student.receive(packet);
        std::ranges::copy(student.sound.hear(stepSamples), std::back_inserter(heard));
        if (heard.size() < 2 * window) continue;
        const double before = hertzOf(std::span(heard).last(2 * window).first(window));
        const double last = hertzOf(std::span(heard).last(window));
        for (int said = std::max(second + 1, now / 1000 - 15); said <= now / 1000; ++said)
            if (std::max(std::abs(before - pitchOf(said)), std::abs(last - pitchOf(said))) < 40) {
                second = said;
                if (now > start) std::printf(" %d", now - 2 * 5 * stepMs - said * 1000);
            }
    }
    std::printf("\n");
}

} // namespace

int main() {
    CThreadManager::Instance();
    for (const int jitter : {0, 60, 200}) run(jitter, 0, 180);
    run(60, -0.001, 300);
    run(60, 0.001, 3600);
    for (const int hang : {500, 1000, 2000, 3000, 10'000}) runWithHang(hang);
    CThreadManager::Shutdown();
}
