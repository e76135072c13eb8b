/*
 * Builds the conditions that templates can test in a block, grouped by user, layout, settings and
 * plain values. The first three groups keep the given KIV and ask it whenever a condition is
 * evaluated, so a result follows the current state; the last group depends on its arguments alone
 * and is one shared constant. All groups are spread into one flat object, so a name repeated in a
 * later group would replace the earlier one.
 */
import { isAppleDevice, isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
import type { Kiv } from "../kiv.ts";
import { isFlagOn } from "../platform-data.ts";
import { getPageGlobals } from "../start/globals.ts";
import type { WindowValues } from "../storage/stored-values.ts";
import { evaluateCalculation, evaluateComparison, isLooselyEqual } from "./template-comparison.ts";

const createUserConditions = (KIV: Kiv) => ({
  isLoggedIn: () => KIV.isLoggedIn(),
  isNotLoggedIn: () => !KIV.isLoggedIn(),
  isAdminLoggedIn: () => KIV.isAdminLoggedIn(),
  isNotAdminLoggedIn: () => !KIV.isAdminLoggedIn(),
  isOneTimeUser: () => KIV.isOneTimeUser(),
  isNotOneTimeUser: () => !KIV.isOneTimeUser(),
  isResourceLoggedIn: () => KIV.isResourceLoggedIn(),
  isAdvancedResourceLoggedIn: () => KIV.isAdvancedResourceLoggedIn(),
  isBaseResourceLoggedIn: () => KIV.isBaseResourceLoggedIn(),
  isOperatorOrAdvancedResource: () => KIV.isOperatorOrAdvancedResource(),
  isNotFromKEZ111: () => !KIV.isFromKEZ111(),
  // Counts keys, so an empty object gives false, as does a missing field.
  hasParents: () => KIV.isLoggedIn() && Object.keys(KIV.getLoggedUserDataField("parents") ?? {}).length > 0,
});

const createLayoutConditions = (KIV: Kiv) => ({
  isAppleDevice: () => isAppleDevice(),
  isMobileApp: () => isMobileApp(),
  isNotMobileApp: () => !isMobileApp(),
  isMobile: () => KIV.config.isMobile(),
  isNotMobile: () => !KIV.config.isMobile(),
  // With "web" the mobile app is excluded as well. Any other argument, or none, leaves the answer
  // to the configuration.
  isDesktop: (kind?: string) => (kind === "web" ? !KIV.config.isMobile() && !isMobileApp() : KIV.config.isDesktop()),
  /** True at a kiosk. With an id, only true at the kiosk with that id. */
  isKioskKiv: (expected: unknown = true) =>
    isLooselyEqual(typeof expected === "boolean" ? Boolean(KIV.isKioskKiv()) : KIV.isKioskKiv(), expected),
});

/** Conditions about the clinic's settings, the menu and the window's stored values. */
const createSettingConditions = (KIV: Kiv) => ({
  checkConfig: (name: string, operator: string, value: unknown) =>
    evaluateComparison(KIV.config.getInstanceConfig(name), operator, value),
  // Takes the name of a method of the configuration, not of a setting. `call` keeps the
  // configuration as `this`; a name without a method throws.
  isConfigTrue: (member: string) => (Reflect.get(KIV.config, member) as () => unknown).call(KIV.config),
  showSelectInstance: () => !empty(getPageGlobals().customerConfig?.showSelectInstance),
  showResources: () => KIV.isSearchEntitiesVisible("resources"),
  isMenuVisible: () =>
    isFlagOn(KIV.config.getInstanceConfig("menuVisibility")?.[KIV.config.isMobile() ? "mobile" : "desktop"]),
  isMenuPageVisibile: (page: string) => KIV.TM.isMenuPageVisibileForUserRole(page),
  isMenuPageKeySet: (page: string, name: string) => KIV.TM.isMenuPageKeySet(page, name),
  kivLocalStorageKeyIsTrue: (name: keyof WindowValues & string) =>
    KIV.localStorage.has(name) && !empty(KIV.localStorage.get(name)),
  // Differs from the condition above only for a missing key, which counts as true here.
  kivLocalStorageKeyNotExistOrTrue: (name: keyof WindowValues & string) =>
    !KIV.localStorage.has(name) || !empty(KIV.localStorage.get(name)),
});

const VALUE_CONDITIONS = {
  greater: (a: number, b: number, orEqual?: string) => (orEqual === "equal" ? a >= b : a > b),
  ifFalse: (value: unknown) => !value,
  ifCond: evaluateComparison,
  // Calculates from left to right without operator precedence, and converts to an integer after
  // each step: 7 / 2 * 2 gives 3.5, then 3, then 6. `1 + 2 * 3` gives 9.
  mathCondition: (a: unknown, op1: string, b: unknown, op2: string, c: unknown, comparison: string, d: unknown) => {
    const first = toInteger(evaluateCalculation(a, op1, b));
    return evaluateComparison(toInteger(evaluateCalculation(first, op2, c)), comparison, d);
  },
  // Tells whether the item occurs, not where: as a part of a text, or as an element of a list.
  indexOf: (whole: string | readonly unknown[] | undefined, item: never) => whole?.includes(item),
  isEmpty: (value: unknown) => empty(value),
  isNotEmpty: (value: unknown) => !empty(value),
  // A text gives false even if it has characters, because it is not an object.
  isArrayorObjectNotEmpty: (value: unknown) =>
    typeof value === "object" && value !== null && Object.keys(value).length > 0,
  isStringNotEmpty: (text?: string | null) => Boolean(text?.trim()),
  // Two underscores separate a tag from its image, as in "Parking__icon.png".
  existTagWithImg: (tag?: string) => tag?.includes("__"),
};

/** Block helpers. Each shows the block's main part if the condition is true, otherwise its `{{else}}` part. */
export const createTemplateConditions = (KIV: Kiv) => ({
  ...createUserConditions(KIV),
  ...createLayoutConditions(KIV),
  ...createSettingConditions(KIV),
  ...VALUE_CONDITIONS,
});
