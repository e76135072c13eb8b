/*
 * Gathers helpers from many modules into one flat object, without adding logic of its own. Modules
 * imported as a namespace are spread, so whatever they export, now or later, becomes a member
 * without a change here; functions imported by name appear only because they are listed. If two
 * spread modules export the same name, the later one silently wins, and a listed name wins over
 * all the spread ones. Spreading copies each export's value once, when this module runs, so a
 * variable that its own module reassigns later would keep its old value here.
 */
import { loadGoogleAPI, loadGoogleCriterionAddressAPI, loadGooglePlacesAPI } from "../core/config/maps-script.ts";
import { disconnectAlertInformation } from "../core/device/offline-dialog.ts";
import { log, weAreOnDevelopment, weAreOnProduction } from "../core/environment.ts";
import * as calendarDays from "../core/formats/calendar-days.ts";
import * as humanDates from "../core/formats/human-dates.ts";
import { translateIDType } from "../core/formats/identity-documents.ts";
import { formatPageRoute } from "../core/navigation/page-route.ts";
import { getPublicURL } from "../core/navigation/public-url.ts";
import { ApiV2Module, ApiV3Module } from "../core/requests/api-urls.ts";
import { sendAppEvents } from "../core/requests/app-events.ts";
import * as crashReporter from "../core/start/crash-reporter.ts";
import * as deviceLanguage from "../core/start/device-language.ts";
import * as browser from "../utilities/browser.ts";
import * as clock from "../utilities/clock.ts";
import * as colours from "../utilities/colors.ts";
import * as distance from "../utilities/distance.ts";
import * as emptiness from "../utilities/emptiness.ts";
import * as lists from "../utilities/lists.ts";
import * as numbers from "../utilities/numbers.ts";
import * as pageElements from "../utilities/page-elements.ts";
import { Pollinger } from "../utilities/poller.ts";
import { decodeQuery, encodeQuery, existParamInQueryString, objectToQueryString } from "../utilities/query.ts";
import * as text from "../utilities/text.ts";
import * as url from "../utilities/url-parameters.ts";
import { validator } from "../utilities/validator.ts";
import { createSchemaUrl, handleSchemaUrl } from "./deep-links.ts";
import * as deferred from "./deferred-requests.ts";
import { getDeviceEventsFromCalendar } from "./device-calendar.ts";
import * as downloads from "./download-urls.ts";
import * as forgotPassword from "./forgot-password.ts";
import * as formPosting from "./form-posting.ts";
import { formatURL } from "./format-url.ts";
import * as instance from "./instance.ts";
import { GoogleMapsModule } from "./maps.ts";
import { openRightMap } from "./navigation-apps.ts";
import { share } from "./sharing.ts";

/** Many shared functions in one object, for `KIV.Utilities`. New code should import each function from its own file. */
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
  formatURL,
  getDeviceEventsFromCalendar,
  getPublicURL,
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
 * Follows the object by inference, so there is no separate list to maintain. Renaming or removing
 * an export in one of the spread modules therefore changes this type too, and typed code that
 * still uses the old name stops compiling, even though nothing was edited here.
 */
export type Utilities = typeof utilities;
