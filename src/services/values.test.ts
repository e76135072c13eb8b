/*
 * Checks small functions that convert, compare or format values: emptiness, validation, rounding,
 * distances, prices, colours, words, document types, page routes and platform URLs. They are
 * mostly pure functions, tested with tables of input and result. Those that depend on the clinic
 * get a fake application object with just the settings they read. The formatting of numbers also
 * depends on the language of the shared `document`, which a test therefore has to reset.
 */
import { describe, expect, it } from "vitest";
import { translateIDType } from "../core/formats/identity-documents.ts";
import { formatPrice } from "../core/formats/money.ts";
import { formatPageRoute } from "../core/navigation/page-route.ts";
import { ApiV3Module } from "../core/requests/api-urls.ts";
import { fakeKiv } from "../core/testing.ts";
import { formatDiscountOrSurcharge } from "../records/discount-or-surcharge.ts";
import { hexToRGB, hexToRgb } from "../utilities/colors.ts";
import { formatDistanceToPrint, getDistanceFromLatLonInKm, myPositionIn } from "../utilities/distance.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { getMinPropertyValueInObjArray, orderArrayByProperty } from "../utilities/lists.ts";
import { round } from "../utilities/numbers.ts";
import { upperCaseFirstLetterEveryWord } from "../utilities/text.ts";
import { validator } from "../utilities/validator.ts";
import { utilities } from "./index.ts";

describe("emptiness", () => {
  // The outer list holds a single row, so one test receives all these values as its arguments.
  it.each([["", null, undefined, "null", "undefined", [], {}, new Date()]])(
    "is true for empty texts, lists and objects, and for dates",
    (...values) => {
      // Collects the values that break the rule, so that a failure shows which ones they are.
      expect(values.filter((value) => !empty(value) || !realEmpty(value))).toEqual([]);
    },
  );

  it("is true for zero and false with `empty`, but not with `realEmpty`", () => {
    const falsyValues = [0, "0", false];
    expect(falsyValues.map((value) => empty(value))).toEqual([true, true, true]);
    expect(falsyValues.map((value) => realEmpty(value))).toEqual([false, false, false]);
  });

  it("is false for all other values", () => {
    // The limits of the rule: NaN is falsy but not empty, "0.0" is not treated like "0", and a key
    // with an undefined value still counts as content. A `File` is not empty either, although a
    // `Date` is.
    const values = [Number.NaN, " ", "0.0", "false", true, [0], { a: undefined }, () => 0, new File(["x"], "scan.pdf")];
    expect(values.filter((value) => empty(value))).toEqual([]);
  });
});

describe("the validator", () => {
  it("accepts the phone numbers that the platform accepts", () => {
    // Five digits are enough, and four are not. The method is passed on without its object, so it
    // must work without `this`.
    expect(["+12345", "12345"].every(validator.isPhoneNumber)).toBe(true);
    expect(["1234", "123 456", "12-3456", "12345+", "٣٤٥٦٧"].some(validator.isPhoneNumber)).toBe(false);
    // A number is not converted to text but causes an error. The cast only silences the type
    // checker.
    expect(() => validator.isPhoneNumber(12345 as never)).toThrow(TypeError);
  });

  // The numeric host shows that a port is accepted and that the parts of an IP address are not
  // limited to 255.
  it.each([
    "ana.ruiz@clinic.example.com",
    "Ana+test@clinic.es",
    "o'neill@clinic.travel",
    "ana@10.0.0.999:8080",
    "dr.weber@praxis.health",
  ])("accepts the email address %j", (email) => {
    expect(validator.isEmail(email)).toBe(true);
  });

  it.each([
    "ana..ruiz@clinic.com",
    ".ana@clinic.com",
    "ana@clinic",
    "ana@clinic.c",
    "aná@clinic.com",
    "ana@clinic.com ",
  ])("rejects the email address %j", (email) => {
    expect(validator.isEmail(email)).toBe(false);
  });

  // Guards against a pattern that tries ever more ways to split the text. The first text has about
  // 40,000 characters before the @, and the second about 4,000 after it. Both fail only at their
  // end, and together they must take less than half a second.
  it("checks a long, almost valid text quickly", () => {
    const start = performance.now();
    validator.isEmail(`${"a.".repeat(20_000)}@`);
    validator.isEmail(`a@${"a.".repeat(2000)}!`);
    expect(performance.now() - start).toBeLessThan(500);
  });
});

