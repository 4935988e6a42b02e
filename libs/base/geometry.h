#pragma once

#include <algorithm>
#include <cmath>

namespace orvan {

// All lengths are PDF points (1/72 inch) in double precision; PDFium's floats widen on entry.

struct Point {
    double x = 0;
    double y = 0;
    bool operator==(const Point&) const = default;
};

struct Size {
    double width = 0;
    double height = 0;
};

// A PDF rectangle: y grows upwards, so bottom <= top once normalised.
struct Rect {
    double left = 0;
    double bottom = 0;
    double right = 0;
    double top = 0;

    double width() const { return right - left; }
    double height() const { return top - bottom; }
    double area() const { return std::abs(width() * height()); }
    bool empty() const { return right <= left || top <= bottom; }

    // PDF allows any two opposite corners.
    Rect normalised() const {
        return {std::min(left, right), std::min(bottom, top), std::max(left, right),
                std::max(bottom, top)};
    }
    Rect intersected(const Rect& other) const {
        return {std::max(left, other.left), std::max(bottom, other.bottom),
                std::min(right, other.right), std::min(top, other.top)};
    }
    bool operator==(const Rect&) const = default;
};

// Around both.
inline Rect united(const Rect& a, const Rect& b) {
    return {std::min(a.left, b.left), std::min(a.bottom, b.bottom), std::max(a.right, b.right),
            std::max(a.top, b.top)};
}

// The six numbers of a PDF transformation [a b c d e f].
struct Matrix {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    Point apply(Point p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }

    // First this, then `next`: the order in which `cm` operators nest.
    Matrix then(const Matrix& next) const {
        return {a * next.a + b * next.c,          a * next.b + b * next.d,
                c * next.a + d * next.c,          c * next.b + d * next.d,
                e * next.a + f * next.c + next.e, e * next.b + f * next.d + next.f};
    }

    // The smallest upright rectangle around the transformed one.
    Rect bounds(const Rect& r) const {
        const Point p[] = {apply({r.left, r.bottom}), apply({r.right, r.bottom}),
                           apply({r.right, r.top}), apply({r.left, r.top})};
        Rect out{p[0].x, p[0].y, p[0].x, p[0].y};
        for (const Point& q : p)
            out = united(out, {q.x, q.y, q.x, q.y});
        return out;
    }
};

}  // namespace orvan
