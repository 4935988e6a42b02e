#pragma once

#include <string_view>

namespace orvan::form_scripts {

// What the scripts of forms expect to find, before they run. It stands on the values `__fields` and
// `__numbers`, by field name, and `__value` `__name` and `__number` of the field itself.
inline constexpr std::string_view prelude = R"js(
function __typed(text, number) {
    if (typeof number === "number") return number;
    return text !== "" && isFinite(text) && String(Number(text)) === text ? Number(text) : text;
}
function __own(values, name) {
    return Object.prototype.hasOwnProperty.call(values, name) ? values[name] : undefined;
}
var event = { value: __typed(__value, __number), rc: true, name: "Calculate", type: "Field" };
var __assigned = [];
function getField(name) {
    name = String(name);
    if (name === __name) return event.target;
    var text = __own(__fields, name);
    var value = text === undefined ? "" : __typed(text, __own(__numbers, name));
    return {
        name: name,
        get value() { return value; },
        set value(other) {
            if (text !== undefined && name && String(other) !== String(value)) __assigned.push(name);
            value = other;
        }
    };
}
function __left_alone() {
    return __assigned.map(function (name) { return name.replace(/\0/g, "") + "\0"; }).join("") + "\0";
}
event.target = {
    name: __name,
    get value() { return event.value; },
    set value(other) { event.value = other; }
};
event.targetName = __name;
function __grouped(digits, separator) { return digits.replace(/\B(?=(\d{3})+$)/g, separator); }
function __formatted(value, style, flags, precision, kind) {
    var number = Number(value), size = Math.abs(number);
    if (kind === "s") return String(value).slice(0, precision);
    if (kind === "x") return Math.trunc(size).toString(16).toUpperCase();
    var parts = (kind === "d" ? String(Math.trunc(size)) : size.toFixed(precision === undefined ? 6 : precision)).split(".");
    var point = style === 2 || style === 3 ? "," : ".";
    var whole = __grouped(parts[0], style === 0 ? "," : style === 2 ? "." : style === 4 ? "'" : "");
    var sign = number < 0 ? "-" : flags.indexOf("+") >= 0 ? "+" : flags.indexOf(" ") >= 0 ? " " : "";
    return sign + whole + (parts.length > 1 ? point + parts[1] : "");
}
var util = {
    printf: function (format) {
        var next = 1, values = arguments;
        return String(format).replace(
            /%(?:,([0-4]))?([+ 0#]*)(\d*)(?:\.(\d+))?([dfsx])|%%/g,
            function (all, style, flags, width, precision, kind) {
                if (!kind) return "%";
                var text = __formatted(values[next++], style === undefined ? 1 : Number(style), flags,
                                       precision === undefined ? undefined : Number(precision), kind);
                if (flags.indexOf("0") < 0 || kind === "s") return text.padStart(Number(width));
                var sign = /^[-+ ]/.test(text) ? text[0] : "";
                return sign + text.slice(sign.length).padStart(Number(width) - sign.length, "0");
            });
    }
};
function __members(name) {
    if (__own(__fields, name) !== undefined) return [name];
    var inside = Object.keys(__fields).filter(function (one) { return one.startsWith(name + "."); });
    return inside.length ? inside : [name];
}
function AFMakeField(value) { return { value: value }; }
function AFMakeNumber(value) {
    var number = parseFloat(String(value).replace(",", "."));
    return isNaN(number) ? 0 : number;
}
function AFMakeArrayFromList(list) { return String(list).split(","); }
function AFSimple(operation, a, b) {
    switch (String(operation).toUpperCase()) {
        case "SUM": return a + b;
        case "PRD": return a * b;
        case "AVG": return (a + b) / 2;
        case "MIN": return Math.min(a, b);
        case "MAX": return Math.max(a, b);
        default: return a;
    }
}
function AFSimple_Calculate(operation, names) {
    operation = String(operation).toUpperCase();
    if (typeof names === "string") names = AFMakeArrayFromList(names);
    names = [].concat.apply([], Array.prototype.map.call(names, __members));
    var result = operation === "PRD" ? 1 : 0;
    for (var i = 0; i < names.length; i++) {
        var number = AFMakeNumber(String(getField(names[i]).value).trim());
        if (i === 0 && (operation === "MIN" || operation === "MAX")) result = number;
        else result = operation === "AVG" ? result + number : AFSimple(operation, result, number);
    }
    if (operation === "AVG" && names.length > 0) result /= names.length;
    event.value = result;
}
function AFRange_Validate(hasLeast, least, hasMost, most) {
    var number = typeof event.value === "number" ? event.value : parseFloat(event.value);
    if ((hasLeast && number < least) || (hasMost && number > most)) {
        event.rc = false;
        __limits = { least: hasLeast ? Number(least) : null, most: hasMost ? Number(most) : null };
    }
}
var __limits = null, __said = "";
function __verdict() {
    return JSON.stringify({ taken: Boolean(event.rc), said: __said, limits: __limits });
}
function __afNoop() {}
var AFNumber_Format = __afNoop, AFPercent_Format = __afNoop, AFDate_Format = __afNoop,
    AFDate_FormatEx = __afNoop, AFTime_Format = __afNoop, AFTime_FormatEx = __afNoop,
    AFSpecial_Format = __afNoop, AFNumber_Keystroke = __afNoop,
    AFPercent_Keystroke = __afNoop, AFDate_Keystroke = __afNoop, AFDate_KeystrokeEx = __afNoop,
    AFTime_Keystroke = __afNoop, AFTime_KeystrokeEx = __afNoop, AFSpecial_Keystroke = __afNoop,
    AFSpecial_KeystrokeEx = __afNoop;
)js";

// For validations, which tell people why they refuse a value.
inline constexpr std::string_view telling = R"js(
var app = {
    alert: function (what) {
        __said = String(what !== null && typeof what === "object" ? what.cMsg : what);
    }
};
)js";

}  // namespace orvan::form_scripts
