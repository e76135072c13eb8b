import type { Kiv } from "../../core/kiv.ts";
import { showErrorPage } from "../../core/navigation/error-page.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes } from "../../framework/index.ts";
import { SearchObject } from "../../records/search-object.ts";
import { applyRouteCriteria, clearPreviousCriteria, updateBookingDraft } from "../../scheduling/booking-draft.ts";
import { CRITERIA_GROUPS, getServiceKeyFromAnyId } from "../../scheduling/criteria.ts";
import { addLastInsurance, getLastInsurance } from "../../scheduling/search-insurance.ts";
import {
  isRescheduledAppointmentInStorage,
  refreshOrAbortReschedulingLazily,
} from "../../scheduling/store/rescheduling.ts";
import type { SearchCriteria } from "../../scheduling/store/state.ts";
import { showLazyScreen } from "../../shell/lazy-screen.ts";
import { markAsOpenedFromList } from "../../shell/list-position.ts";
import { empty } from "../../utilities/emptiness.ts";
import { formatNestedQuery, parseNestedQuery } from "../../utilities/nested-query.ts";
import {
  decodeQuery,
  encodePlatformQuery,
  encodeQuery,
  getRouteWithCriterion,
  getRouteWithPatient,
} from "../../utilities/query.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import type { AvailabilitiesApp } from "./availabilities-app.ts";
import { showSlotList } from "./list/show-slot-list.tsx";

type RouteSegment = string | null | undefined;

interface AppointmentAndUserIds {
  reservationid?: Id;
  userid?: Id;
}

/**
 * Decodes a segment of the route. Returns a damaged segment unchanged, because links are sometimes cut off when they
 * are sent.
 */
function decodeSegment(segment: RouteSegment): string {
  try {
    return decodeQuery(segment ?? "");
  } catch {
    return segment ?? "";
  }
}

const parseRouteCriteria = (segment: RouteSegment): SearchCriteria => parseNestedQuery(decodeSegment(segment));

/**
 * Applies the route's criteria, and writes the current patient into the route. The route contains no patient or another
 * one if it was saved before this patient was chosen.
 */
function applyCriteriaAndUpdateRoute(KIV: Kiv, criteria: SearchCriteria): SearchCriteria {
  const routeCriteria: SearchCriteria = applyRouteCriteria(KIV, criteria);
  const [previousUserid, userid] = [criteria, routeCriteria].map((from) => String(from.userid ?? ""));
  const route = KIV.getCurrentRoute();
  if (previousUserid !== userid && route) {
    KIV.navigate(getRouteWithPatient(route, userid ?? ""), { trigger: false, replace: true }, true);
  }
  return routeCriteria;
}

/**
 * Adds the patient's last insurance to the route if the search contains no insurance, so that the back button, a reload
 * and the booking use this insurance too.
 */
function addLastInsuranceToRoute(KIV: Kiv, criteria: SearchCriteria, routeCriteria: SearchCriteria): SearchCriteria {
  // Keeps the user's last insurance when the user goes back from the booking summary after choosing a family member
  // there. `addLastInsurance` adds no insurance for a family member, so it gets the route's criteria, which do not
  // contain the family member yet.
  const shownInsuranceId = KIV.AvailabilitiesApp.store?.getState().querystring.insuranceid;
  const criteriaToComplete = String(shownInsuranceId) === String(getLastInsurance(KIV)) ? routeCriteria : criteria;
  const completeCriteria = empty(criteria.reservationid)
    ? addLastInsurance(KIV, criteriaToComplete)
    : criteriaToComplete;
  const updatedCriteria =
    completeCriteria === criteriaToComplete ? criteria : { ...criteria, insuranceid: completeCriteria.insuranceid };
  const route = KIV.getCurrentRoute();
  if (updatedCriteria !== criteria && route) {
    const updatedRoute = getRouteWithCriterion(route, "insuranceid", updatedCriteria.insuranceid as Id);
    KIV.navigate(updatedRoute, { trigger: false, replace: true }, true);
  }
  return updatedCriteria;
}

