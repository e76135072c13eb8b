import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { SearchObject } from "../../records/search-object.ts";
import { addRoutes } from "../../screen/index.ts";
import { showLateScreen } from "../../shell/late-screen.ts";
import { noteOrigin } from "../../shell/list-place.ts";
import { empty } from "../../utilities/emptiness.ts";
import { formatNestedQuery, parseNestedQuery } from "../../utilities/nested-query.ts";
import { decodeQuery, encodeFormData, encodeQuery, routeForUser, routeWith } from "../../utilities/query.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { linkedServicesOf, questions } from "../../visit/answers.ts";
import { lastInsurance, withLastInsurance } from "../../visit/payer.ts";
import { isMovedKnown, recallMoved } from "../../visit/store/moving.ts";
import type { SearchCriteria } from "../../visit/store/state.ts";
import { changeVisit, followAddress, leaveLink } from "../../visit/visit.ts";
import type { AvailabilitiesApp } from "./app.ts";
import { showSlotList } from "./list/controller.tsx";

type Segment = string | null | undefined;

interface MovedCriteria {
  reservationid?: Id;
  userid?: Id;
}

/** Links get cut short on their way; what is left of the query still counts. */
function queryText(segment: Segment): string {
  try {
    return decodeQuery(segment ?? "");
  } catch {
    return segment ?? "";
  }
}

const readQuery = (segment: Segment): SearchCriteria => parseNestedQuery(queryText(segment));

/** An address from before the patient was chosen would name nobody, or another one, above these times and to a reload. */
function followWithPatient(KIV: Kiv, criteria: SearchCriteria): SearchCriteria {
  const followed: SearchCriteria = followAddress(KIV, criteria);
  const [asked, userid] = [criteria, followed].map((from) => String(from.userid ?? ""));
  const route = KIV.getCurrentRoute();
  if (asked !== userid && route) {
    KIV.navigate(routeForUser(route, userid ?? ""), { trigger: false, replace: true }, true);
  }
  return followed;
}

/** Written into the address, the insurance holds for whoever reads it: the way back, a reload, the booking. */
function followWithInsurance(KIV: Kiv, criteria: SearchCriteria, routeCriteria: SearchCriteria): SearchCriteria {
  // Keeps the user's own insurance for a relative who was chosen in the summary: the list's route is from before the
  // sign-in and names neither of them, but the search of that summary is still open.
  const shown = KIV.AvailabilitiesApp.store?.getState().querystring.insuranceid;
  const asked = String(shown) === String(lastInsurance(KIV)) ? routeCriteria : criteria;
  const paid = empty(criteria.reservationid) ? withLastInsurance(KIV, asked) : asked;
  const followed = paid === asked ? criteria : { ...criteria, insuranceid: paid.insuranceid };
  const route = KIV.getCurrentRoute();
  if (followed !== criteria && route) {
    const paid = routeWith(route, "insuranceid", followed.insuranceid as Id);
    KIV.navigate(paid, { trigger: false, replace: true }, true);
  }
  return followed;
}

function readVisited(KIV: Kiv, criteria: SearchCriteria): SearchCriteria {
  if (empty(criteria.reservationid)) return followWithPatient(KIV, criteria);
  // Whoever moves an appointment keeps its service, which the platform knows.
  leaveLink(KIV, criteria);
  return followAddress(KIV, omitKeys(criteria, questions.service));
}

/**
 * Whether free times can be searched with these criteria. Without a service, the platform finds the times of several
 * services, and the list would show all of them under the name and the price of one.
 */
const canSearchSlots = (KIV: Kiv, criteria: SearchCriteria): boolean =>
  !empty(criteria.reservationid) || [criteria, KIV.querystring].some((fields) => linkedServicesOf(fields) !== "");

const isSeveral = (value: unknown) => Array.isArray(value) && value.length > 1;

function createApp(): AvailabilitiesApp {
  const app: AvailabilitiesApp = {
    name: "AvailabilitiesApp",
    page: "availabilities",
    searchObject: null,
    store: undefined,
    forceQueryStringRoute: null,
    onStart() {
      app.searchObject = new SearchObject();
      app.store = undefined;
      app.forceQueryStringRoute = {};
    },
    onStop() {
      app.searchObject = null;
      app.store = undefined;
      app.forceQueryStringRoute = null;
    },
    isMultipleSearch: (query) => isSeveral(query?.all_typologyids) && isSeveral(query?.all_activityids),
  };
  return app;
}

