import type { Kiv } from "../../core/kiv.ts";
import { SearchObject } from "../../records/search-object.ts";
import { addRoutes } from "../../screen/index.ts";
import { showLateScreen } from "../../shell/late-screen.ts";
import { menuGuard } from "../../shell/menu-guard.ts";
import { parseNestedQuery } from "../../utilities/nested-query.ts";
import { decodeQuery, encodeQuery, parseQueryString } from "../../utilities/query.ts";
import { sendWaitingRequest } from "../../visit/deferred/waiting-request.ts";
import { forgetLink } from "../../visit/visit.ts";
import { initWidgetFlow, resetWidgetsFlow } from "./cascade.ts";
import { isLinkOutdated, search } from "./controller.ts";
import { registerWidgetCommands } from "./engine/commands.ts";
import { SearchRun } from "./engine/run.ts";
import { dropSearchList, type Restart, registerMultipleBooking } from "./multiple-booking.ts";
import { canBeginWith, type SearchApp, type SearchEntity } from "./page-state.ts";
import { registerWidgets } from "./widgets/index.ts";

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "search:query": [entity?: string | null, query?: string | null];
  }
}

const NO_CRITERIA = "&";

const isEntity = (name: string | null | undefined): name is SearchEntity =>
  name === "activity" || name === "area" || name === "resource";

const readQuery = (encoded: string | null | undefined) => decodeQuery(encoded ?? "");

export function register(KIV: Kiv): void {
  /** What the chosen service or insurance has hidden is hidden in this search only. */
  const showEverything = () => {
    for (const type of ["areas", "resources"]) KIV.restoreSearchEntitiesVisibility(type);
  };
  // Another address may be opened in this window, such as that of the next patient.
  window.addEventListener("pagehide", showEverything);
  const app: SearchApp = {
    name: "SearchApp",
    page: "search",
    entity: null,
    onStop() {
      app.entity = null;
      resetWidgetsFlow(KIV, true);
      showEverything();
    },
  };
  KIV.registerSubApp(app);
  Object.assign(KIV, {
    SearchApp: app,
    searchObject: null,
    searchObjects: null,
    preselectionObject: null,
    searchAppLayout: null,
    searchRun: new SearchRun(KIV),
    widgets: {},
    insuranceDeferredSelected: null,
  });
  registerWidgetCommands(KIV);
  registerWidgets(KIV);

  const known = (entity: string | null | undefined): SearchEntity => {
    const standard = KIV.config.getDefaultSearchEntity();
    const wanted = isEntity(entity) ? entity : isEntity(standard) ? standard : "activity";
    return canBeginWith(KIV, wanted) ? wanted : "activity";
  };

  const guard = menuGuard(KIV, "search", "search");

  const show = (entity: string | null | undefined, query: string) => {
    if (app.entity) resetWidgetsFlow(KIV);
    const wanted = known(entity);
    app.entity = wanted;
    initWidgetFlow(KIV, wanted, undefined, parseNestedQuery(query));
    KIV.executeAction(app.name, search, [KIV, query], guard);
  };

  const open = (entity?: string | null, query?: string | null) => {
    // Whoever brings answers along goes on with them.
    if (!query && (entity || KIV.config.getDefaultSearchEntity()) === "prescriptions") {
      KIV.changePage("prescriptions", null, { replace: true });
      return;
    }
    const [wanted, criteria] = [known(entity), query || NO_CRITERIA];
    KIV.navigate(`search/${wanted}/query/${encodeQuery(criteria)}`, { replace: true, trigger: false });
    show(wanted, criteria);
  };

  const openPreselected = (entity: string | null | undefined, encoded: string | null | undefined) => {
    KIV.preselectionObject = new SearchObject();
    KIV.preselectionObject.load(parseQueryString(readQuery(encoded)));
    open(entity);
  };

  const restart: Restart = (query, keepsRunning = false, dropsList = false) => {
    if (dropsList) dropSearchList(KIV);
    if (!keepsRunning) KIV.startSubApp(app.name, {}, true);
    open(app.entity, query);
  };

  const showSummary = (userid?: string | null) =>
    KIV.executeAction(
      app.name,
      () =>
        void showLateScreen(
          KIV,
          () => import("./deferred/summary.ts"),
          ({ summaryRequest }) => summaryRequest(KIV, userid ? { userid } : null),
        ),
      [],
      guard,
    );

  const entityRoutes = (entity: SearchEntity) => ({
    [`search_${entity}/query(/:encoded_querystring)`]: (query?: string | null) => open(entity, readQuery(query)),
    [`search_${entity}/preselectionQuery(/:encoded_querystring)`]: (query?: string | null) =>
      openPreselected(entity, query),
    [`search_${entity}`]: () => open(entity),
  });

  KIV.addInitializer(() =>
    addRoutes({
      "search(/)": () => open(),
      "search/deferred": () => sendWaitingRequest(KIV),
      "search/:entity(/)": (entity) => open(entity),
      "search/:entity/query(/:encoded_querystring)": (entity, query) => show(entity, readQuery(query)),
      "search/:entity/thanks(/:autoRequest)": (entity, autoRequest) =>
        autoRequest ? sendWaitingRequest(KIV, `${known(entity)}/thanks`) : showSummary(),
      "search/:entity/thanks/user/:id": (_entity, id) => showSummary(id),
      "search/:entity/preselectionQuery(/:encoded_querystring)": openPreselected,
      ...entityRoutes("activity"),
      ...entityRoutes("area"),
      ...entityRoutes("resource"),
      // The newer search writes such addresses, and a clinic may go back to this one.
      "search/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)": (query, forced) =>
        open(undefined, [query, forced].map(readQuery).join("&")),
    }),
  );

  KIV.on("search:query", open);
  KIV.on("search:change", (query, keepsRunning, dropsList) => {
    if (isLinkOutdated(KIV)) forgetLink(KIV);
    restart(typeof query === "string" ? query : undefined, keepsRunning === true, dropsList === true);
  });
  registerMultipleBooking(KIV, restart);
}
