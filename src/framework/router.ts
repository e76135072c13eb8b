import Backbone from "backbone";

/**
 * Functions by route pattern, such as "print/:id(/query/:query)". Optional parts are in parentheses, and parameters
 * begin with a colon.
 */
export type RouteTable = Record<string, (...params: (string | null)[]) => void>;

interface BackboneHistory {
  fragment?: string;
  getFragment(url?: string): string;
  handlers: unknown[];
}

const backboneHistory = Backbone.history as unknown as BackboneHistory;
const isStarted = (): boolean => (Backbone.History as unknown as { started: boolean }).started;

/**
 * Encodes a URL like browsers do. Keeps existing percent codes, because encoding them again would change their meaning.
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

/** Escapes the percent signs of a URL that cannot be decoded. Otherwise Backbone's history would throw. */
function escapeInvalidUrl(url: string): string {
  try {
    decodeURI(url);
    return url;
  } catch {
    return url.replaceAll("%", "%25");
  }
}

class DecodingRouter extends Backbone.Router {
  override _extractParameters(route: RegExp, fragment: string): string[] {
    const values = route.exec(fragment)?.slice(1) ?? [];
    return values.map((value) => (value ? decodeIfPossible(value) : null)) as string[];
  }
}

let redirectDepth = 0;

/**
 * Adds a page's routes to the router. If several patterns match, the first one of the table is used. Missing optional
 * parameters are null.
 */
export function addRoutes(routes: RouteTable): void {
  const router = new DecodingRouter();
  // Adds the patterns in reverse order, because Backbone tries the last one first.
  for (const [pattern, action] of Object.entries(routes).reverse()) {
    // Leaves out Backbone's last argument, which is the query after the route.
    router.route(pattern, pattern, (...params) => appRouter.runWithRedirects(() => action(...params.slice(0, -1))));
  }
}

let isRouterStarting = false;

export const appRouter = {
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
  getCurrentFragment: (): string | undefined => backboneHistory.fragment,
  /**
   * Whether the URL has changed, but the router has not noticed yet. The browser fires "hashchange" a moment after the
   * change.
   */
  hasUnhandledUrl: (): boolean =>
    isStarted() && backboneHistory.fragment !== undefined && backboneHistory.getFragment() !== backboneHistory.fragment,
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
  /** Makes the next navigation run its route, even if the route is the same as the current one. */
  resetCurrentFragment: (): void => {
    backboneHistory.fragment = undefined;
  },
  navigate: (route: string, options: { trigger?: boolean; replace?: boolean } = {}): void => {
    const url = escapeInvalidUrl(encodeUrl(route));
    Backbone.history.navigate(url, options);
    // Saves the fragment in the form that the browser's URL has. Otherwise the router would treat the "hashchange"
    // event as a new navigation and run the route a second time.
    if (isStarted() && !options.trigger) backboneHistory.fragment = backboneHistory.getFragment(url);
  },
  /** Calls the handler for each route that matches no pattern. For the first route, `start` returns false instead. */
  onUnknownRoute(handler: (fragment: string) => void): void {
    (Backbone.history as unknown as Backbone.Events).on("notfound", () => {
      if (!isRouterStarting) handler(backboneHistory.fragment ?? "");
    });
  },
  stop: (): void => {
    Backbone.history.stop();
    (Backbone.history as unknown as Backbone.Events).off("notfound");
    backboneHistory.handlers = [];
  },
};
