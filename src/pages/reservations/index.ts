import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { hasAppointmentList } from "../../records/appointment-list.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { decodeQuery } from "../../utilities/query.ts";
import { showAppointment } from "./detail/view.tsx";
import { reservationsGuard } from "./guard.ts";
import { showList } from "./list/view.tsx";
import type { ReservationsStore } from "./store.ts";

export interface ReservationsApp extends SubApp {
  title: string;
  /** Shared by the lists and the appointment's page; made by the first of them that finds none. */
  store?: ReservationsStore;
}

type Param = Id | null;

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "reservations:index": [userid?: Param];
    "reservations:cancel": [userid?: Param];
    "reservations:print": [userid: Param | undefined, resid: Id, fromPage?: string | null];
  }
}

/** Where the way back from an appointment leads in a clinic that hides its lists; nothing where there is one. */
function pageForHiddenList(KIV: Kiv): "home" | "first" | "" {
  if (!KIV.isLoggedIn() || KIV.isOneTimeUser() || hasAppointmentList(KIV)) return "";
  return KIV.TM.isMenuPageVisibileForUserRole("home") ? "home" : "first";
}

export function register(KIV: Kiv): void {
  const dropStore = () => {
    app.store = undefined;
  };
  const app: ReservationsApp = {
    name: "ReservationsApp",
    page: "reservations",
    title: "Kiv Appointments",
    onStart: dropStore,
    onStop: dropStore,
  };
  KIV.registerSubApp(app);

  const run = (show: (userid: Id | undefined) => void, userid?: Param, force?: Param) => {
    if (force === "true") dropStore();
    KIV.executeAction(app.name, show, [userid ?? KIV.getLoggedUserId()], () => reservationsGuard(KIV));
  };
  const index = (userid?: Param, force?: Param) => run((id) => showList(KIV, app, id), userid, force);
  const cancel = (userid?: Param, force?: Param) => run((id) => showList(KIV, app, id, true), userid, force);
  const print = (userid?: Param, resid?: Param, force?: Param, fromPage?: string | null) => {
    const from = fromPage || pageForHiddenList(KIV);
    // The header reads in the address where the way back leads.
    if (from !== (fromPage ?? "")) KIV.navigate(`${KIV.getCurrentRoute()}/fromPage/${from}`, { replace: true });
    run((id) => showAppointment(KIV, app, { userid: id, resid, fromPage: from }), userid, force);
  };

  KIV.addInitializer(() =>
    addRoutes({
      "reservations(/userid/:userid)(/force/:force)": index,
      "reservations/cancel(/userid/:userid)(/force/:force)": cancel,
      "reservations(/userid/:userid)/print/:resid(/force/:force)(/fromPage/:page)": print,

      // Addresses in e-mails of earlier years
      "reservations/query(/:query)": () => KIV.trigger("reservations:index"),
      "reservations/cancel/query(/:query)": () => KIV.trigger("reservations:cancel"),
      "reservations/query(/:query)/print/:id": (_, id) => KIV.trigger("reservations:print", null, id ?? ""),
      "reservations/cancel/query(/:query)/print/:id": (_, id) =>
        KIV.trigger("reservations:print", null, id ?? "", "cancel"),
      "reservations/agenda/query(/:query)": (query) =>
        KIV.changePage("agenda", query ? `agenda/query/${decodeQuery(query)}` : undefined),
      "reservations/agenda/:id/summary": (id) => KIV.changePage("agenda", `agenda/${pathSegment(id)}/summary`),
    }),
  );

  const open = (route: string, userid?: Param, rest = "") =>
    KIV.navigate(`${route}${userid ? `/userid/${pathSegment(userid)}` : ""}${rest}`, {});
  KIV.on("reservations:index", (userid) => {
    open("reservations", userid);
    index(userid);
  });
  KIV.on("reservations:cancel", (userid) => {
    open("reservations/cancel", userid);
    cancel(userid);
  });
  KIV.on("reservations:print", (userid, resid, fromPage) => {
    open("reservations", userid, `/print/${pathSegment(resid)}${fromPage ? `/fromPage/${fromPage}` : ""}`);
    print(userid, resid, null, fromPage);
  });
}
