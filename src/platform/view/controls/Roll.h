#pragma once

namespace ui {

/// How one coordinate moves on after it was let go of: it slows down, springs back from an end, or
/// comes to rest at a place of its own. A pure function of the seconds since then; all else is in
/// points and points a second.
class Roll {
public:
    /// The offsets between which there is something to see.
    struct Range {
        double first;
        double last;
        double cut(double value) const {
            return value < first ? first : value > last ? last : value;
        }
    };

    static Roll still(double at) { return settle(at, 0, at); }
    /// With a step (0: none), it comes to rest a multiple of that from the first end.
    static Roll release(double from, double velocity, Range range, double step);
    /// To the page that the finger was heading for, at most the next one.
    static Roll page(double from, double velocity, Range range, double pageSize);
    static Roll settle(double from, double velocity, double to);
    static Roll eased(double from, double to, double seconds);

    double at(double seconds) const;
    double velocity(double seconds) const;
    double momentum(double seconds) const; // its velocity while nothing but friction acts, then 0
    double end() const { return end_; }
    double duration() const { return duration_; }
    void shift(double by); // the same movement somewhere else

private:
    double springAt(double seconds) const;
    double springVelocity(double seconds) const;

    double from_ = 0;
    double velocity_ = 0;
    double slides_ = 0; // seconds of slowing down, before the spring takes over
    bool eased_ = false;
    double springFrom_ = 0;
    double springVelocity_ = 0;
    double end_ = 0;
    double duration_ = 0;
};

/// How far past its end something is shown that a finger has dragged `beyond` it, in a view of that
/// size: less and less far. unrubber() gives back how far the finger went.
double rubber(double beyond, double size);
double unrubber(double seen, double size);

} // namespace ui
