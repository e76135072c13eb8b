/*
 * Takes the page from its load to a running app. `enter` passes the start gate, installs the
 * page's listeners and, in a phone app, tries the customer file and prepares the bridge before it
 * hands over to `boot`. `boot` restores the response cache, initialises `KIV` with the query,
 * loads the texts and then starts the app, in that order. Both functions and a retry share one
 * query object, so a field written to it stays there.
 */
import Backbone from "backbone";
import { DEVELOPMENT, empty, PRODUCTION, parseQueryString } from "../utilities/index.ts";
import { loadCustomerFile } from "./customer-file.ts";
import { pageGlobals } from "./globals.ts";
import type { Kiv } from "./kiv.ts";
import { watchLayout } from "./layout-watch.ts";
import { responseCache } from "./response-cache.ts";
import { passStartGate } from "./start-gate.ts";
import { startPhrases } from "./start-phrases.ts";
import { registerTemplateHelpers } from "./template-helpers.ts";
import { extendPhrases, loadPhrases, t } from "./translator.ts";
import { createTransport } from "./transport.ts";

type Query = Record<string, string>;

/** The program's entry: decides in which setting it runs, and boots. */
export async function enter(KIV: Kiv): Promise<void> {
  const gate = passStartGate();
  if (!gate.starts) return;

  extendPhrases(startPhrases);
  window.handleOpenURL = (url) => {
    // The timer lets the caller return first; `KIV.Utilities` is looked up only when the later
    // task runs.
    setTimeout(() => {
      // What follows the "?" can carry a session or a one-time token.
      console.log(`received url: ${url.split("?")[0]}`);
      KIV.Utilities.handleSchemaUrl(KIV, url);
    });
  };
  registerTemplateHelpers(KIV);
  watchLayout(KIV);
  watchKeyboard(KIV);

  const globals = pageGlobals();
  const query = parseQueryString(window.location.search.slice(1)) as Query;
  // A pretended phone app still tries to load its customer file, but it boots before the bridge is
  // awaited.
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

/** Runs once a page load, and again for each "Retry" of a phone that was started offline. */
export async function boot(KIV: Kiv, query: Query, asksForDownload = false): Promise<void> {
  // Backbone's default sync sends its requests through this function, so it is replaced before any
  // later step can fetch a model.
  Backbone.ajax = createTransport(KIV) as unknown as typeof Backbone.ajax;
  if (KIV.Utilities.isMobileApp() && !navigator.onLine) {
    await KIV.Utilities.loadRecoveryDeviceLang(KIV);
    offerRetry(KIV, query);
  }
  // The download isn't awaited. If `bundleUtilities2` is undefined, the whole chain is skipped.
  if (asksForDownload) window.bundleUtilities2?.(pageGlobals()).downloadAndCacheMainBuild();
  if (!empty(query.insuranceTitle)) query.insurance_title = query.insuranceTitle ?? "";

  try {
    await responseCache.getLocalStorage();
  } catch {
    console.error("localstorage failed!");
    return;
  }
  try {
    // Only the exact text "true" selects DEVELOPMENT: "forceLog=1" still runs as PRODUCTION.
    await KIV.init({ querystring: query, environment: query.forceLog === "true" ? DEVELOPMENT : PRODUCTION });
  } catch (failure) {
    console.error("querystring_params failed!", failure);
    return;
  }

  if (!empty(KIV.config.getInstanceConfig("KivParentLocationsTrackingEnabled"))) KIV.sendKIVLocation();
  KIV.TM.init();
  // Awaited so that the phrases are in place before `KIV.start` shows anything.
  await loadTexts(KIV);
  const alert = KIV.localStorage.get("alert");
  // A stored alert is shown once; without the `unset` it would return at the next page load.
  if (alert) {
    KIV.execute("KIV:alert", alert);
    KIV.localStorage.unset("alert");
  }
  KIV.start();
  if (KIV.Utilities.isMobileApp()) startDevice(KIV);
  KIV.addBeforeLeavingHandler();
}

async function loadTexts(KIV: Kiv): Promise<void> {
  const { config } = KIV;
  const phrases = await loadPhrases({
    version: config.get("langSpecificVersion"),
    lang: config.get("lang"),
    defaultLang: config.getInstanceConfig("defaultLanguage") as string | undefined,
    instanceType: config.getInstanceConfig("special_lang") as string | undefined,
  });
  extendPhrases(phrases);
  extendPhrases(config.get("instance")?.spec_lang);
  // HTML expects a hyphen in language tags: "pt_BR" becomes "pt-BR", and a missing language
  // becomes "en".
  document.documentElement.lang = String(config.get("lang") ?? "en").replace("_", "-");
}

function offerRetry(KIV: Kiv, query: Query): void {
  setTimeout(async () => {
    await KIV.bridge.dialogs.confirm({
      message: t("KIV App Device Offline On Start Message"),
      title: t("KIV App Device Offline On Start Title"),
      buttons: [t("Retry")],
    });
    // The answer of the dialog isn't examined. The omitted third argument defaults to false, so a
    // retry doesn't request the build download.
    boot(KIV, query);
  });
}

function startDevice(KIV: Kiv): void {
  KIV.MAM.init();
  KIV.on("subapp:start", (page) => {
    const offersCheckin = page === "home" || page.includes("search");
    if (offersCheckin && KIV.isLoggedIn() && !KIV.isAdminLoggedIn()) KIV.MAM.initCheckinBanner();
  });
}

function watchKeyboard(KIV: Kiv): void {
  // The final `true` selects the capture phase: the handler runs before those of the form and can
  // keep the key from them.
  document.addEventListener(
    "keydown",
    (event) => {
      // The profile form is long: a stray Enter must not send it half filled.
      if (event.key !== "Enter" || pageGlobals().page !== "profile") return;
      // Only input elements are affected, so Enter still breaks lines in a text area and presses
      // buttons.
      if (event.target instanceof HTMLInputElement) {
        event.stopPropagation();
        event.preventDefault();
      }
    },
    true,
  );
  if (!pageGlobals().fromMobileApp || !KIV.Utilities.isAppleDevice()) return;
  // Fixed bars jump over the keyboard on these devices while a field has the focus.
  document.addEventListener("focusin", ({ target }) => {
    if (target instanceof HTMLInputElement) document.body.classList.add("fixfixed");
  });
  // When the focus moves between two inputs, `focusout` comes first and the following `focusin`
  // adds the class again.
  document.addEventListener("focusout", () => document.body.classList.remove("fixfixed"));
}
