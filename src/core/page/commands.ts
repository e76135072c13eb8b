import { appRouter, type Template, templateEngine, View, type ViewEvents } from "../../framework/index.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { Kiv } from "../kiv.ts";
import { showAlertOnErrorPage } from "../navigation/error-page.ts";
import { markPageAsLeft } from "./page-left-check.ts";
import { createPreviousPageAlerts } from "./previous-page-alerts.ts";
import { getShownAlertOptions } from "./regions.ts";
import { createSecondaryAlertDisplay } from "./secondary-alerts.ts";

export interface AlertOptions {
  type?: "success" | "info" | "warning" | "danger";
  /** Markup. Escape text from outside before you pass it. */
  msg?: string;
  /** The translation key of `msg`, for an alert that is shown after the app's language has changed. */
  translationKey?: string;
  values?: readonly string[] | undefined;
  showChangeSearch?: boolean;
  showReloadPage?: boolean;
  /**
   * Sends the form again after an error. The alert then offers this instead of a page reload, which would lose the
   * fields that no draft may store.
   */
  retry?(): void;
  showVcodeLink?: boolean;
  /**
   * A button in the alert. In a success alert, also set `ignoreTimeout`, because the alert would otherwise close after
   * some seconds.
   */
  action?: { label: string; run(): void };
  /** Keeps a success alert until the user closes it. */
  ignoreTimeout?: boolean;
  hideCloseAlertButton?: boolean;
  /** Removes the alert as soon as there is a network again, or replaces it with this text. */
  untilOnline?: true | string;
  /** Shows the alert in addition to those of the current page, because it is about a page that the user has left. */
  isFromPreviousPage?: boolean;
  /**
   * The record that the alert is about, such as "visit:7001". A new alert replaces older ones about the same record.
   */
  subject?: string;
  /**
   * Makes the alert a secondary alert of the current page. It is shown below the other alerts and replaces none of them
   * (`secondary-alerts.ts`).
   */
  secondaryAlertName?: string;
}

export interface DialogOptions {
  /** Replaces the template that most dialogs use. */
  template?: string | Template;
  events?: ViewEvents;
  /** Markup. */
  values?: { header?: string; body?: string; footer?: string };
  /** 1 marks the dialog as a warning. */
  type?: number;
}

/** Creates an alert for the next page. It is translated again there, in case the language changes. */
export const createNextPageAlert = (translationKey: string, values?: readonly string[]): AlertOptions => ({
  type: "info",
  msg: t(translationKey, values),
  translationKey,
  values,
});

const MOBILE_HEADER_HEIGHT_PX = 30;
const HEADER_GAP_PX = 24;

class Banner extends View {
  override template = "banner";

  constructor(private readonly kivBanner: string) {
    super();
  }

  override data() {
    return { kivBanner: this.kivBanner };
  }
}

/**
 * Returns the clinic's banner, which is markup. On search pages, the text from the page's URL comes first, and is
 * escaped.
 */
function getBannerMarkup(KIV: Kiv): string {
  const clinicMarkup = String(KIV.config.getInstanceConfig("kivBanner") || "");
  const urlText = KIV.config.get("banner");
  if (empty(urlText) || !KIV.isSearchPage(KIV.getCurrentPage())) return clinicMarkup;
  const text = templateEngine.escapeExpression(String(urlText));
  return clinicMarkup ? `${text}<br /> ${clinicMarkup}` : text;
}

/**
 * Returns a function that updates the banner for the current page. The page is not known yet when the header asks for
 * the banner.
 */
function createBannerUpdater(KIV: Kiv): () => void {
  let shownMarkup = "";
  return () => {
    const page = KIV.getCurrentPage();
    const text = page && !["delay", "home"].includes(page) ? getBannerMarkup(KIV) : "";
    if (text === shownMarkup) return;
    shownMarkup = text;
    if (text) KIV.bannerRegion.show(new Banner(text));
    else KIV.bannerRegion.reset();
  };
}

/** Shows the alert that was saved before a page change or a reload. */
export function showStoredAlert(KIV: Kiv): void {
  const alert = KIV.localStorage.take("alert");
  if (alert)
    KIV.execute("KIV:alert", alert.translationKey ? { ...alert, msg: t(alert.translationKey, alert.values) } : alert);
}

