import Backbone from "backbone";

/** Route pattern → action. Optional parts stand in parentheses, parameters begin with a colon. */
export type RouteTable = Record<string, (...params: (string | null)[]) => void>;

/**
 * Adds a page's routes to the hash history. Patterns are tried in the order of the table, the first match wins; an
 * optional parameter that is missing from the address arrives as null.
 */
export function addRoutes(routes: RouteTable): void {
  const router = new Backbone.Router();
  // The history tries the routes added last first.
  for (const [pattern, action] of Object.entries(routes).reverse()) {
    // The router adds the query behind the route as a last argument, which no page reads.
    router.route(pattern, pattern, (...params) => action(...params.slice(0, -1)));
  }
}

export const history = {
  /** Starts hash routing; answers whether a route matched the address. */
  start: (root: string): boolean => Backbone.history.start({ root }) === true,
  isStarted: (): boolean => (Backbone.History as unknown as { started: boolean }).started,
  fragment: (): string | undefined => (Backbone.history as unknown as { fragment?: string }).fragment,
  /** Makes the history forget where it is, so that going to the same route runs its action again. */
  forget: (): void => {
    (Backbone.history as unknown as { fragment?: string }).fragment = undefined;
  },
  navigate: (route: string, options: { trigger?: boolean; replace?: boolean }): void => {
    Backbone.history.navigate(route, options);
  },
  stop: (): void => {
    Backbone.history.stop();
    (Backbone.history as unknown as { handlers: unknown[] }).handlers = [];
  },
};
