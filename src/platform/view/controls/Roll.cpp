#include "platform/view/controls/Roll.h"

#include <algorithm>
#include <cmath>

namespace ui {
namespace {

constexpr double friction = 2;      // 1/s: speed falls to a seventh each second
constexpr double stiffness = 14;    // 1/s, of a spring that doesn't swing
constexpr double crawl = 8;         // points a second that count as standing still
constexpr double flick = 250;       // points a second that turn a page
constexpr double nearEnough = 0.25; // points

double slide(double velocity, double seconds) {
    return velocity / friction * (1 - std::exp(-friction * seconds));
}

} // namespace

Roll Roll::settle(double from, double velocity, double to) {
    Roll roll;
    roll.from_ = roll.springFrom_ = from;
    roll.velocity_ = roll.springVelocity_ = velocity;
    roll.end_ = to;
    const double step = 1.0 / 60;
    while (std::abs(roll.springAt(roll.duration_) - to) > nearEnough ||
           std::abs(roll.springVelocity(roll.duration_)) > 4 * crawl)
        roll.duration_ += step;
    return roll;
}

Roll Roll::release(double from, double velocity, Range range, double step) {
    const double outside = from - range.cut(from);
    // Content that is thrown back inside fast enough passes the end instead of stopping there.
    const bool returns =
        outside * velocity < 0 && std::abs(velocity) > stiffness * std::abs(outside);
    if (outside != 0 && !returns) return settle(from, velocity, range.cut(from));
    const auto stepped = [&](double at) {
        return step > 0 ? range.first + std::round((at - range.first) / step) * step : at;
    };
    if (std::abs(velocity) <= crawl) return settle(from, 0, range.cut(stepped(from)));

    Roll roll;
    roll.from_ = from;
    roll.velocity_ = velocity;
    roll.slides_ = roll.duration_ = std::log(std::abs(velocity) / crawl) / friction;
    roll.end_ = from + slide(velocity, roll.slides_);
    const double wall = velocity > 0 ? range.last : range.first;
    if ((roll.end_ - wall) * velocity <= 0) {
        const double end = stepped(roll.end_);
        // The way is too short to slow down on: the spring draws the content there.
        if ((end - from) * velocity <= 0 || std::abs(end - from) < step / 2)
            return settle(from, 0, end);
        roll.velocity_ *= (end - from) / (roll.end_ - from);
        roll.end_ = end;
        return roll;
    }

    // The moment at which the content gets to the end of the way.
    roll.slides_ = -std::log(1 - (wall - from) * friction / velocity) / friction;
    roll.end_ = roll.springFrom_ = wall;
    roll.duration_ = roll.slides_;
    const double speed = velocity * std::exp(-friction * roll.slides_);
    roll.springVelocity_ = speed;
    roll.duration_ += settle(wall, speed, wall).duration_;
    return roll;
}

Roll Roll::page(double from, double velocity, Range range, double pageSize) {
    const double pages = (range.cut(from) - range.first) / pageSize;
    double page = std::round(pages);
    if (velocity > flick) page = std::ceil(pages);
    if (velocity < -flick) page = std::floor(pages);
    const double to = range.cut(range.first + page * pageSize);
    // No faster than what the spring can stop there.
    const double most = stiffness * std::abs(to - from);
    return settle(from, std::clamp(velocity, -most, most), to);
}

Roll Roll::eased(double from, double to, double seconds) {
    Roll roll;
    roll.eased_ = true;
    roll.from_ = from;
    roll.end_ = to;
    roll.duration_ = seconds;
    return roll;
}

double Roll::springAt(double seconds) const {
    const double away = springFrom_ - end_;
    return end_ +
           (away + (springVelocity_ + stiffness * away) * seconds) * std::exp(-stiffness * seconds);
}

double Roll::at(double seconds) const {
    if (seconds >= duration_) return end_;
    if (eased_) {
        const double part = std::max(seconds, 0.0) / duration_;
        return from_ + (end_ - from_) * part * part * (3 - 2 * part);
    }
    if (seconds < slides_) return from_ + slide(velocity_, seconds);
    return springAt(seconds - slides_);
}

double Roll::springVelocity(double seconds) const {
    constexpr double moment = 0.001;
    return (springAt(seconds + moment) - springAt(seconds)) / moment;
}

double Roll::velocity(double seconds) const {
    if (seconds >= slides_) return springVelocity(seconds - slides_);
    return velocity_ * std::exp(-friction * seconds);
}

double Roll::momentum(double seconds) const { return seconds < slides_ ? velocity(seconds) : 0; }

void Roll::shift(double by) {
    from_ += by;
    springFrom_ += by;
    end_ += by;
}

double rubber(double beyond, double size) {
    return beyond * 0.55 * size / (size + 0.55 * std::abs(beyond));
}

double unrubber(double seen, double size) {
    return seen * size / (0.55 * (size - std::min(std::abs(seen), size * 0.99)));
}

} // namespace ui
