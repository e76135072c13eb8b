import * as browser from "./browser.ts";
import * as clock from "./clock.ts";
import * as emptiness from "./emptiness.ts";
import { log, weAreOnDevelopment, weAreOnProduction } from "./environment.ts";
import { formatPageRoute } from "./page-route.ts";
import { decodeQuery, encodeQuery, existParamInQueryString, objectToQueryString } from "./query.ts";
import * as text from "./text.ts";

const { BrowserTests: _tests, isIOSDevice: _ios, isSafariBrowser: _safari, ...browserMembers } = browser;

/** The shared helpers as `KIV.Utilities` offers them to templates and to the scripts of clinics. */
export const utilities = {
  ...browserMembers,
  ...clock,
  ...emptiness,
  ...text,
  log,
  weAreOnDevelopment,
  weAreOnProduction,
  formatPageRoute,
  encodeQuery,
  decodeQuery,
  existParamInQueryString,
  objectToQueryString,
};
export type Utilities = typeof utilities;

export * from "./browser.ts";
export * from "./clock.ts";
export * from "./emptiness.ts";
export * from "./environment.ts";
export * from "./page-route.ts";
export * from "./pending.ts";
export * from "./query.ts";
export * from "./text.ts";
