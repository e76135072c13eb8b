import Backbone from "backbone";

/** Actions by route pattern. Optional parts are in parentheses, and parameters begin with a colon. */
export type RouteTable = Record<string, (...params: (string | null)[]) => void>;

interface HistoryState {
  fragment?: string;
  getFragment(url?: string): string;
  handlers: unknown[];
}

const historyState = Backbone.history as unknown as HistoryState;
const isStarted = (): boolean => (Backbone.History as unknown as { started: boolean }).started;

/**
 * Encodes a URL like browsers do. Existing percent codes are kept, because encoding them again would change their
 * meaning.
 */
export const encodeUrl = (text: string): string => encodeURI(text).replace(/%25(?=[0-9a-f]{2})/gi, "%");

/**
 * Returns the text unchanged if it cannot be decoded, because URLs are often cut off or damaged on their way to a
 * patient.
 */
function decodeIfPossible(value: string): string {
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}

/** Escapes the percent signs of a URL that cannot be decoded. Backbone's history would throw otherwise. */
function escapeInvalidUrl(url: string): string {
  try {
    decodeURI(url);
    return url;
  } catch {
    return url.replaceAll("%", "%25");
  }
}

class PageRouter extends Backbone.Router {
  override _extractParameters(route: RegExp, fragment: string): string[] {
    const values = route.exec(fragment)?.slice(1) ?? [];
    return values.map((value) => (value ? decodeIfPossible(value) : null)) as string[];
  }
}

let redirectDepth = 0;

/**
 * Adds a page's routes to the router. The first matching pattern of the table is used; a missing optional parameter is
 * null.
 */
export function addRoutes(routes: RouteTable): void {
  const router = new PageRouter();
  // Adds the patterns in reverse order, because Backbone tries the last one first.
  for (const [pattern, action] of Object.entries(routes).reverse()) {
    // Leaves out the last argument, which is the query after the route.
    router.route(pattern, pattern, (...params) => history.runWithRedirects(() => action(...params.slice(0, -1))));
  }
}

let isRouterStarting = false;

export const history = {
  /** Starts the router. Returns whether a route has matched the URL. */
  start(root: string): boolean {
    isRouterStarting = true;
    try {
      return Backbone.history.start({ root }) === true;
    } finally {
      isRouterStarting = false;
    }
  },
  isStarted,
  getCurrentFragment: (): string | undefined => historyState.fragment,
  /**
   * Whether the URL has just changed and the browser's event, by which the router learns of the change, has not been
   * fired yet.
   */
  hasUnhandledUrl: (): boolean =>
    isStarted() && historyState.fragment !== undefined && historyState.getFragment() !== historyState.fragment,
  /**
   * Runs an action that may navigate to another route. That navigation counts as a redirect and replaces the current
   * history entry.
   */
  runWithRedirects<Result>(action: () => Result): Result {
    redirectDepth += 1;
    try {
      return action();
    } finally {
      redirectDepth -= 1;
    }
  },
  isRedirecting: (): boolean => redirectDepth > 0,
  /** Resets the current route, so that navigating to the same route runs its action again. */
  resetCurrentFragment: (): void => {
    historyState.fragment = undefined;
  },
  navigate: (route: string, options: { trigger?: boolean; replace?: boolean } = {}): void => {
    const url = escapeInvalidUrl(encodeUrl(route));
    Backbone.history.navigate(url, options);
    // Saves the fragment as the URL shows it. Otherwise the browser's event would run the route a second time.
    if (isStarted() && !options.trigger) historyState.fragment = historyState.getFragment(url);
  },
  /** Calls the handler for each route that matches no pattern, except during `start`, which returns false instead. */
  onUnknownRoute(handler: (fragment: string) => void): void {
    (Backbone.history as unknown as Backbone.Events).on("notfound", () => {
      if (!isRouterStarting) handler(historyState.fragment ?? "");
    });
  },
  stop: (): void => {
    Backbone.history.stop();
    (Backbone.history as unknown as Backbone.Events).off("notfound");
    historyState.handlers = [];
  },
};
