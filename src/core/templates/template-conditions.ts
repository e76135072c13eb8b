import { isAppleDevice, isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { isOn } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import type { WindowValues } from "../memory/remembered.ts";
import { pageGlobals } from "../start/globals.ts";
import { calculates, compares, looselyEqual } from "./template-comparison.ts";

/** Who is signed in. */
const userConditions = (KIV: Kiv) => ({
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
  hasParents: () => KIV.isLoggedIn() && Object.keys(KIV.getLoggedUserDataField("parents") ?? {}).length > 0,
});

/** The device and the layout. */
const layoutConditions = (KIV: Kiv) => ({
  isAppleDevice: () => isAppleDevice(),
  isMobileApp: () => isMobileApp(),
  isNotMobileApp: () => !isMobileApp(),
  isMobile: () => KIV.config.isMobile(),
  isNotMobile: () => !KIV.config.isMobile(),
  isDesktop: (kind?: string) => (kind === "web" ? !KIV.config.isMobile() && !isMobileApp() : KIV.config.isDesktop()),
  /** A kiosk is known by its id, so "yes" is any id. */
  isKioskKiv: (expected: unknown = true) =>
    looselyEqual(typeof expected === "boolean" ? Boolean(KIV.isKioskKiv()) : KIV.isKioskKiv(), expected),
});

/** What the clinic has set, and what a page has left in the session store. */
const settingConditions = (KIV: Kiv) => ({
  checkConfig: (name: string, operator: string, value: unknown) =>
    compares(KIV.config.getInstanceConfig(name), operator, value),
  isConfigTrue: (member: string) => (Reflect.get(KIV.config, member) as () => unknown).call(KIV.config),
  showSelectInstance: () => !empty(pageGlobals().customerConfig?.showSelectInstance),
  showResources: () => KIV.isSearchEntitiesVisible("resources"),
  isMenuVisible: () =>
    isOn(KIV.config.getInstanceConfig("menuVisibility")?.[KIV.config.isMobile() ? "mobile" : "desktop"]),
  isMenuPageVisibile: (page: string) => KIV.TM.isMenuPageVisibileForUserRole(page),
  isMenuPageKeySet: (page: string, name: string) => KIV.TM.isMenuPageKeySet(page, name),
  kivLocalStorageKeyIsTrue: (name: keyof WindowValues & string) =>
    KIV.localStorage.has(name) && !empty(KIV.localStorage.get(name)),
  kivLocalStorageKeyNotExistOrTrue: (name: keyof WindowValues & string) =>
    !KIV.localStorage.has(name) || !empty(KIV.localStorage.get(name)),
});

const valueConditions = {
  greater: (a: number, b: number, orEqual?: string) => (orEqual === "equal" ? a >= b : a > b),
  ifFalse: (value: unknown) => !value,
  ifCond: compares,
  mathCondition: (a: unknown, op1: string, b: unknown, op2: string, c: unknown, comparison: string, d: unknown) => {
    const first = wholeNumber(calculates(a, op1, b));
    return compares(wholeNumber(calculates(first, op2, c)), comparison, d);
  },
  indexOf: (whole: string | readonly unknown[] | undefined, item: never) => whole?.includes(item),
  isEmpty: (value: unknown) => empty(value),
  isNotEmpty: (value: unknown) => !empty(value),
  isArrayorObjectNotEmpty: (value: unknown) =>
    typeof value === "object" && value !== null && Object.keys(value).length > 0,
  isStringNotEmpty: (text?: string | null) => Boolean(text?.trim()),
  existTagWithImg: (tag?: string) => tag?.includes("__"),
};

/** Each draws a block's main part when it holds, else the block's `{{else}}`. */
export const templateConditions = (KIV: Kiv) => ({
  ...userConditions(KIV),
  ...layoutConditions(KIV),
  ...settingConditions(KIV),
  ...valueConditions,
});
