import Backbone from "backbone";
import { setClinicPhone } from "../../translations/clinic-phone.ts";
import {
  addClinicTranslations,
  extendPhrases,
  getTranslationLanguage,
  loadPhrases,
  setStaffCheck,
  t,
} from "../../translations/translator.ts";
import { empty, isMobileApp, parseQueryString } from "../../utilities/index.ts";
import { DEVELOPMENT, PRODUCTION } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { restartOnLayoutChange } from "../navigation/layout-change.ts";
import { isSignInStep } from "../navigation/navigation.ts";
import {
  applyQueryOnHistoryChange,
  getRemovedLinkParameterNames,
  normalizeRouteInUrl,
  removeLinkParameters,
  removePersonalLinkParameters,
  removeSecretFromUrl,
  setOwnerOrReplaceHistoryEntry,
} from "../navigation/page-url.ts";
import { showStoredAlert } from "../page/commands.ts";
import { responseCache } from "../requests/response-cache.ts";
import { createTransport } from "../requests/transport.ts";
import { getSessionEndAlert } from "../session/link-session.ts";
import { getPaidAndSignedOutAlert, PAYMENT_RESULT_PARAMETER } from "../session/payment-return.ts";
import { registerTemplateHelpers } from "../templates/template-helpers.ts";
import { loadCustomerFile } from "./customer-file.ts";
import { loadRecoveryDeviceLang } from "./device-language.ts";
import { getPageGlobals } from "./globals.ts";
import { showStartError } from "./start-error.ts";
import { updateStartPermission } from "./start-permission.ts";
import { START_TRANSLATIONS } from "./start-translations.ts";

type Query = Record<string, string>;

/**
 * The entry point of the app. Prepares the environment and then boots, unless a cookie prevents the start or the phone
 * app has no pinned certificates.
 */
export async function prepareAndBoot(KIV: Kiv, openLink: (KIV: Kiv, url: string) => void): Promise<void> {
  const startPermission = updateStartPermission();
  if (!startPermission.shouldStart) return;

  normalizeRouteInUrl();
  extendPhrases(START_TRANSLATIONS);
  window.handleOpenURL = (url) => {
    setTimeout(() => {
      // The query may contain a session or a one-time token, so it is not logged.
      console.log(`received url: ${url.split("?")[0]}`);
      openLink(KIV, url);
    });
  };
  registerTemplateHelpers(KIV);
  applyQueryOnHistoryChange(KIV);
  restartOnLayoutChange(KIV);

  const globals = getPageGlobals();
  const query = removePasswordFromUrl(parseQueryString(window.location.search.slice(1)));
  if (!empty(query.forceMobileApp)) {
    globals.fromMobileApp = true;
    globals.isFakeMobileApp = true;
  }
  const start = () => boot(KIV, query, startPermission.shouldDownload);
  if (!globals.fromMobileApp) return start();

  const hasCustomerFile = await loadCustomerFile(query.dbName || globals.dbName);
  if (!hasCustomerFile || globals.isFakeMobileApp) return start();
  await KIV.bridge.whenReady();
  KIV.bridge.webView.disableForcedDarkMode();
  try {
    await KIV.bridge.secureHttp.trustPinnedCertificates();
  } catch {
    // Does not start without pinned certificates, because patient data would be unprotected.
    console.error("error");
    return;
  }
  return start();
}

/** Removes the password that older links contain. It is never used. */
function removePasswordFromUrl({ password: _, ...query }: Query): Query {
  removeSecretFromUrl("password");
  return query;
}