function scrollToAlert(KIV: Kiv): void {
  const { top } = KIV.alertRegion.el.getBoundingClientRect();
  // Leaves room for the header, which would otherwise cover the alert.
  const headerHeight = KIV.config.isMobile()
    ? MOBILE_HEADER_HEIGHT_PX
    : KIV.headerRegion.el.offsetHeight + HEADER_GAP_PX;
  window.scrollTo(0, top + window.scrollY - headerHeight);
}

export function registerCommands(KIV: Kiv): void {
  const previousPageAlerts = createPreviousPageAlerts(KIV);
  const showSecondaryAlert = createSecondaryAlertDisplay(KIV);
  /** Removes older alerts about this record, because they may no longer be true. */
  const removeAlertsAbout = (subject: string) => {
    const hasSubject = (alert?: AlertOptions) => alert?.subject === subject;
    for (const region of [KIV.alertRegion, ...previousPageAlerts.regions])
      if (hasSubject(getShownAlertOptions(region))) region.closeAlert();
    if (hasSubject(KIV.localStorage.get("alert"))) KIV.localStorage.unset("alert");
  };
  const showAlert = (options?: AlertOptions) => {
    if (options?.subject) removeAlertsAbout(options.subject);
    if (options && showAlertOnErrorPage(KIV, options)) return;
    if (options) {
      const defaultKey = options.type === "success" ? "Your request was processed successfully." : "Kiv not allowed";
      const model = { ...options, msg: empty(options.msg) ? t(defaultKey) : options.msg };
      const { showChangeSearch, showReloadPage } = options;
      const alert = new KIV.Common.Views.Alert({ model, showChangeSearch, showReloadPage });
      if (options.isFromPreviousPage) return previousPageAlerts.show(alert);
      if (options.secondaryAlertName) return showSecondaryAlert(options.secondaryAlertName, alert);
      KIV.alertRegion.show(alert);
    }
    scrollToAlert(KIV);
  };

  KIV.on("change:begins", removeAlertsAbout);

  const createDialogView = ({ template, events, values, type = 0 }: DialogOptions) => {
    const { header = "", body = "", footer = "" } = values ?? {};
    return new KIV.Common.Views.Dialog({ template, events, model: { header, body, footer, type } });
  };

  const updateBanner = createBannerUpdater(KIV);
  // Clears the alert when the user leaves the page with the browser's buttons or a link; the app's own page changes
  // clear it themselves. The listener runs before that of the new page, which may show its own alert.
  const clearAlertAfterBrowserNavigation = () => {
    if (!appRouter.hasUnhandledUrl()) return;
    markPageAsLeft();
    KIV.execute("KIV:clearAlert");
  };
  window.addEventListener("hashchange", clearAlertAfterBrowserNavigation, true);
  window.addEventListener("online", () => {
    const { untilOnline: msg, subject } = getShownAlertOptions(KIV.alertRegion) ?? {};
    if (msg === true) KIV.execute("KIV:clearAlert");
    else if (msg) KIV.execute("KIV:alert", { type: "warning", msg, subject });
  });
  // These events mean that the user has left the page, even if the next page is still loading or shows another record
  // of the same kind.
  for (const event of ["page:opening", "route:action", "subapp:stop"] as const) KIV.on(event, markPageAsLeft);

  KIV.commands.setHandlers({
    "KIV:alert": showAlert,
    "KIV:alert:danger": (options) => showAlert({ ...options, type: "danger" }),
    "KIV:alert:success": (options) => showAlert({ ...options, type: "success" }),
    "KIV:clearAlert": () => KIV.alertRegion.closeAlert(),
    "KIV:banner:show": () => {
      updateBanner();
      KIV.off("subapp:start", updateBanner).on("subapp:start", updateBanner);
    },
    "KIV:permanentAlert:show": (msg) => {
      KIV.permanentAlert.show(new KIV.Common.Views.Alert({ model: { type: "info", msg }, hideCloseAlertButton: true }));
    },
    "KIV:dialog:show": (content) => {
      KIV.dialogRegion.show("render" in content ? content : createDialogView(content));
    },
    "KIV:dialog:destroy": () => {
      KIV.dialogRegion.reset();
    },
    "KIV:contactus:show": () => {
      if (KIV.config.isMobile()) KIV.MAM.startContactus();
    },
  });
}
