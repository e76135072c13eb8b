/*
 * Wires the search page into the application: its sub-app, the shared fields on KIV, its routes
 * and its events. Short URLs, restarts and the event "search:query" go through open, which settles
 * the entity, rewrites the URL and hands over to show. URLs of the form search/:entity/query go to
 * show directly. There the widget flow is built before the search starts behind the sign-in guard.
 * The entity on the app object links these steps: show sets it, restart reuses it and onStop
 * clears it.
 */
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../framework/index.ts";
import { SearchObject } from "../../records/search-object.ts";
import { removeAllLinkCriteria } from "../../scheduling/booking-draft.ts";
import { sendSavedDeferredRequest } from "../../scheduling/deferred/send-saved-request.ts";
import { showLazyScreen } from "../../shell/lazy-screen.ts";
import { createSignInGuard } from "../../shell/sign-in-guard.ts";
import { parseNestedQuery } from "../../utilities/nested-query.ts";
import { decodeQuery, encodeQuery, parseQueryString } from "../../utilities/query.ts";
import { registerCommonWidgetCommands } from "./engine/widget-commands.ts";
import { WidgetUpdater } from "./engine/widget-updater.ts";
import { clearAddedAppointments, type RestartSearch, registerMultipleBooking } from "./multiple-booking.ts";
import { canStartSearchWith, type SearchApp, type StartEntity } from "./page-state.ts";
import { isLinkOutdated, search } from "./start-search.ts";
import { initWidgetFlow, resetWidgetsFlow } from "./widget-flow.ts";
import { registerWidgetSpecificHandlers } from "./widgets/index.ts";

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "search:query": [entity?: string | null, query?: string | null];
  }
}

/**
 * Stands in for missing criteria, so that the URL written by open still has a query segment.
 */
const EMPTY_QUERY_PLACEHOLDER = "&";

/**
 * Rejects "prescriptions", which can be the default entity but has a page of its own.
 */
const isStartEntity = (name: string | null | undefined): name is StartEntity =>
  name === "activity" || name === "area" || name === "resource";

/**
 * Optional route parts may be absent, so a missing segment is decoded as an empty string.
 */
const decodeSegment = (encoded: string | null | undefined) => decodeQuery(encoded ?? "");