/** Loads the clinic's settings and the translations, and starts the app. Runs once per page load. */
export async function boot(KIV: Kiv, query: Query, shouldDownload = false): Promise<void> {
  Backbone.ajax = createTransport(KIV) as unknown as typeof Backbone.ajax;
  if (isMobileApp() && !navigator.onLine) await loadRecoveryDeviceLang(KIV);
  if (shouldDownload) window.bundleUtilities2?.(getPageGlobals()).downloadAndCacheMainBuild();
  if (!empty(query.insuranceTitle)) query.insurance_title = query.insuranceTitle ?? "";

  try {
    await responseCache.getLocalStorage();
  } catch {
    console.error("localstorage failed!");
    return;
  }
  try {
    await KIV.init({ querystring: query, environment: query.forceLog === "true" ? DEVELOPMENT : PRODUCTION });
  } catch (failure) {
    console.error("querystring_params failed!", failure);
    showStartError(KIV);
    return;
  }

  removeLinkParameters(KIV, getRemovedLinkParameterNames(KIV));
  if (KIV.config.isSettingOn("KivParentLocationsTrackingEnabled")) KIV.sendKIVLocation();
  KIV.TM.init();
  try {
    await loadTranslations(KIV);
  } catch (failure) {
    KIV.log(failure);
    showStartError(KIV);
    return;
  }
  leavePreviousUsersPage(KIV);
  const paymentAlert = getPaidAndSignedOutAlert(KIV);
  if (paymentAlert) KIV.localStorage.set("alert", paymentAlert);
  // Opens the first page instead, because another user's account does not contain the paid appointment or document.
  if (paymentAlert && KIV.isLoggedIn()) {
    removeSecretFromUrl(PAYMENT_RESULT_PARAMETER);
    window.history.replaceState(window.history.state, "", "#");
  }
  // Waits for the first page, because opening a page clears the alerts.
  KIV.once("subapp:start", () => showStoredAlert(KIV));
  KIV.start();
  // Imported on demand, because these listeners are only needed when there is a page.
  import("../page/global-listeners.ts").then(({ startGlobalListeners }) => startGlobalListeners(KIV), KIV.log);
  if (isMobileApp()) startDeviceFeatures(KIV);
  KIV.addBeforeLeavingHandler();
}

/**
 * If the window shows the page of another user, opens the sign-in or the search instead. The previous user returns to
 * that page after the next sign-in.
 */
function leavePreviousUsersPage(KIV: Kiv): void {
  const route = window.location.hash.slice(1);
  const [page = ""] = route.split("/");
  const owner = window.history.state?.whose;
  if (KIV.isKioskKiv() && !KIV.localStorage.has("kioskSessionNumber")) KIV.localStorage.set("kioskSessionNumber", 1);
  if (!setOwnerOrReplaceHistoryEntry(KIV)) return;
  const previousUsersSection = KIV.localStorage.findUserSection(owner);
  if (!previousUsersSection) {
    removePersonalLinkParameters(KIV);
    return;
  }
  if (!isSignInStep(page, route)) previousUsersSection.set({ anchorPage: page, anchorPageRoute: route });
  KIV.localStorage.set("alert", getSessionEndAlert(KIV));
  window.history.replaceState(window.history.state, "", "#login");
}

async function loadTranslations(KIV: Kiv): Promise<void> {
  const { config } = KIV;
  const request = {
    lang: config.get("lang"),
    defaultLang: config.getInstanceConfig("defaultLanguage"),
    instanceType: config.getInstanceConfig("special_lang"),
  };
  const translations = await KIV.retryLoad(() => loadPhrases(request));
  setStaffCheck(() => KIV.isAdminLoggedIn());
  extendPhrases(translations);
  addClinicTranslations(config.get("instance")?.spec_lang);
  const phone = config.getInstanceConfig("adminPhone");
  setClinicPhone(empty(phone) ? "" : String(phone));
  document.documentElement.lang = getTranslationLanguage(config.get("lang"));
  document.title = [t("Kiv Appointments"), config.getInstanceConfig("title")].filter(Boolean).join(" · ");
}

function startDeviceFeatures(KIV: Kiv): void {
  KIV.MAM.init();
  KIV.on("subapp:start", (page) => {
    if (page === "home" || page.includes("search")) KIV.MAM.initCheckinBanner();
  });
}
