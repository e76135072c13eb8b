import { appRouter, View } from "../../framework/index.ts";
import { t } from "../../translations/translator.ts";
import { getTextFromHtml } from "../../utilities/text.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import { getPageGlobals } from "../start/globals.ts";
import template from "./error-page.hbs";
import { getPageImport } from "./page-table.ts";

interface ErrorPageAction {
  label: string;
  run: () => void;
}

class ErrorPageView extends View {
  override placeholderKind = "failed" as const;
  override template = template;

  constructor(
    private readonly texts: { title: string; text: string },
    private readonly actions: ErrorPageAction[],
  ) {
    super();
  }

  override data() {
    return {
      ...this.texts,
      actions: this.actions.map(({ label }, position) => ({ label, look: position || "qv-button--primary" })),
    };
  }

  private readonly onOnline = () => {
    if (this.texts.text === t("Network Down")) this.setText(t("Page Failed Text"));
  };

  override onShow() {
    window.addEventListener("online", this.onOnline);
  }

  override onDestroy() {
    window.removeEventListener("online", this.onOnline);
  }

  setText(text: string): void {
    this.texts.text = text;
    this.render();
  }

  override events() {
    return {
      "click [data-action]": (_: Event, target: HTMLElement) => this.actions[Number(target.dataset.action)]?.run(),
    };
  }
}

const createPageChangeCallback = (KIV: Kiv, page: string, route?: string) => () =>
  KIV.changePage(page, route, { force: true });

/** Returns a list with a button to the menu's first page. The list is empty if the app does not have that page. */
function createStartPageActions(KIV: Kiv): ErrorPageAction[] {
  const { page, route } = KIV.getFirstActivePage();
  return getPageImport(KIV.pages, page)
    ? [{ label: t("Page Problem To Start"), run: createPageChangeCallback(KIV, page, route) }]
    : [];
}

const createSignInOrOutAction = (KIV: Kiv): ErrorPageAction =>
  KIV.isLoggedIn()
    ? { label: t("Logout"), run: () => KIV.LM.doLogout() }
    : { label: t("Page Problem To Login"), run: createPageChangeCallback(KIV, "login") };

function renderErrorPage(
  KIV: Kiv,
  page: string,
  texts: { title: string; text: string },
  actions: ErrorPageAction[],
): void {
  // Makes the page with the problem the current one. Otherwise links to the previous page would not work, because the
  // app would take that page for the current one.
  getPageGlobals().page = page;
  KIV.TM.unblockLoading();
  KIV.mainRegion.show(new ErrorPageView({ ...texts, text: latestErrorText || texts.text }, actions), "never ages");
  // Removes the alert, because this page shows the same text and its own retry button.
  const { showReloadPage } = (KIV.alertRegion.currentView as { model?: AlertOptions })?.model ?? {};
  if (latestErrorText || showReloadPage) KIV.execute("KIV:clearAlert");
}

/** The text of an error that a request has just reported. If the page fails because of it, the page shows this text. */
let latestErrorText = "";

/** Shows an error on the error page instead of as an alert. Returns whether the error page is shown. */
export function showAlertOnErrorPage(
  KIV: Kiv,
  { type, msg = "", isFromPreviousPage, showReloadPage }: AlertOptions,
): boolean {
  latestErrorText = "";
  // Shows an error with a link as an alert, because the error page only shows plain text.
  if (isFromPreviousPage || type !== "danger" || /<a\b/i.test(msg)) return false;
  const page = getShownPageView(KIV);
  const isErrorPageShown = page instanceof ErrorPageView;
  if (isErrorPageShown && msg) page.setText(getTextFromHtml(msg));
  // Saves the text for a moment, because the code that has sent the request may open the error page next.
  if (!showReloadPage) {
    latestErrorText = getTextFromHtml(msg);
    setTimeout(() => {
      latestErrorText = "";
    });
  }
  return isErrorPageShown;
}

export function showPageNotFound(KIV: Kiv, page: string): void {
  const texts = { title: t("Page Unknown Title"), text: t("Page Unknown Text") };
  renderErrorPage(KIV, page, texts, [createStartPageActions(KIV)[0] ?? createSignInOrOutAction(KIV)]);
}

/** Reloads the whole app at this route. This also helps if a new version has replaced the page's code. */
function reloadAppAtRoute(KIV: Kiv, route: string): void {
  window.history.replaceState(window.history.state, "", `#${route}`);
  KIV.refreshKIV();
}

/** Only mentions the network if the browser is offline. Otherwise a new version may have replaced the page's code. */
const getLoadErrorTexts = () => ({
  title: t("Page Failed Title"),
  text: t(navigator.onLine ? "Page Failed Text" : "Network Down"),
});

export const showErrorPage = (
  KIV: Kiv,
  page: string,
  route: string,
  retry = () => reloadAppAtRoute(KIV, route),
  texts = getLoadErrorTexts(),
): void =>
  renderErrorPage(KIV, page, texts, [
    { label: t("Retry"), run: retry },
    ...(page === KIV.getFirstActivePage().page ? [] : createStartPageActions(KIV)),
  ]);

/** Returns the view of the current page, which is in one of the two main regions. */
export const getShownPageView = (KIV: Kiv): View | undefined =>
  KIV.mainRegion.currentView ?? KIV.mainTransitionRegion?.currentView;

/** Call this after a failed request. Shows the error page if no page is shown yet; a page with content stays. */
export function offerRetryIfPageIsMissing(KIV: Kiv): void {
  const [page, route] = [KIV.getCurrentPage(), KIV.getCurrentRoute()];
  const currentView = getShownPageView(KIV);
  const isPageMissing = !currentView || currentView.placeholderKind === "loading";
  // Does nothing during a page change, because the request may belong to the previous page.
  if (!appRouter.isStarted() || !isPageMissing || KIV.isPageOpening || !page || !route) return;
  showErrorPage(KIV, page, route, createPageChangeCallback(KIV, page, route));
}