export function register(KIV: Kiv): void {
  const app = createApp();
  KIV.AvailabilitiesApp = app;
  KIV.registerSubApp(app);

  const run = <Parameters extends unknown[]>(action: (...parameters: Parameters) => void, ...parameters: Parameters) =>
    KIV.executeAction(app.name, action, parameters);

  const rememberForced = (forced: Segment) => {
    app.forceQueryStringRoute = forced ? readQuery(forced) : {};
  };

  const show = (query: Segment, forced?: Segment) => {
    const routeCriteria = readQuery(query);
    if (!canSearchSlots(KIV, routeCriteria)) {
      const route = (KIV.getCurrentRoute() ?? "").replace(app.page, "search");
      return KIV.changePage("search", route, { replace: true });
    }
    const visited = readVisited(KIV, routeCriteria);
    const querystringObj = followWithInsurance(KIV, visited, routeCriteria);
    const isPayerFilledIn = querystringObj !== visited;
    const open = () => {
      rememberForced(forced);
      showSlotList(KIV, { querystringObj, isMultiple: app.isMultipleSearch(querystringObj), isPayerFilledIn });
    };
    const { reservationid, userid } = querystringObj as MovedCriteria;
    run(async () => {
      if (!reservationid || empty(reservationid)) return open();
      const route = KIV.getCurrentRoute() ?? "";
      if (!KIV.isLoggedIn()) return KIV.changePage("login", null, { anchor: { page: app.page, route }, replace: true });
      const isKnown = isMovedKnown(KIV, reservationid);
      if (isKnown) open();
      const outcome = await recallMoved(KIV, reservationid, userid);
      if (isKnown || KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return;
      if (outcome === "movable") open();
      else if (outcome === "unknown") showFailedPage(KIV, app.page, route);
    });
  };

  /** The pages on which a patient fills something in have their own code. */
  const bookingPages = () => import("../booking/index.ts");

  type ShowChosen = typeof import("../booking/index.ts").showBookingSummary;

  /** For a slot of a search, or a solution of a search for several appointments. */
  const chosenPage = (load: () => Promise<ShowChosen>) => (query: Segment, forced: Segment, id: Segment) => {
    const querystring_obj = readVisited(KIV, readQuery(query));
    // A move has no summary: it would book a visit besides.
    if (!empty(querystring_obj.reservationid)) {
      const [times = ""] = (KIV.getCurrentRoute() ?? "").split(/\/(?:summary|request)\//);
      return KIV.changePage(app.page, times, { replace: true });
    }
    const isMultiple = app.isMultipleSearch(querystring_obj);
    run(() => {
      rememberForced(forced);
      return showLateScreen(KIV, load, (show) => show(KIV, { id: id ?? "", isMultiple, querystring_obj }));
    });
  };

  const deferredRequest = (userid: Segment) =>
    run(() =>
      showLateScreen(
        KIV,
        async () => (await bookingPages()).loadDeferredRequest(),
        ({ showDeferredRequest }) => showDeferredRequest(KIV, { userid }),
      ),
    );

  const showEmptyQuery = () => {
    const criteria = new SearchObject().clean(KIV.querystring);
    if (empty(criteria)) KIV.changePage("search");
    else KIV.trigger("availabilities:show", encodeFormData(criteria));
  };

  const showKioskEnd = (done: Segment, id: Segment) =>
    showLateScreen(
      KIV,
      () => import("./kiosk/landing.ts"),
      ({ showKioskLanding }) => showKioskLanding(KIV, { done, id }),
    );

  KIV.addInitializer(() =>
    addRoutes({
      availabilities: showEmptyQuery,
      "availabilities/kiosk(/:done)(/:id)": (done, id) => run(showKioskEnd, done, id),
      "availabilities/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)": show,
      "availabilities/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)/summary/:id": chosenPage(
        async () => (await bookingPages()).showBookingSummary,
      ),
      "availabilities/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)/request/:id": chosenPage(
        async () => (await (await bookingPages()).loadUntrustedRequest()).showUntrustedRequest,
      ),
      "availabilities/deferred(/user/:id)(/query/:encoded_querystring)": deferredRequest,
      // The profile names a new relative at the end of the route that it leads back to.
      "availabilities/deferred/query/:encoded_querystring/user/:id": (_query, userid) => deferredRequest(userid),
    }),
  );

  const forcedPart = () => {
    const forced = app.forceQueryStringRoute;
    return empty(forced) ? undefined : encodeQuery(formatNestedQuery(forced));
  };
  const openSearch = (query: string, forced?: string) => {
    // The bare page only leads here: kept in the history, it would catch whoever goes back.
    const replace = KIV.getCurrentRoute() === app.page;
    KIV.navigate(`availabilities/query/${encodeQuery(query)}${forced ? `/forceQuery/${forced}` : ""}`, {
      trigger: false,
      replace,
    });
    show(encodeQuery(query), forced);
  };
  const openSummary = (id: Id) => {
    // "Your appointment is booked", or "taken", was said of the slot before this one.
    KIV.execute("KIV:clearAlert");
    // Two quick taps have two times held, and the summary of the first one is open when the second answer comes.
    const [list, isOpening] = (KIV.getCurrentRoute() ?? "").split("/summary/");
    KIV.navigate(`${list}/summary/${id}`, { trigger: true, replace: isOpening !== undefined });
    noteOrigin();
  };

  KIV.on("availabilities:show", (query) => openSearch(query, forcedPart()));
  KIV.on("availabilities:multiple:show", (query) => openSearch(query));
  KIV.on("availabilities:summary", openSummary);
  KIV.on("availabilities:multiple:summary", openSummary);
  KIV.on("availabilities:kiosk", () => KIV.navigate("availabilities/kiosk", { trigger: true }));
  KIV.on("search:multiple:reservationsInserted", () => changeVisit(KIV, { several: undefined }));
}
