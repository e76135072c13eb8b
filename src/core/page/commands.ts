import { t } from "../../phrases/translator.ts";
import { history, type Template, templateEngine, View, type ViewEvents } from "../../screen/index.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { Kiv } from "../kiv.ts";
import { explainProblem } from "../navigation/page-problem.ts";
import { lateAlerts } from "./late-alerts.ts";
import { noteLeftPage } from "./left-page.ts";
import { alertOf } from "./regions.ts";
import { reminders } from "./reminders.ts";

export interface AlertOptions {
  type?: "success" | "info" | "warning" | "danger";
  /** Markup; text from outside must be escaped before it comes here. */
  msg?: string;
  /** The phrase of `msg`, for when it is read after the app has changed its language. */
  phrase?: string;
  values?: readonly string[] | undefined;
  showChangeSearch?: boolean;
  showReloadPage?: boolean;
  /** Sends a form again, where loading the page anew would lose what no draft may keep. */
  tryAgain?(): void;
  showVcodeLink?: boolean;
  /** What can be done with the message, which stays. */
  action?: { label: string; run(): void };
  /** Keeps a success alert until the person closes it. */
  ignoreTimeout?: boolean;
  hideCloseAlertButton?: boolean;
  /** Goes as soon as there is a network again, or gives way to this text. */
  untilOnline?: true | string;
  /** It tells nothing about the page that stands there. */
  isOfLeftPage?: boolean;
  /** What it is about, such as "visit:7001": of each matter only the latest message stands. */
  matter?: string;
  /** Names what the person is reminded of on this page: no outcome, and in the place of none (`reminders.ts`). */
  reminder?: string;
}

export interface DialogOptions {
  /** The common dialog unless another is given. */
  template?: string | Template;
  events?: ViewEvents;
  /** Markup. */
  values?: { header?: string; body?: string; footer?: string };
  /** 1 gives the look of a warning. */
  type?: number;
}

/** What whoever comes to the next page is told, in the language of that page. */
export const infoForNext = (phrase: string, values?: readonly string[]): AlertOptions => ({
  type: "info",
  msg: t(phrase, values),
  phrase,
  values,
});

const MOBILE_HEADER_PX = 30;
/** Between the header and a message. */
const GAP_PX = 24;

class Banner extends View {
  override template = "banner";

  constructor(private readonly kivBanner: string) {
    super();
  }

  override data() {
    return { kivBanner: this.kivBanner };
  }
}

/** The clinic writes its banner as markup; what the page address adds is only ever text. */
function bannerText(KIV: Kiv): string {
  const configured = String(KIV.config.getInstanceConfig("kivBanner") || "");
  const added = KIV.config.get("banner");
  if (empty(added) || !KIV.isSearchPage(KIV.getCurrentPage())) return configured;
  const text = templateEngine.escapeExpression(String(added));
  return configured ? `${text}<br /> ${configured}` : text;
}

/** What is shown depends on the page, which the start does not know yet when the header asks for the banner. */
function bannerOf(KIV: Kiv): () => void {
  let shown = "";
  return () => {
    const page = KIV.getCurrentPage();
    const text = page && !["delay", "home"].includes(page) ? bannerText(KIV) : "";
    if (text === shown) return;
    shown = text;
    if (text) KIV.bannerRegion.show(new Banner(text));
    else KIV.bannerRegion.reset();
  };
}

/** Shows what a page change, or the page before a reload, has left to say. */
export function showStoredAlert(KIV: Kiv): void {
  const alert = KIV.localStorage.take("alert");
  if (alert) KIV.execute("KIV:alert", alert.phrase ? { ...alert, msg: t(alert.phrase, alert.values) } : alert);
}

function scrollToAlert(KIV: Kiv): void {
  const { top } = KIV.alertRegion.el.getBoundingClientRect();
  // On a desktop the header stays at the upper edge and would cover the alert.
  const header = KIV.config.isMobile() ? MOBILE_HEADER_PX : KIV.headerRegion.el.offsetHeight + GAP_PX;
  window.scrollTo(0, top + window.scrollY - header);
}

export function registerCommands(KIV: Kiv): void {
  const late = lateAlerts(KIV);
  const remind = reminders(KIV);
  /** What was said of a matter, wherever it stands, is no longer true. */
  const dropMessages = (matter: string) => {
    const isAbout = (alert?: AlertOptions) => alert?.matter === matter;
    for (const region of [KIV.alertRegion, ...late.shown]) if (isAbout(alertOf(region))) region.closeAlert();
    if (isAbout(KIV.localStorage.get("alert"))) KIV.localStorage.unset("alert");
  };
  const showAlert = (options?: AlertOptions) => {
    if (options?.matter) dropMessages(options.matter);
    if (options && explainProblem(KIV, options)) return;
    if (options) {
      const standard = options.type === "success" ? "Your request was processed successfully." : "Kiv not allowed";
      const model = { ...options, msg: empty(options.msg) ? t(standard) : options.msg };
      const { showChangeSearch, showReloadPage } = options;
      const alert = new KIV.Common.Views.Alert({ model, showChangeSearch, showReloadPage });
      if (options.isOfLeftPage) return late.show(alert);
      if (options.reminder) return remind(options.reminder, alert);
      KIV.alertRegion.show(alert);
    }
    scrollToAlert(KIV);
  };

  KIV.on("change:begins", dropMessages);

  const dialogView = ({ template, events, values, type = 0 }: DialogOptions) => {
    const { header = "", body = "", footer = "" } = values ?? {};
    return new KIV.Common.Views.Dialog({ template, events, model: { header, body, footer, type } });
  };

  const showBanner = bannerOf(KIV);
  // A message is about the page on which it was given. Page changes of the app clear it themselves, the browser's
  // buttons and links do not; the new page, which hears of them after this, may have something to say of its own.
  const leaveAlert = () => {
    if (!history.isBehind()) return;
    noteLeftPage();
    KIV.execute("KIV:clearAlert");
  };
  window.addEventListener("hashchange", leaveAlert, true);
  window.addEventListener("online", () => {
    const { untilOnline: msg, matter } = alertOf(KIV.alertRegion) ?? {};
    if (msg === true) KIV.execute("KIV:clearAlert");
    else if (msg) KIV.execute("KIV:alert", { type: "warning", msg, matter });
  });
  // Before the next page has come too, and for another record on the same page.
  for (const event of ["page:opening", "route:action", "subapp:stop"] as const) KIV.on(event, noteLeftPage);

  KIV.commands.setHandlers({
    "KIV:alert": showAlert,
    "KIV:alert:danger": (options) => showAlert({ ...options, type: "danger" }),
    "KIV:alert:success": (options) => showAlert({ ...options, type: "success" }),
    "KIV:clearAlert": () => KIV.alertRegion.closeAlert(),
    "KIV:banner:show": () => {
      showBanner();
      KIV.off("subapp:start", showBanner).on("subapp:start", showBanner);
    },
    "KIV:permanentAlert:show": (msg) => {
      KIV.permanentAlert.show(new KIV.Common.Views.Alert({ model: { type: "info", msg }, hideCloseAlertButton: true }));
    },
    "KIV:dialog:show": (content) => {
      KIV.dialogRegion.show("render" in content ? content : dialogView(content));
    },
    "KIV:dialog:destroy": () => {
      KIV.dialogRegion.reset();
    },
    "KIV:contactus:show": () => {
      if (KIV.config.isMobile()) KIV.MAM.startContactus();
    },
  });
}
