import { loadPagePhrases } from "../../phrases/translator.ts";
import { history } from "../../screen/index.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { Kiv } from "../kiv.ts";
import { StorageAdaptor } from "../memory/storage-adaptor.ts";
import { writeItem } from "../memory/web-storage.ts";
import type { AlertOptions } from "../page/commands.ts";
import { pageGlobals } from "../start/globals.ts";
import { portalInstances } from "../start/portal-instances.ts";
import { messageOfLink, olderSearchPages, startIndex } from "../start/start-index.ts";
import type { PageChangeOptions } from "./page-change.ts";
import { showFailedPage, showUnknownPage } from "./page-problem.ts";
import { formatPageRoute } from "./page-route.ts";
import { type PageSource, pageSource, preparePage } from "./page-table.ts";

export interface StartResult {
  page: string;
  route: string | undefined;
  anchorPage?: string;
  anchorRoute?: string;
  alert: AlertOptions | null;
  /** The address may name a text to show. */
  hasMessage?: boolean;
}

/** A centre of a portal. */
export interface PortalInstance {
  name?: string;
  "header-name"?: string;
  instance: string;
  /** By which a choice finds its centre again. */
  index?: number;
  params?: Record<string, string>;
  coords?: { lat: number; lng: number };
  defaultPage?: string;
}

export interface PageLoaderMembers {
  /** Settles when the page can open; nothing for a page without code. */
  pageLoader(KIV: Kiv, page: string): Promise<void> | undefined;
  startIndex(KIV: Kiv): StartResult;
  startRouter(KIV: Kiv): Promise<void>;
  retryLoad<Loaded>(load: () => Promise<Loaded>, tries?: number, pause?: number): Promise<Loaded>;
  goToSelectedInstance(instance: PortalInstance, remember?: boolean): void;
  portalInstances: readonly PortalInstance[];
}

export async function retryLoad<Loaded>(load: () => Promise<Loaded>, tries = 3, pause = 1000): Promise<Loaded> {
  try {
    return await load();
  } catch (failure) {
    await new Promise((resolve) => setTimeout(resolve, pause));
    if (tries <= 1) throw failure;
    return retryLoad(load, tries - 1, pause);
  }
}

/** Says how and where the app is shown, whichever centre it is for. */
const howShown = ["lang", "parent_location", "kivLauncher", "new_launcher", "kiosk", "loginFirst"];

const codeOf = (page: string) => (olderSearchPages.includes(page) ? "search" : page);

function codeLoader() {
  const loading = new Map<string, Promise<void>>();
  const loaded = new Set<string>();

  async function load(KIV: Kiv, page: string, code: PageSource): Promise<void> {
    try {
      const [unit] = await Promise.all([retryLoad(() => code(KIV)), retryLoad(() => loadPagePhrases(page))]);
      unit.register(KIV);
      loaded.add(page);
    } catch (failure) {
      // The next visit tries again: the network may be back by then.
      loading.delete(page);
      throw failure;
    }
  }

  return {
    isLoaded: (page: string) => loaded.has(codeOf(page)),
    pageLoader(KIV: Kiv, name: string): Promise<void> | undefined {
      const page = codeOf(name);
      const code = pageSource(KIV.pages, page);
      if (!code) return undefined;
      const under = loading.get(page) ?? load(KIV, page, code);
      loading.set(page, under);
      const preparing = preparePage(KIV, page);
      return preparing ? Promise.all([under, preparing]).then(() => {}) : under;
    },
  };
}

export function pageLoaderMembers(KIV: Kiv): PageLoaderMembers {
  const { isLoaded, pageLoader } = codeLoader();

  /** Addresses that people type, or reach by the browser's own buttons. */
  function openTypedRoute(fragment: string): void {
    const page = fragment.split("/")[0];
    if (!page) return;
    if (isLoaded(page)) showUnknownPage(KIV, page);
    else KIV.changePage(page, fragment, { force: true });
  }

  function startRouting(): boolean {
    history.onUnknownRoute(openTypedRoute);
    return history.start(window.location.pathname);
  }

  function openStartPage(arrival: PageChangeOptions): void {
    const first = KIV.getFirstActivePage();
    const hasStart = pageSource(KIV.pages, first.page) || KIV.isLoggedIn();
    const [page, route] = hasStart ? [first.page, first.route] : ["login"];
    KIV.changePage(page, route, { ...arrival, force: true });
  }

  async function openFirstPage(start: StartResult): Promise<void> {
    const { anchorPage, anchorRoute, alert, hasMessage } = start;
    const arrival: PageChangeOptions = {
      anchor: anchorPage ? { page: anchorPage, route: anchorRoute } : undefined,
      alert,
    };
    const target = start.page ? formatPageRoute(KIV, start.page, start.route) : undefined;
    const loading = target && KIV.pageLoader(KIV, target.page);
    if (!target || !loading) {
      if (startRouting()) return;
      // A page may also be named by the hosting page, or stand first in the menu; a route was asked for by a person.
      if (target && start.route) openTypedRoute(KIV.getCurrentRoute() || target.route);
      else openStartPage(arrival);
      return;
    }
    const asked = KIV.getCurrentRoute();
    try {
      await loading;
    } catch (failure) {
      KIV.log(failure);
      startRouting();
      showFailedPage(KIV, target.page, target.route);
      return;
    }
    // A tapped message or a sign-in has asked for another page, which is still on its way.
    await KIV.pageOpening;
    if (startRouting()) return;
    const current = KIV.getCurrentRoute();
    // A link that was followed in the meantime counts more than where the app would begin.
    if (current && current !== asked) openTypedRoute(current);
    else if (target.route === KIV.getCurrentRoute()) showUnknownPage(KIV, target.page);
    else KIV.changePage(start.page, start.route, { ...arrival, alert: hasMessage ? messageOfLink(KIV) : alert });
  }

  return {
    pageLoader,
    startIndex,
    async startRouter(app) {
      await KIV.pageOpening;
      await openFirstPage(app.startIndex(app));
    },
    retryLoad,
    portalInstances: pageGlobals().portalInstances ?? portalInstances,
    goToSelectedInstance(instance, remember = false) {
      if (remember) {
        const chosen = JSON.stringify(instance);
        writeItem("localStorage", "selectedInstance", chosen);
        if (KIV.config.isInIFrame()) StorageAdaptor.setItem("selectedInstance", chosen).catch(KIV.log);
      }
      const link = KIV.queryStringSchemaUrl;
      const parameters = {
        ...pickKeys(KIV.querystring, howShown),
        ...(instance.params ?? { dbName: instance.instance }),
        ...(link.doLoginForSchemaUrl && { oauthSession: link.sessionid }),
      };
      const page = instance.defaultPage || "search";
      KIV.changePage(page, null, { parameters, freshQuery: true });
    },
  };
}
