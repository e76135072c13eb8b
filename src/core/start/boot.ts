import Backbone from "backbone";
import { nameClinicPhone } from "../../phrases/clinic-phone.ts";
import {
  extendPhrases,
  loadPhrases,
  phraseLanguage,
  t,
  tellApartStaff,
  wordAsClinic,
} from "../../phrases/translator.ts";
import { empty, isMobileApp, parseQueryString } from "../../utilities/index.ts";
import { DEVELOPMENT, PRODUCTION } from "../environment.ts";
import type { Kiv } from "../kiv.ts";
import { watchLayout } from "../navigation/layout-watch.ts";
import { isSignInStep } from "../navigation/navigation.ts";
import {
  dropFromAddress,
  endedBefore,
  endOfLink,
  endOfPersonalLink,
  followHistory,
  markPage,
  tidyRoute,
} from "../navigation/page-address.ts";
import { showStoredAlert } from "../page/commands.ts";
import { responseCache } from "../requests/response-cache.ts";
import { createTransport } from "../requests/transport.ts";
import { endOfSession } from "../session/link-session.ts";
import { PAYMENT_END, wordOfPayment } from "../session/paid-visit.ts";
import { registerTemplateHelpers } from "../templates/template-helpers.ts";
import { loadCustomerFile } from "./customer-file.ts";
import { loadRecoveryDeviceLang } from "./device-language.ts";
import { showFailedStart } from "./failed-start.ts";
import { pageGlobals } from "./globals.ts";
import { passStartGate } from "./start-gate.ts";
import { startPhrases } from "./start-phrases.ts";

type Query = Record<string, string>;

/** The program's entry: decides in which setting it runs, and boots. */
export async function enter(KIV: Kiv, openLink: (KIV: Kiv, address: string) => void): Promise<void> {
  const gate = passStartGate();
  if (!gate.starts) return;

  tidyRoute();
  extendPhrases(startPhrases);
  window.handleOpenURL = (url) => {
    setTimeout(() => {
      // What follows the "?" can carry a session or a one-time token.
      console.log(`received url: ${url.split("?")[0]}`);
      openLink(KIV, url);
    });
  };
  registerTemplateHelpers(KIV);
  followHistory(KIV);
  watchLayout(KIV);

  const globals = pageGlobals();
  const query = withoutPassword(parseQueryString(window.location.search.slice(1)));
  if (!empty(query.forceMobileApp)) {
    globals.fromMobileApp = true;
    globals.isFakeMobileApp = true;
  }
  const start = () => boot(KIV, query, gate.asksForDownload);
  if (!globals.fromMobileApp) return start();

  const hasCustomerFile = await loadCustomerFile(query.dbName || globals.dbName);
  if (!hasCustomerFile || globals.isFakeMobileApp) return start();
  await KIV.bridge.whenReady();
  KIV.bridge.webView.disableForcedDarkMode();
  try {
    await KIV.bridge.secureHttp.trustPinnedCertificates();
  } catch {
    // Without pinned certificates patient data would travel unprotected.
    console.error("error");
    return;
  }
  return start();
}

/** Older links carry one, which is not used. */
function withoutPassword({ password: _, ...query }: Query): Query {
  dropFromAddress("password");
  return query;
}

/** Runs once a page load. */
export async function boot(KIV: Kiv, query: Query, asksForDownload = false): Promise<void> {
  Backbone.ajax = createTransport(KIV) as unknown as typeof Backbone.ajax;
  if (isMobileApp() && !navigator.onLine) await loadRecoveryDeviceLang(KIV);
  if (asksForDownload) window.bundleUtilities2?.(pageGlobals()).downloadAndCacheMainBuild();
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
    showFailedStart(KIV);
    return;
  }

  endOfLink(KIV, endedBefore(KIV));
  if (KIV.config.isSettingOn("KivParentLocationsTrackingEnabled")) KIV.sendKIVLocation();
  KIV.TM.init();
  try {
    await loadTexts(KIV);
  } catch (failure) {
    KIV.log(failure);
    showFailedStart(KIV);
    return;
  }
  leaveOthersPage(KIV);
  const paid = wordOfPayment(KIV);
  if (paid) KIV.localStorage.set("alert", paid);
  // What was paid for is not found in another one's account.
  if (paid && KIV.isLoggedIn()) {
    dropFromAddress(PAYMENT_END);
    window.history.replaceState(window.history.state, "", "#");
  }
  // Not before: opening the first page takes an alert away.
  KIV.once("subapp:start", () => showStoredAlert(KIV));
  KIV.start();
  // Nobody uses anything before there is a page.
  import("../page/watch-use.ts").then(({ watchUse }) => watchUse(KIV), KIV.log);
  if (isMobileApp()) startDevice(KIV);
  KIV.addBeforeLeavingHandler();
}

/**
 * The window may have been left on a page of somebody whose session has ended since. That person finds it again; nobody
 * else reads what it was about.
 */
function leaveOthersPage(KIV: Kiv): void {
  const route = window.location.hash.slice(1);
  const [page = ""] = route.split("/");
  const owner = window.history.state?.whose;
  if (KIV.isKioskKiv() && !KIV.localStorage.has("turn")) KIV.localStorage.set("turn", 1);
  if (!markPage(KIV)) return;
  const awaited = KIV.localStorage.of(owner);
  if (!awaited) {
    endOfPersonalLink(KIV);
    return;
  }
  if (!isSignInStep(page, route)) awaited.set({ anchorPage: page, anchorPageRoute: route });
  KIV.localStorage.set("alert", endOfSession(KIV));
  window.history.replaceState(window.history.state, "", "#login");
}

async function loadTexts(KIV: Kiv): Promise<void> {
  const { config } = KIV;
  const request = {
    lang: config.get("lang"),
    defaultLang: config.getInstanceConfig("defaultLanguage"),
    instanceType: config.getInstanceConfig("special_lang"),
  };
  const phrases = await KIV.retryLoad(() => loadPhrases(request));
  tellApartStaff(() => KIV.isAdminLoggedIn());
  extendPhrases(phrases);
  wordAsClinic(config.get("instance")?.spec_lang);
  const phone = config.getInstanceConfig("adminPhone");
  nameClinicPhone(empty(phone) ? "" : String(phone));
  document.documentElement.lang = phraseLanguage(config.get("lang"));
  document.title = [t("Kiv Appointments"), config.getInstanceConfig("title")].filter(Boolean).join(" · ");
}

function startDevice(KIV: Kiv): void {
  KIV.MAM.init();
  KIV.on("subapp:start", (page) => {
    if (page === "home" || page.includes("search")) KIV.MAM.initCheckinBanner();
  });
}