describe("functions for numbers", () => {
  // Without a mode, halves are rounded away from zero, so -2.5 gives -3, whereas `Math.round`
  // gives -2. 1.005 gives 1 because its binary value is slightly below 1.005. The modes differ
  // only for halves: 3.5 becomes 4 with "EVEN" and 3 with "ODD".
  it.each([
    [1.955, 2, undefined, 1.96],
    [1.005, 2, undefined, 1],
    [-2.5, 0, undefined, -3],
    [2.5, 0, "PHP_ROUND_HALF_EVEN", 2],
    [3.5, 0, "PHP_ROUND_HALF_EVEN", 4],
    [-2.5, 0, "PHP_ROUND_HALF_EVEN", -2],
    [2.5, 0, "PHP_ROUND_HALF_ODD", 3],
    [3.5, 0, "PHP_ROUND_HALF_ODD", 3],
    [2.5, 0, "PHP_ROUND_HALF_DOWN", 2],
    [-2.5, 0, "PHP_ROUND_HALF_DOWN", -2],
    [-1.26, 1, undefined, -1.3],
  ])("round %d to %d decimals with the mode %s: %d", (value, precision, mode, result) => {
    expect(round(value, precision, mode)).toBe(result);
  });

  it("calculate and format distances", () => {
    // With 0 decimals, `toBeCloseTo` accepts a difference of less than half a kilometre.
    expect(getDistanceFromLatLonInKm(41.9028, 12.4964, 45.4642, 9.19)).toBeCloseTo(477, 0);
    const position = { latitude: 45, longitude: 9 };
    // With 0 as the last argument, not even the same position is a match.
    expect(myPositionIn(position, position, 0)).toBe(false);
    // The unit is chosen before rounding, so 0.9995 km is shown as "1000 m " and not as "1 km ". A
    // distance of 0 has no text.
    expect([0.2345, 0.9995, 1, 12.34, 0].map(formatDistanceToPrint)).toEqual([
      "235 m ",
      "1000 m ",
      "1 km ",
      "12.3 km ",
      undefined,
    ]);
  });

  it("format prices, percentages and distances in the page's language", () => {
    const KIV = fakeKiv({ config: { getCurrencySymbol: () => "€" } });
    // A function, so that the same calls run again after the language has changed.
    const getTexts = () => [
      formatPrice(KIV, "9.50"),
      formatPrice(KIV, 120),
      formatPrice(KIV, "from 9.50"),
      formatDiscountOrSurcharge(KIV, "-", "0", "12.5"),
      formatDiscountOrSurcharge(KIV, "+", 1, 2.9),
      formatDistanceToPrint(1.52),
    ];
    // Whole prices have no decimals, others have two. A text that is not a number only gets the
    // currency symbol. For discounts and surcharges, "0" leads to a percentage here and 1 to an
    // amount.
    expect(getTexts()).toEqual(["€\u00a09.50", "€\u00a0120", "€\u00a0from 9.50", "-12.5%", "+€\u00a02.90", "1.5 km "]);
    document.documentElement.lang = "it";
    expect(getTexts()).toEqual(["€\u00a09,50", "€\u00a0120", "€\u00a0from 9.50", "-12,5%", "+€\u00a02,90", "1,5 km "]);
    // The tests in this file share the document, so the Italian number format would otherwise
    // remain for later ones.
    document.documentElement.lang = "";
  });

  it("find the lowest price above zero, and order by price", () => {
    const slots = [{ price: 0 }, { price: "12.5" }, { price: 3 }];
    // The price 0 is skipped and "12.5" is compared as a number. Without any usable price the
    // result is -1, as the next line shows.
    expect(getMinPropertyValueInObjArray(fakeKiv(), slots, "price")).toBe(3);
    expect(getMinPropertyValueInObjArray(fakeKiv(), [{ price: "" }, { price: null }], "price")).toBe(-1);
    const numbers = [{ price: 2 }, { price: 10 }, { price: 3 }];
    // The minus sign reverses the order. Sorted as texts, the result would be 3, 2, 10.
    expect(numbers.toSorted(orderArrayByProperty("-price")).map(({ price }) => price)).toEqual([10, 3, 2]);
  });
});

