import Backbone from "backbone";

/** Route pattern → action. Optional parts stand in parentheses, parameters begin with a colon. */
export type RouteTable = Record<string, (...params: (string | null)[]) => void>;

interface HistoryState {
  fragment?: string;
  getFragment(address?: string): string;
  handlers: unknown[];
}

const state = Backbone.history as unknown as HistoryState;
const isStarted = (): boolean => (Backbone.History as unknown as { started: boolean }).started;

/**
 * Writes a text as the browser itself would show it in an address. Escapes that are there already stay: encoding them
 * again would change what they stand for.
 */
export const encodeAddress = (text: string): string => encodeURI(text).replace(/%25(?=[0-9a-f]{2})/gi, "%");

/** Addresses get cut short and mangled on their way to a patient; what cannot be decoded is taken as written. */
function decoded(value: string): string {
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}

/** The history itself stops at an address that it cannot decode. */
function decodable(address: string): string {
  try {
    decodeURI(address);
    return address;
  } catch {
    return address.replaceAll("%", "%25");
  }
}

class PageRouter extends Backbone.Router {
  override _extractParameters(route: RegExp, fragment: string): string[] {
    const values = route.exec(fragment)?.slice(1) ?? [];
    return values.map((value) => (value ? decoded(value) : null)) as string[];
  }
}

let leading = 0;

/**
 * Adds a page's routes to the hash history. Patterns are tried in the order of the table, the first match wins; an
 * optional parameter that is missing from the address arrives as null.
 */
export function addRoutes(routes: RouteTable): void {
  const router = new PageRouter();
  // The history tries the routes added last first.
  for (const [pattern, action] of Object.entries(routes).reverse()) {
    // The router adds the query behind the route as a last argument, which no page reads.
    router.route(pattern, pattern, (...params) => history.leadOn(() => action(...params.slice(0, -1))));
  }
}

let isStarting = false;

export const history = {
  /** Starts hash routing; answers whether a route matched the address. */
  start(root: string): boolean {
    isStarting = true;
    try {
      return Backbone.history.start({ root }) === true;
    } finally {
      isStarting = false;
    }
  },
  isStarted,
  fragment: (): string | undefined => state.fragment,
  /** Whether a link was followed this moment: the browser's event, with which the history hears of it, is still to come. */
  isBehind: (): boolean => isStarted() && state.fragment !== undefined && state.getFragment() !== state.fragment,
  /** Runs what an address asks for, or what follows a page that is done: another address takes the place of this one. */
  leadOn<Result>(action: () => Result): Result {
    leading += 1;
    try {
      return action();
    } finally {
      leading -= 1;
    }
  },
  isLeadingOn: (): boolean => leading > 0,
  /** Makes the history forget where it is, so that going to the same route runs its action again. */
  forget: (): void => {
    state.fragment = undefined;
  },
  navigate: (route: string, options: { trigger?: boolean; replace?: boolean } = {}): void => {
    const address = decodable(encodeAddress(route));
    Backbone.history.navigate(address, options);
    // Remembered as the address shows it: otherwise the browser's own event runs the route a second time.
    if (isStarted() && !options.trigger) state.fragment = state.getFragment(address);
  },
  /** Tells of each address that no route matches, save the one at the start, which `start` answers for. */
  onUnknownRoute(handler: (fragment: string) => void): void {
    (Backbone.history as unknown as Backbone.Events).on("notfound", () => {
      if (!isStarting) handler(state.fragment ?? "");
    });
  },
  stop: (): void => {
    Backbone.history.stop();
    (Backbone.history as unknown as Backbone.Events).off("notfound");
    state.handlers = [];
  },
};