function applyOpenedRoute(KIV: Kiv, criteria: SearchCriteria): SearchCriteria {
  if (empty(criteria.reservationid)) return applyCriteriaAndUpdateRoute(KIV, criteria);
  // Deletes the criteria of the previous booking, and ignores the service in the route, because a rescheduled
  // appointment keeps its service, which the platform knows.
  clearPreviousCriteria(KIV, criteria);
  return applyRouteCriteria(KIV, omitKeys(criteria, CRITERIA_GROUPS.service));
}

/**
 * True if the criteria or the link that opened the app contain a service, or if an appointment is rescheduled. Without
 * a service, the platform returns the slots of several services, and the list would show all of them with the name and
 * price of one.
 */
const canSearchSlots = (KIV: Kiv, criteria: SearchCriteria): boolean =>
  !empty(criteria.reservationid) || [criteria, KIV.querystring].some((fields) => getServiceKeyFromAnyId(fields) !== "");

const hasSeveralValues = (value: unknown) => Array.isArray(value) && value.length > 1;

function createAvailabilitiesApp(): AvailabilitiesApp {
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
    isMultipleSearch: (query) => hasSeveralValues(query?.all_typologyids) && hasSeveralValues(query?.all_activityids),
  };
  return app;
}

export function register(KIV: Kiv): void {
  const app = createAvailabilitiesApp();
  KIV.AvailabilitiesApp = app;
  KIV.registerSubApp(app);

  const executeAction = <Parameters extends unknown[]>(
    action: (...parameters: Parameters) => void,
    ...parameters: Parameters
  ) => KIV.executeAction(app.name, action, parameters);

  const setForcedCriteria = (forcedSegment: RouteSegment) => {
    app.forceQueryStringRoute = forcedSegment ? parseRouteCriteria(forcedSegment) : {};
  };

  const show = (query: RouteSegment, forced?: RouteSegment) => {
    const routeCriteria = parseRouteCriteria(query);
    if (!canSearchSlots(KIV, routeCriteria)) {
      const route = (KIV.getCurrentRoute() ?? "").replace(app.page, "search");
      return KIV.changePage("search", route, { replace: true });
    }
    const appliedCriteria = applyOpenedRoute(KIV, routeCriteria);
    const querystringObj = addLastInsuranceToRoute(KIV, appliedCriteria, routeCriteria);
    const isInsurancePrefilled = querystringObj !== appliedCriteria;
    const openList = () => {
      setForcedCriteria(forced);
      showSlotList(KIV, { querystringObj, isMultiple: app.isMultipleSearch(querystringObj), isInsurancePrefilled });
    };
    const { reservationid, userid } = querystringObj as AppointmentAndUserIds;
    executeAction(async () => {
      if (!reservationid || empty(reservationid)) return openList();
      const route = KIV.getCurrentRoute() ?? "";
      if (!KIV.isLoggedIn()) return KIV.changePage("login", null, { anchor: { page: app.page, route }, replace: true });
      const isStored = isRescheduledAppointmentInStorage(KIV, reservationid);
      if (isStored) openList();
      const rescheduleCheck = await refreshOrAbortReschedulingLazily(KIV, reservationid, userid);
      if (isStored || KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return;
      if (rescheduleCheck === "movable") openList();
      else if (rescheduleCheck === "unknown") showErrorPage(KIV, app.page, route);
    });
  };

  const loadBookingPages = () => import("../booking/index.ts");

  type ShowChosen = typeof import("../booking/index.ts").showBookingSummary;

  /** Creates the route handler for a selected slot, or for a solution with several appointments. */
  const createChosenSlotRouteHandler =
    (load: () => Promise<ShowChosen>) => (query: RouteSegment, forced: RouteSegment, id: RouteSegment) => {
      const querystring_obj = applyOpenedRoute(KIV, parseRouteCriteria(query));
      // Returns to the list when an appointment is rescheduled. The summary would book an additional one.
      if (!empty(querystring_obj.reservationid)) {
        const [listRoute = ""] = (KIV.getCurrentRoute() ?? "").split(/\/(?:summary|request)\//);
        return KIV.changePage(app.page, listRoute, { replace: true });
      }
      const isMultiple = app.isMultipleSearch(querystring_obj);
      executeAction(() => {
        setForcedCriteria(forced);
        return showLazyScreen(KIV, load, (show) => show(KIV, { id: id ?? "", isMultiple, querystring_obj }));
      });
    };

  const showDeferredRequestPage = (userid: RouteSegment) =>
    executeAction(() =>
      showLazyScreen(
        KIV,
        async () => (await loadBookingPages()).importDeferredRequestPage(),
        ({ showDeferredRequestForm }) => showDeferredRequestForm(KIV, { userid }),
      ),
    );

  const showEmptyQuery = () => {
    const criteria = new SearchObject().clean(KIV.querystring);
    if (empty(criteria)) KIV.changePage("search");
    else KIV.trigger("availabilities:show", encodePlatformQuery(criteria));
  };

  const showKioskLandingPage = (done: RouteSegment, id: RouteSegment) =>
    showLazyScreen(
      KIV,
      () => import("./kiosk/kiosk-landing.ts"),
      ({ showKioskLanding }) => showKioskLanding(KIV, { done, id }),
    );

  KIV.addInitializer(() =>
    addRoutes({
      availabilities: showEmptyQuery,
      "availabilities/kiosk(/:done)(/:id)": (done, id) => executeAction(showKioskLandingPage, done, id),
      "availabilities/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)": show,
      "availabilities/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)/summary/:id":
        createChosenSlotRouteHandler(async () => (await loadBookingPages()).showBookingSummary),
      "availabilities/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)/request/:id":
        createChosenSlotRouteHandler(
          async () => (await (await loadBookingPages()).importUntrustedRequestPage()).showUntrustedRequestForm,
        ),
      "availabilities/deferred(/user/:id)(/query/:encoded_querystring)": showDeferredRequestPage,
      // After adding a family member, the profile page appends that person's id to the route.
      "availabilities/deferred/query/:encoded_querystring/user/:id": (_query, userid) =>
        showDeferredRequestPage(userid),
    }),
  );

  const getForcedSegment = () => {
    const forced = app.forceQueryStringRoute;
    return empty(forced) ? undefined : encodeQuery(formatNestedQuery(forced));
  };
  const openSlotList = (query: string, forced?: string) => {
    // Replaces the history entry of the page without criteria. Otherwise the back button would open that page, which
    // redirects to this list again.
    const replace = KIV.getCurrentRoute() === app.page;
    KIV.navigate(`availabilities/query/${encodeQuery(query)}${forced ? `/forceQuery/${forced}` : ""}`, {
      trigger: false,
      replace,
    });
    show(encodeQuery(query), forced);
  };
  const openSummary = (id: Id) => {
    // Closes the message about the previous slot, such as "Your appointment is booked".
    KIV.execute("KIV:clearAlert");
    // Replaces the summary of another slot, which may already be open after two quick taps.
    const [listRoute, openSummaryId] = (KIV.getCurrentRoute() ?? "").split("/summary/");
    KIV.navigate(`${listRoute}/summary/${id}`, { trigger: true, replace: openSummaryId !== undefined });
    markAsOpenedFromList();
  };

  KIV.on("availabilities:show", (query) => openSlotList(query, getForcedSegment()));
  KIV.on("availabilities:multiple:show", (query) => openSlotList(query));
  KIV.on("availabilities:summary", openSummary);
  KIV.on("availabilities:multiple:summary", openSummary);
  KIV.on("availabilities:kiosk", () => KIV.navigate("availabilities/kiosk", { trigger: true }));
  KIV.on("search:multiple:reservationsInserted", () => updateBookingDraft(KIV, { appointmentCriteria: undefined }));
}
