/*
 * Registers the helpers once with a fake KIV and then renders small templates, so that
 * registration, the passing of arguments and escaping are tested together. One table compares
 * rendered texts, the other shows by "main" or "else" which part of a block a condition has
 * chosen. The remaining tests run the generated key script as a function and look up templates for
 * both layouts.
 */
import Handlebars from "handlebars";
import { beforeAll, expect, it } from "vitest";
import { loadRightTemplate, registerTemplate, templateEngine } from "../../framework/templates.ts";
import { extendPhrases } from "../../translations/translator.ts";
import { constants } from "../constants.ts";
import { fakeKiv } from "../testing.ts";
import { registerTemplateHelpers } from "./template-helpers.ts";

/**
 * The phone number contains markup to make escaping visible. The text "0" counts as empty, so
 * `configValue` returns its fallback for `off`.
 */
const settings: Record<string, unknown> = { adminPhone: "555 <1>", flag: "1", off: "0" };
/**
 * The fake configuration reads this variable at each call, so a test can change the layout after
 * the registration.
 */
let isMobile = false;

beforeAll(() => {
  registerTemplateHelpers(
    fakeKiv({
      constants,
      config: { getInstanceConfig: (name: string) => settings[name], isMobile: () => isMobile },
      isLoggedIn: () => true,
      // An id instead of true: without an argument it is reduced to a boolean before the
      // comparison.
      isKioskKiv: () => "7",
      getLoggedUserDataField: () => ({}),
      getDbName: () => "demo",
    }),
  );
  extendPhrases({ Call: "Call %{0} & ask for %{1}" });
});

/** Compiles a template and renders it. The app's own templates are compiled by the build. */
const renderTemplate = (template: string, data: object = {}) =>
  Handlebars.compile(template)(data, { helpers: templateEngine.helpers as never });

// An undefined result, as from `formatDate` with kind 2, renders as nothing. "none4demo" joins a
// fallback, a constant and the result of a KIV method.
it.each([
  ['{{translate "Call" "conf:adminPhone" name}}', "Call 555 &lt;1&gt; &amp; ask for &lt;b&gt;Ana"],
  ['{{translate "No such phrase"}}', "No such phrase"],
  ["{{convertBR notes}}", "&lt;img&gt;<br>second<br>third"],
  ["{{convertBR zero}}", ""],
  [
    '{{formatDate "05/03/2024" 0}}|{{formatDate "05/03/2024" 1}}|{{formatDate "05/03/2024" 2}}',
    "05 Mar|05 Marzo 2024|",
  ],
  ["{{start_date_day}}.{{start_date_year_abbr}}", "1.24"],
  ["{{formattedAreaTitleWidget}}", "Centre - San Remo"],
  ["{{getTagFromTagImg tag}} {{getImgFromTagImg tag}} {{getImgFromTagImg city}}", "Parking icon.png san REMO"],
  ['{{arrayToStringWithJoiner list}} {{arrayToStringWithJoiner list "-"}}', "a,b a-b"],
  ['{{configValue "off" "none"}}{{getConfigConstant "OPERATOR"}}{{KIVFunction "getDbName"}}', "none4demo"],
  ['{{math "7.5" "-" 2}}', "5.5"],
])("renders %s as %j", (template, expected) => {
  // The start is five minutes past midnight in UTC. A helper that used local time would show 31
  // December 2023 in a time zone west of it.
  const data = {
    name: "<b>Ana",
    notes: "<img>\r\nsecond\nthird",
    zero: "0",
    start_date_timestamp: Date.UTC(2024, 0, 1, 0, 5) / 1000,
    webTitle: "Centre",
    city: "san REMO",
    tag: "Parking__icon.png",
    list: ["a", "b"],
  };
  expect(renderTemplate(template, data)).toBe(expected);
});

// "10" is less than "9" here, because two texts are compared character by character.
it.each([
  ['ifCond 1 "==" "1"', true],
  ['ifCond 1 "===" "1"', false],
  ['ifCond 1 "=~" "1"', false],
  ['ifCond "10" "<" "9"', true],
  ['checkConfig "flag" "==" 1', true],
  ['mathCondition 7 "/" 2 "*" 2 "==" 6', true],
  ["greater 2 2", false],
  ['greater 2 2 "equal"', true],
  ["isLoggedIn", true],
  ["hasParents", false],
  ["isKioskKiv", true],
  ["isKioskKiv false", false],
  ['isStringNotEmpty "   "', false],
  ['indexOf "abc" "b"', true],
])("evaluates {{#%s}} as %s", (condition, expected) => {
  // The closing tag takes the name without the arguments. `word` comes from the data, so the block
  // must be rendered with the same context.
  const name = condition.split(" ")[0];
  expect(renderTemplate(`{{#${condition}}}{{word}}{{else}}else{{/${name}}}`, { word: "main" })).toBe(
    expected ? "main" : "else",
  );
});

it("onlyNumberInput allows only digits and editing keys", () => {
  // Triple braces leave the script unescaped; otherwise its `&&` and `<` would become entities and
  // the function could not be created.
  const isKeyAllowed = new Function("event", renderTemplate("{{{onlyNumberInput}}}"));
  const press = (keyCode: number, modifierKeys = {}) => Boolean(isKeyAllowed({ keyCode, ...modifierKeys }));
  expect([48, 57, 96, 105, 8, 9, 13, 35, 39, 46].map((code) => press(code))).not.toContain(false);
  // Down lies directly after the permitted arrow keys, and Shift turns a digit key into another
  // character.
  expect([press(40), press(65), press(48, { shiftKey: true })]).toEqual([false, false, false]);
  expect([press(65, { ctrlKey: true }), press(86, { metaKey: true })]).toEqual([true, true]);
});

it("uses the phone layout's template if there is one", () => {
  const [desktopTemplate, mobileTemplate] = [() => "wide", () => "narrow"];
  registerTemplate("both", desktopTemplate);
  registerTemplate("both-mobile", mobileTemplate);
  registerTemplate("one", desktopTemplate);
  isMobile = true;
  expect([loadRightTemplate("both"), loadRightTemplate("one"), loadRightTemplate("none")]).toEqual([
    mobileTemplate,
    desktopTemplate,
    undefined,
  ]);
  // Resets the shared flag, and shows that the layout is checked again at each lookup.
  isMobile = false;
  expect(loadRightTemplate("both")).toBe(desktopTemplate);
});
