import { appRouter } from "../../framework/index.ts";
import { loadPageTranslations } from "../../translations/translator.ts";
import { realEmpty } from "../../utilities/emptiness.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "../page/commands.ts";
import { getPageGlobals } from "../start/globals.ts";
import { portalInstances } from "../start/portal-instances.ts";
import { getMessageFromUrl, OLD_SEARCH_PAGES, startIndex } from "../start/start-index.ts";
import { StorageAdaptor } from "../storage/storage-adaptor.ts";
import { writeItem } from "../storage/web-storage.ts";
import { showErrorPage, showPageNotFound } from "./error-page.ts";
import type { PageChangeOptions } from "./page-change.ts";
import { formatPageRoute } from "./page-route.ts";
import { getPageImport, type PageImport, preparePage } from "./page-table.ts";

export interface FirstPageOptions {
  page: string;
  route: string | undefined;
  anchorPage?: string;
  anchorRoute?: string;
  alert: AlertOptions | null;
  hasMessageInUrl?: boolean;
}

/** A centre of a portal. */
export interface PortalInstance {
  name?: string;
  "header-name"?: string;
  instance: string;
  /** Identifies the centre in the list. */
  index?: number;
  params?: Record<string, string>;
  coords?: { lat: number; lng: number };
  defaultPage?: string;
}

export interface PageLoaderMembers {
  /** Resolves when the page can open. Returns undefined for a page that does not exist. */
  pageLoader(KIV: Kiv, page: string): Promise<void> | undefined;
  startIndex(KIV: Kiv): FirstPageOptions;
  startRouter(KIV: Kiv): Promise<void>;
  retryLoad<Loaded>(load: () => Promise<Loaded>, attempts?: number, delayMs?: number): Promise<Loaded>;
  goToSelectedInstance(instance: PortalInstance, shouldSave?: boolean): void;
  portalInstances: readonly PortalInstance[];
}

export async function retryLoad<Loaded>(load: () => Promise<Loaded>, attempts = 3, delayMs = 1000): Promise<Loaded> {
  try {
    return await load();
  } catch (failure) {
    await new Promise((resolve) => setTimeout(resolve, delayMs));
    if (attempts <= 1) throw failure;
    return retryLoad(load, attempts - 1, delayMs);
  }
}

/** Parameters for the language and the surroundings of the app, which are the same for all centres. */
const DISPLAY_PARAMETERS = ["lang", "parent_location", "kivLauncher", "new_launcher", "kiosk", "loginFirst"];

const replaceOldPageName = (page: string) => (OLD_SEARCH_PAGES.includes(page) ? "search" : page);

function createPageCodeLoader() {
  const loadingCode = new Map<string, Promise<void>>();
  const loadedCode = new Set<string>();

  async function load(KIV: Kiv, page: string, code: PageImport): Promise<void> {
    try {
      const [pageModule] = await Promise.all([retryLoad(() => code(KIV)), retryLoad(() => loadPageTranslations(page))]);
      pageModule.register(KIV);
      loadedCode.add(page);
    } catch (failure) {
      // Forgets the failed load, so that the next attempt loads the code again.
      loadingCode.delete(page);
      throw failure;
    }
  }

  return {
    isLoaded: (page: string) => loadedCode.has(replaceOldPageName(page)),
    pageLoader(KIV: Kiv, name: string): Promise<void> | undefined {
      const page = replaceOldPageName(name);
      const code = getPageImport(KIV.pages, page);
      if (!code) return undefined;
      const codePromise = loadingCode.get(page) ?? load(KIV, page, code);
      loadingCode.set(page, codePromise);
      const preparing = preparePage(KIV, page);
      return preparing ? Promise.all([codePromise, preparing]).then(() => {}) : codePromise;
    },
  };
}

export function createPageLoaderMembers(KIV: Kiv): PageLoaderMembers {
  const { isLoaded, pageLoader } = createPageCodeLoader();

  /**
   * Opens a route for which no page has registered, for example because the user has typed the URL. Shows an error page
   * if the code of the page is already loaded, because the route then does not exist.
   */
  function openTypedRoute(fragment: string): void {
    const page = fragment.split("/")[0];
    if (!page) return;
    if (isLoaded(page)) showPageNotFound(KIV, page);
    else KIV.changePage(page, fragment, { force: true });
  }

  function startRouting(): boolean {
    appRouter.onUnknownRoute(openTypedRoute);
    return appRouter.start(window.location.pathname);
  }

  function openStartPage(changeOptions: PageChangeOptions): void {
    const first = KIV.getFirstActivePage();
    const canOpenFirstPage = getPageImport(KIV.pages, first.page) || KIV.isLoggedIn();
    const [page, route] = canOpenFirstPage ? [first.page, first.route] : ["login"];
    KIV.changePage(page, route, { ...changeOptions, force: true });
  }

  async function openFirstPage(start: FirstPageOptions): Promise<void> {
    const { anchorPage, anchorRoute, alert, hasMessageInUrl } = start;
    const changeOptions: PageChangeOptions = {
      anchor: anchorPage ? { page: anchorPage, route: anchorRoute } : undefined,
      alert,
    };
    const target = start.page ? formatPageRoute(KIV, start.page, start.route) : undefined;
    const loading = target && KIV.pageLoader(KIV, target.page);
    if (!target || !loading) {
      if (startRouting()) return;
      // The page does not exist. If the URL contains its route, the user is told so. If only the parent page or the
      // menu has chosen the page, the start page opens instead.
      if (target && start.route) openTypedRoute(KIV.getCurrentRoute() || target.route);
      else openStartPage(changeOptions);
      return;
    }
    const initialRoute = KIV.getCurrentRoute();
    try {
      await loading;
    } catch (failure) {
      KIV.log(failure);
      startRouting();
      showErrorPage(KIV, target.page, target.route);
      return;
    }
    // Waits for a page that a tapped notification or a sign-in may already be loading.
    await KIV.pageOpening;
    if (startRouting()) return;
    const current = KIV.getCurrentRoute();
    // Opens the link that the user has clicked meanwhile, instead of the first page.
    if (current && current !== initialRoute) openTypedRoute(current);
    else if (target.route === KIV.getCurrentRoute()) showPageNotFound(KIV, target.page);
    else
      KIV.changePage(start.page, start.route, {
        ...changeOptions,
        alert: hasMessageInUrl ? getMessageFromUrl(KIV) : alert,
      });
  }

  return {
    pageLoader,
    startIndex,
    async startRouter(app) {
      await KIV.pageOpening;
      await openFirstPage(app.startIndex(app));
    },
    retryLoad,
    portalInstances: getPageGlobals().portalInstances ?? portalInstances,
    goToSelectedInstance(instance, shouldSave = false) {
      if (shouldSave) {
        const instanceText = JSON.stringify(instance);
        writeItem("localStorage", "selectedInstance", instanceText);
        if (KIV.config.isInIFrame()) StorageAdaptor.setItem("selectedInstance", instanceText).catch(KIV.log);
      }
      const link = KIV.queryStringSchemaUrl;
      const parameters = {
        ...pickKeys(KIV.querystring, DISPLAY_PARAMETERS),
        ...(realEmpty(instance.params) ? { dbName: instance.instance } : instance.params),
        ...(link.doLoginForSchemaUrl && { oauthSession: link.sessionid }),
      };
      const page = instance.defaultPage || "search";
      KIV.changePage(page, null, { parameters, clearsQuery: true });
    },
  };
}
