import { t } from "../../phrases/translator.ts";
import { history, View } from "../../screen/index.ts";
import { textOfMarkup } from "../../utilities/text.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import { pageGlobals } from "../start/globals.ts";
import template from "./page-problem.hbs";
import { pageSource } from "./page-table.ts";

interface Action {
  label: string;
  run: () => void;
}

class PageProblem extends View {
  override standsFor = "a page that failed" as const;
  override template = template;

  constructor(
    private readonly texts: { title: string; text: string },
    private readonly actions: Action[],
  ) {
    super();
  }

  override data() {
    return {
      ...this.texts,
      actions: this.actions.map(({ label }, at) => ({ label, look: at || "qv-button--primary" })),
    };
  }

  private readonly onOnline = () => {
    if (this.texts.text === t("Network Down")) this.explain(t("Page Failed Text"));
  };

  override onShow() {
    window.addEventListener("online", this.onOnline);
  }

  override onDestroy() {
    window.removeEventListener("online", this.onOnline);
  }

  explain(text: string): void {
    this.texts.text = text;
    this.render();
  }

  override events() {
    return {
      "click [data-action]": (_: Event, target: HTMLElement) => this.actions[Number(target.dataset.action)]?.run(),
    };
  }
}

const open = (KIV: Kiv, page: string, route?: string) => () => KIV.changePage(page, route, { force: true });

/** The page on which the menu begins, when the app has it. */
function startPage(KIV: Kiv): Action[] {
  const { page, route } = KIV.getFirstActivePage();
  return pageSource(KIV.pages, page) ? [{ label: t("Page Problem To Start"), run: open(KIV, page, route) }] : [];
}

const signInOrOut = (KIV: Kiv): Action =>
  KIV.isLoggedIn()
    ? { label: t("Logout"), run: () => KIV.LM.doLogout() }
    : { label: t("Page Problem To Login"), run: open(KIV, "login") };

function show(KIV: Kiv, page: string, texts: { title: string; text: string }, actions: Action[]): void {
  // The person has left the page before, also for the links that lead back to it.
  pageGlobals().page = page;
  KIV.TM.unblockLoading();
  KIV.mainRegion.show(new PageProblem({ ...texts, text: justTold || texts.text }, actions), "never ages");
  // The page says the same, with another try of its own.
  const { showReloadPage } = (KIV.alertRegion.currentView as { model?: AlertOptions })?.model ?? {};
  if (justTold || showReloadPage) KIV.execute("KIV:clearAlert");
}

/** What a request has said this very moment: if its page then gives up, that is why. */
let justTold = "";

/** A failure is told once: where its page stands, that says why. Answers whether it does. */
export function explainProblem(KIV: Kiv, { type, msg = "", isOfLeftPage, showReloadPage }: AlertOptions): boolean {
  justTold = "";
  // A link has to stay one.
  if (isOfLeftPage || type !== "danger" || /<a\b/i.test(msg)) return false;
  const page = shownPage(KIV);
  const isToldThere = page instanceof PageProblem;
  if (isToldThere && msg) page.explain(textOfMarkup(msg));
  // Whoever has asked may give the page up once more.
  if (!showReloadPage) {
    justTold = textOfMarkup(msg);
    setTimeout(() => {
      justTold = "";
    });
  }
  return isToldThere;
}

export function showUnknownPage(KIV: Kiv, page: string): void {
  const texts = { title: t("Page Unknown Title"), text: t("Page Unknown Text") };
  show(KIV, page, texts, [startPage(KIV)[0] ?? signInOrOut(KIV)]);
}

/** Loading the whole app again also helps where a new version has replaced the page's code. */
function reloadAt(KIV: Kiv, route: string): void {
  window.history.replaceState(window.history.state, "", `#${route}`);
  KIV.refreshKIV();
}

/** A new version may have replaced the page's code, so that nobody is told to look at their connection while it works. */
const notLoaded = () => ({
  title: t("Page Failed Title"),
  text: t(navigator.onLine ? "Page Failed Text" : "Network Down"),
});

export const showFailedPage = (
  KIV: Kiv,
  page: string,
  route: string,
  retry = () => reloadAt(KIV, route),
  texts = notLoaded(),
): void =>
  show(KIV, page, texts, [
    { label: t("Retry"), run: retry },
    ...(page === KIV.getFirstActivePage().page ? [] : startPage(KIV)),
  ]);

/** What stands on the page, whether or not it has slid in. */
export const shownPage = (KIV: Kiv): View | undefined =>
  KIV.mainRegion.currentView ?? KIV.mainTransitionRegion?.currentView;

/** After a request that failed: a page that stands stays as it is, one that was still to show itself can be tried again. */
export function offerAnotherTry(KIV: Kiv): void {
  const [page, route] = [KIV.getCurrentPage(), KIV.getCurrentRoute()];
  const currentView = shownPage(KIV);
  const isWaiting = !currentView || currentView.standsFor === "a page to come";
  // The request may be one of the page before, while the next one is on its way.
  if (!history.isStarted() || !isWaiting || KIV.isPageOpening || !page || !route) return;
  showFailedPage(KIV, page, route, open(KIV, page, route));
}
