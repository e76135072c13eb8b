/*
 * Gathers the shared helpers twice: as the one record `utilities` and as named exports. Modules
 * imported as a namespace are spread into the record whole, so a new export of theirs appears
 * there by itself; from the others only the listed names are taken, and a new one must be added by
 * hand. If a name occurs twice in the record, the later entry wins, so a listed name replaces a
 * spread one. The spreads copy values while this module is evaluated, so the imported modules must
 * have finished by then, which an import cycle through here could prevent.
 */
import { ApiV2Module, ApiV3Module } from "./api-address.ts";
import { sendAppEvents } from "./app-events.ts";
import * as browser from "./browser.ts";
import * as calendarDays from "./calendar-days.ts";
import * as clock from "./clock.ts";
import * as colours from "./colours.ts";
import * as crashReporter from "./crash-reporter.ts";
import { createSchemaUrl, handleSchemaUrl } from "./deep-links.ts";
import * as deferred from "./deferred.ts";
import { getDeviceEventsFromCalendar } from "./device-calendar.ts";
import * as deviceLanguage from "./device-language.ts";
import * as distance from "./distance.ts";
import * as downloads from "./downloads.ts";
import * as emptiness from "./emptiness.ts";
import { log, weAreOnDevelopment, weAreOnProduction } from "./environment.ts";
import * as forgotPassword from "./forgot-password.ts";
import * as formPosting from "./form-posting.ts";
import * as humanDates from "./human-dates.ts";
import { translateIDType } from "./identity-documents.ts";
import * as instance from "./instance.ts";
import * as lists from "./lists.ts";
import { GoogleMapsModule } from "./maps.ts";
import { loadGoogleAPI, loadGoogleCriterionAddressAPI, loadGooglePlacesAPI } from "./maps-script.ts";
import { openRightMap } from "./navigation-apps.ts";
import * as numbers from "./numbers.ts";
import { disconnectAlertInformation } from "./offline-dialog.ts";
import * as pageElements from "./page-elements.ts";
import { formatPageRoute } from "./page-route.ts";
import { Pollinger } from "./poller.ts";
import { decodeQuery, encodeQuery, existParamInQueryString, objectToQueryString } from "./query.ts";
import { share } from "./sharing.ts";
import * as text from "./text.ts";
import * as url from "./url.ts";
import { validator } from "./validator.ts";

/** The shared helpers in one record, as `KIV.Utilities` offers them. Code imports the one that it needs by name. */
export const utilities = {
  ...browser,
  ...calendarDays,
  ...clock,
  ...colours,
  ...crashReporter,
  ...deferred,
  ...deviceLanguage,
  ...distance,
  ...downloads,
  ...emptiness,
  ...forgotPassword,
  ...formPosting,
  ...humanDates,
  ...instance,
  ...lists,
  ...numbers,
  ...pageElements,
  ...text,
  ...url,
  ApiV2Module,
  ApiV3Module,
  GoogleMapsModule,
  Pollinger,
  createSchemaUrl,
  decodeQuery,
  disconnectAlertInformation,
  encodeQuery,
  existParamInQueryString,
  formatPageRoute,
  getDeviceEventsFromCalendar,
  handleSchemaUrl,
  loadGoogleAPI,
  loadGoogleCriterionAddressAPI,
  loadGooglePlacesAPI,
  log,
  objectToQueryString,
  openRightMap,
  sendAppEvents,
  share,
  translateIDType,
  validator,
  weAreOnDevelopment,
  weAreOnProduction,
};
/**
 * Derived from the record, so it follows each change to the entries. It does not cover all that is
 * exported below: `path-segment.ts`, `pending.ts` and `url-helpers.ts` are not part of the record,
 * and types such as `Position` exist only as exports. The exports also treat equal names
 * differently from the record: if two modules export the same name, `export *` picks neither, and
 * TypeScript reports the conflict. The form helpers come from `form-posting.ts`, not from
 * `form-post.ts`, which has some of the same names.
 */
export type Utilities = typeof utilities;

export * from "./api-address.ts";
export * from "./app-events.ts";
export * from "./browser.ts";
export * from "./calendar-days.ts";
export * from "./clock.ts";
export * from "./colours.ts";
export * from "./crash-reporter.ts";
export * from "./deep-links.ts";
export * from "./deferred.ts";
export * from "./device-calendar.ts";
export * from "./device-language.ts";
export * from "./distance.ts";
export * from "./downloads.ts";
export * from "./emptiness.ts";
export * from "./environment.ts";
export * from "./forgot-password.ts";
export * from "./form-posting.ts";
export * from "./human-dates.ts";
export * from "./identity-documents.ts";
export * from "./instance.ts";
export * from "./lists.ts";
export * from "./maps.ts";
export * from "./maps-script.ts";
export * from "./navigation-apps.ts";
export * from "./numbers.ts";
export * from "./offline-dialog.ts";
export * from "./page-elements.ts";
export * from "./page-route.ts";
export * from "./path-segment.ts";
export * from "./pending.ts";
export * from "./poller.ts";
export * from "./query.ts";
export * from "./sharing.ts";
export * from "./text.ts";
export * from "./url.ts";
export * from "./url-helpers.ts";
export * from "./validator.ts";
