/*
 * Connects the appointment pages to the app through routes and events, and controls how long their
 * shared store lives. Routes call the opening functions directly, whereas the events write the
 * address first and then call the same functions. Each of these passes through runWithUser, which
 * hands the guard over together with the page to show. The old email routes only translate their
 * parameters into an event or a page change.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes, type SubApp } from "../../framework/index.ts";
import { hasAppointmentListPage } from "../../records/appointment-list-page.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { decodeQuery } from "../../utilities/query.ts";
import { showAppointment } from "./detail/view.tsx";
import { showReservationsList } from "./list/view.tsx";
import { reservationsGuard } from "./reservations-guard.ts";
import type { ReservationsStore } from "./store.ts";

export interface ReservationsApp extends SubApp {
  title: string;
  /** Shared by the lists and the appointment's page. The first page that needs the store creates it. */
  store?: ReservationsStore;
}

type RouteParam = Id | null;

/**
 * Merges these events into the shared map of the core module, which gives their names and
 * arguments types across the app.
 */
declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "reservations:index": [userid?: RouteParam];
    "reservations:cancel": [userid?: RouteParam];
    "reservations:print": [userid: RouteParam | undefined, resid: Id, fromPage?: string | null];
  }
}

/**
 * Returns the page to which the back button of an appointment leads if the clinic hides the list. Returns an empty text
 * if there is a list.
 */
function getPageForHiddenList(KIV: Kiv): "home" | "first" | "" {
  // Visitors, one-time users and clinics with a list keep the normal way back. A signed-in patient
  // of a clinic without a list gets "home" if that page is visible, otherwise "first".
  if (!KIV.isLoggedIn() || KIV.isOneTimeUser() || hasAppointmentListPage(KIV)) return "";
  return KIV.TM.isMenuPageVisibileForUserRole("home") ? "home" : "first";
}

export function register(KIV: Kiv): void {
  // Refers to app before its declaration, which works because it is called only after register has
  // assigned app.
  const deleteStore = () => {
    app.store = undefined;
  };
  const app: ReservationsApp = {
    name: "ReservationsApp",
    page: "reservations",
    title: "Kiv Appointments",
    onStart: deleteStore,
    onStop: deleteStore,
  };
  KIV.registerSubApp(app);

  // Only the exact text "true" discards the loaded store, and this happens before the guard is
  // consulted. A missing user id is replaced by that of the signed-in user, and stays undefined if
  // there is none.
  const runWithUser = (showPage: (userid: Id | undefined) => void, userid?: RouteParam, force?: RouteParam) => {
    if (force === "true") deleteStore();
    KIV.executeAction(app.name, showPage, [userid ?? KIV.getLoggedUserId()], () => reservationsGuard(KIV));
  };
  const index = (userid?: RouteParam, force?: RouteParam) =>
    runWithUser((id) => showReservationsList(KIV, app, id), userid, force);
  const cancel = (userid?: RouteParam, force?: RouteParam) =>
    runWithUser((id) => showReservationsList(KIV, app, id, true), userid, force);
  const openAppointment = (userid?: RouteParam, resid?: RouteParam, force?: RouteParam, fromPage?: string | null) => {
    // An empty fromPage counts as missing, like null. If the result is "home", the address
    // "reservations/print/42" becomes "reservations/print/42/fromPage/home"; with "cancel" already
    // given, it stays as it is.
    const previousPage = fromPage || getPageForHiddenList(KIV);
    // Adds the previous page to the URL, because the header reads from there where the back button leads.
    if (previousPage !== (fromPage ?? ""))
      KIV.navigate(`${KIV.getCurrentRoute()}/fromPage/${previousPage}`, { replace: true });
    runWithUser((id) => showAppointment(KIV, app, { userid: id, resid, fromPage: previousPage }), userid, force);
  };

  // The parameters reach the functions in the order of their placeholders, so a change to a
  // pattern has to match the signature of its function.
  KIV.addInitializer(() =>
    addRoutes({
      "reservations(/userid/:userid)(/force/:force)": index,
      "reservations/cancel(/userid/:userid)(/force/:force)": cancel,
      "reservations(/userid/:userid)/print/:resid(/force/:force)(/fromPage/:page)": openAppointment,

      // Old URLs that are still used in emails.
      "reservations/query(/:query)": () => KIV.trigger("reservations:index"),
      "reservations/cancel/query(/:query)": () => KIV.trigger("reservations:cancel"),
      "reservations/query(/:query)/print/:id": (_, id) => KIV.trigger("reservations:print", null, id ?? ""),
      "reservations/cancel/query(/:query)/print/:id": (_, id) =>
        KIV.trigger("reservations:print", null, id ?? "", "cancel"),
      "reservations/agenda/query(/:query)": (query) =>
        KIV.changePage("agenda", query ? `agenda/query/${decodeQuery(query)}` : undefined),
      "reservations/agenda/:id/summary": (id) => KIV.changePage("agenda", `agenda/${encodePathSegment(id)}/summary`),
    }),
  );

  // Example: "reservations" with user 7 and the end "/print/42" gives
  // "reservations/userid/7/print/42". Encoding keeps an id with a slash within one segment.
  const updateRoute = (route: string, userid?: RouteParam, routeEnd = "") =>
    KIV.navigate(`${route}${userid ? `/userid/${encodePathSegment(userid)}` : ""}${routeEnd}`, {});
  KIV.on("reservations:index", (userid) => {
    updateRoute("reservations", userid);
    index(userid);
  });
  KIV.on("reservations:cancel", (userid) => {
    updateRoute("reservations/cancel", userid);
    cancel(userid);
  });
  KIV.on("reservations:print", (userid, resid, fromPage) => {
    // Must come before openAppointment, which may append to the current route, and before the
    // guard, which reads the route to recognise a single appointment.
    updateRoute("reservations", userid, `/print/${encodePathSegment(resid)}${fromPage ? `/fromPage/${fromPage}` : ""}`);
    // Passes null for force, so the store that the list has loaded is kept and reused.
    openAppointment(userid, resid, null, fromPage);
  });
}
