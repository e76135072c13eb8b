import { t } from "../../phrases/translator.ts";
import { View } from "../../screen/index.ts";
import type { Kiv } from "../kiv.ts";
import { pageGlobals } from "../start/globals.ts";
import { reloadPage } from "./leave-page.ts";
import template from "./page-problem.hbs";
import { pageSource } from "./page-table.ts";

interface Action {
  label: string;
  run: () => void;
}

class PageProblem extends View {
  override template = template;

  constructor(
    private readonly texts: { title: string; text: string },
    private readonly actions: Action[],
  ) {
    super();
  }

  override data() {
    return { ...this.texts, actions: this.actions };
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
  KIV.mainRegion.show(new PageProblem(texts, actions));
}

export function showUnknownPage(KIV: Kiv, page: string): void {
  const isToCome = Object.hasOwn(KIV.pages, page) && !pageSource(KIV.pages, page);
  const texts = isToCome
    ? { title: t("Page To Come Title"), text: t("Page To Come Text") }
    : { title: t("Page Unknown Title"), text: t("Page Unknown Text") };
  show(KIV, page, texts, [startPage(KIV)[0] ?? signInOrOut(KIV)]);
}

/** Loading the whole app again also helps where a new version has replaced the page's code. */
export const showFailedPage = (KIV: Kiv, page: string, route: string): void =>
  show(KIV, page, { title: t("Page Failed Title"), text: t("Page Failed Text") }, [
    {
      label: t("Retry"),
      run: () => {
        window.history.replaceState(null, "", `#${route}`);
        reloadPage();
      },
    },
    ...(page === KIV.getFirstActivePage().page ? [] : startPage(KIV)),
  ]);