export function register(KIV: Kiv): void {
  /**
   * Shows locations and doctors again on other pages. A selected service or insurance has hidden them only for this
   * search.
   */
  const restoreVisibility = () => {
    for (const type of ["areas", "resources"]) KIV.restoreSearchEntitiesVisibility(type);
  };
  // Also restores the visibility of locations and doctors before another URL opens in this window, for example the
  // search for the next patient.
  window.addEventListener("pagehide", restoreVisibility);
  const app: SearchApp = {
    name: "SearchApp",
    page: "search",
    entity: null,
    onStop() {
      // With the entity cleared, the next show skips its own reset, which has already happened
      // here.
      app.entity = null;
      resetWidgetsFlow(KIV, true);
      restoreVisibility();
    },
  };
  KIV.registerSubApp(app);
  Object.assign(KIV, {
    SearchApp: app,
    searchObject: null,
    searchObjects: null,
    preselectionObject: null,
    searchAppLayout: null,
    widgetUpdater: new WidgetUpdater(KIV),
    widgets: {},
    insuranceDeferredSelected: null,
  });
  registerCommonWidgetCommands(KIV);
  registerWidgetSpecificHandlers(KIV);

  // Falls back in two steps. An unknown name such as "foo" gives the default entity, or "activity"
  // if the default is "prescriptions". A known entity that cannot start a search here gives
  // "activity", not the default.
  const getValidEntity = (entity: string | null | undefined): StartEntity => {
    const defaultEntity = KIV.config.getDefaultSearchEntity();
    const searchEntity = isStartEntity(entity) ? entity : isStartEntity(defaultEntity) ? defaultEntity : "activity";
    return canStartSearchWith(KIV, searchEntity) ? searchEntity : "activity";
  };

  const signInGuard = createSignInGuard(KIV, "search", "search");

  const show = (entity: string | null | undefined, query: string) => {
    // An entity is set only while a flow exists, so the first call has nothing to reset.
    if (app.entity) resetWidgetsFlow(KIV);
    const searchEntity = getValidEntity(entity);
    // Must be set before the search runs, because the layout picks its template from this field
    // when it is created.
    app.entity = searchEntity;
    initWidgetFlow(KIV, searchEntity, undefined, parseNestedQuery(query));
    KIV.executeAction(app.name, search, [KIV, query], signInGuard);
  };

  const open = (entity?: string | null, query?: string | null) => {
    // Redirects to the page for prescriptions, unless the URL contains the criteria of a search that continues here.
    if (!query && (entity || KIV.config.getDefaultSearchEntity()) === "prescriptions") {
      KIV.changePage("prescriptions", null, { replace: true });
      return;
    }
    const [searchEntity, criteria] = [getValidEntity(entity), query || EMPTY_QUERY_PLACEHOLDER];
    // Replaces the history entry, so that going back does not lead to the short URL again. The
    // route is not triggered, because show is called directly below and would otherwise run twice.
    KIV.navigate(`search/${searchEntity}/query/${encodeQuery(criteria)}`, { replace: true, trigger: false });
    show(searchEntity, criteria);
  };

  // The preselection must be in place before open starts the flow. Its criteria do not reach the
  // new URL: open gets no query and writes the placeholder.
  const openPreselected = (entity: string | null | undefined, encoded: string | null | undefined) => {
    KIV.preselectionObject = new SearchObject();
    KIV.preselectionObject.load(parseQueryString(decodeSegment(encoded)));
    open(entity);
  };

  // Clears the list first, then starts the app again, then opens the search. The entity is read
  // last, so if that start runs onStop, it is null by then and open uses the default entity.
  const restart: RestartSearch = (query, keepsAppRunning = false, clearsAddedAppointments = false) => {
    if (clearsAddedAppointments) clearAddedAppointments(KIV);
    if (!keepsAppRunning) KIV.startSubApp(app.name, {}, true);
    open(app.entity, query);
  };

  const showSummary = (userid?: string | null) =>
    KIV.executeAction(
      app.name,
      () =>
        void showLazyScreen(
          KIV,
          () => import("./deferred/summary.ts"),
          ({ summaryRequest }) => summaryRequest(KIV, userid ? { userid } : null),
        ),
      [],
      signInGuard,
    );

  // For "area" this gives search_area, search_area/query and search_area/preselectionQuery. They
  // pass through open, which changes the URL to the form search/area/query.
  const entityRoutes = (entity: StartEntity) => ({
    [`search_${entity}/query(/:encoded_querystring)`]: (query?: string | null) => open(entity, decodeSegment(query)),
    [`search_${entity}/preselectionQuery(/:encoded_querystring)`]: (query?: string | null) =>
      openPreselected(entity, query),
    [`search_${entity}`]: () => open(entity),
  });

  // In the last route, the joined query contains "&" even if both parts are missing. It is
  // therefore never empty, and open does not redirect to the prescriptions there.
  KIV.addInitializer(() =>
    addRoutes({
      "search(/)": () => open(),
      "search/deferred": () => sendSavedDeferredRequest(KIV),
      "search/:entity(/)": (entity) => open(entity),
      "search/:entity/query(/:encoded_querystring)": (entity, query) => show(entity, decodeSegment(query)),
      "search/:entity/thanks(/:autoRequest)": (entity, autoRequest) =>
        autoRequest ? sendSavedDeferredRequest(KIV, `${getValidEntity(entity)}/thanks`) : showSummary(),
      "search/:entity/thanks/user/:id": (_entity, id) => showSummary(id),
      "search/:entity/preselectionQuery(/:encoded_querystring)": openPreselected,
      ...entityRoutes("activity"),
      ...entityRoutes("area"),
      ...entityRoutes("resource"),
      // Supports the routes of the newer search, because a clinic may switch back from the newer search to this one.
      "search/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)": (query, forced) =>
        open(undefined, [query, forced].map(decodeSegment).join("&")),
    }),
  );

  KIV.on("search:query", open);
  // Accepts only the expected types. The layout triggers this event without arguments, which
  // restarts the app with empty criteria and keeps the added appointments.
  KIV.on("search:change", (query, keepsRunning, dropsList) => {
    // Must happen before the restart, which builds the new flow.
    if (isLinkOutdated(KIV)) removeAllLinkCriteria(KIV);
    restart(typeof query === "string" ? query : undefined, keepsRunning === true, dropsList === true);
  });
  registerMultipleBooking(KIV, restart);
}