describe("functions for texts", () => {
  it("parse hexadecimal colours", () => {
    // Each digit of the short form is doubled, so `f` becomes `ff`, which is 255.
    expect(hexToRgb("#fff")).toEqual({ r: 255, g: 255, b: 255 });
    expect(hexToRgb("0A0b0c")).toEqual({ r: 10, g: 11, b: 12 });
    expect(hexToRgb("#12345")).toBeNull();
    // This function differs from the one above only in the case of its name, but returns a CSS
    // text with the opacity.
    expect(hexToRGB("#ff0000", 0.5)).toBe("rgba(255, 0, 0, 0.5)");
  });

  it("capitalise words", () => {
    // A word that begins with an accented letter keeps its small initial.
    expect(upperCaseFirstLetterEveryWord("MARIA dOLORES élena")).toBe("Maria Dolores élena");
  });

  // Type 1 has its own label with the prefix +34, which takes precedence over the configured
  // "Passport". Types without a configured name are called "Document".
  it.each([
    ["1", "+34", "Idnumber_es"],
    [1, "+33", "Passport"],
    [2, "+34", "Residence Permit"],
    [0, "+34", "Document"],
    [undefined, "+34", "Document"],
  ])("name the ID document of type %s at a clinic with the country code %s: %s", (code, defaultPrefix, label) => {
    const settings: Record<string, unknown> = { defaultPrefix, idtypes: { 1: "Passport", 2: "Residence Permit" } };
    const KIV = fakeKiv({ config: { getInstanceConfig: (key: string) => settings[key] } });
    expect(translateIDType(KIV, code)).toBe(label);
  });
});

describe("functions for routes of pages and URLs of the platform", () => {
  // The page's name is put before the route unless the route already begins with it. Without a
  // route, the page's name is used. "cancel" belongs to the reservations page, and a missing page
  // means the current one.
  it.each([
    ["search", "query/x", "search", "search/query/x"],
    ["reservations", "reservations/print/5", "reservations", "reservations/print/5"],
    ["cancel", undefined, "reservations", "reservations/cancel"],
    ["home", undefined, "home", "home"],
    [undefined, "now", "profile", "profile/now"],
  ])(
    "on the profile page, convert { page: %o, route: %o } to { page: %o, route: %o }",
    (page, route, targetPage, targetRoute) => {
      const KIV = fakeKiv({ getCurrentPage: () => "profile" });
      expect(formatPageRoute(KIV, page, route)).toEqual({ page: targetPage, route: targetRoute });
    },
  );

  it("use default parameters instead of the caller's parameters with the same name", () => {
    const values: Record<string, unknown> = {
      hostname: "book.example",
      restapi: { subpath: "api/v3" },
      dbName: "demo",
    };
    const config = {
      isLocalHost: () => false,
      get: (key: string) => values[key],
      getAjaxDefaultParamsV3: () => ({ version: "1.1", lang: "es" }),
    };
    // The caller's "en" is replaced by the default "es", while `userid`, which has no default, is
    // kept.
    const request = { searchPath: "users/5", querystring: { userid: 5, lang: "en" } };
    expect(ApiV3Module.getRestApi_AjaxUrl(fakeKiv({ config }), request)).toBe(
      "https://book.example/api/v3/demo/users/5?userid=5&lang=es&version=1.1",
    );
  });

  it("throw an error without the application object", () => {
    // The cast lets the test leave out an argument that the types require.
    expect(() => utilities.log(undefined as never, "text")).toThrow(ReferenceError);
    expect(() => formatPageRoute(undefined as never)).toThrow("The KIV parameter is missing.");
  });
});
