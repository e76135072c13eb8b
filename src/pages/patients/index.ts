/*
 * Connects the patients area to the program: it creates the app, listens to events and registers
 * the routes for the console and the print page. Routes and events end in the same few local
 * functions, which pick the newer or the classic console through `usesNewerPage`. Showing goes
 * through `showIfAllowed`, so the guard is consulted before a console or print page is opened.
 */
import { usesNewerPage } from "../../core/config/newer-pages.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes } from "../../framework/index.ts";
import { collapseReadAlerts } from "../../staff/collapse-read-alerts.ts";
import { initializePatientStrip } from "../../staff/patient-strip.tsx";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { decodeQuery, encodeQuery } from "../../utilities/query.ts";
import { showClassicConsole } from "./classic/show-classic-console.tsx";
import { showNewerConsole } from "./console/show-console.tsx";
import { createPatientsApp } from "./patients-app.ts";
import { patientsGuard } from "./patients-guard.ts";
import { showPatientAppointment } from "./print/show-patient-appointment.ts";

export type { PatientsApp } from "./patients-app.ts";

type RouteParameter = Id | null;

/**
 * Merges these events into the shared map, so that the handlers registered below are checked
 * against these argument lists.
 */
declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "patients:show": [userid?: RouteParameter];
    "patients:old_show": [querystring?: string];
    "patients:print": [resid: Id];
    "patients:old_print": [resid: Id];
  }
}

/**
 * The id 7 gives `&userid=7`, an empty one just `&`. Callers can append the result to another
 * query as it is.
 */
const createPatientIdQuery = (userid?: RouteParameter) =>
  empty(userid) ? "&" : `&userid=${encodePathSegment(userid)}`;

export function register(KIV: Kiv): void {
  const app = createPatientsApp(KIV);
  KIV.registerSubApp(app);
  KIV.on("route:action", () => collapseReadAlerts(KIV));
  initializePatientStrip(KIV);

  const showIfAllowed = (show: () => void) => KIV.executeAction(app.name, show, [], () => patientsGuard(KIV));
  // A function rather than a constant, so the choice is made anew each time a console is opened.
  const isNewConsole = () => usesNewerPage(KIV, "patients");

  const openClassicConsole = (query: string) => {
    const encodedQuery = encodeQuery(query);
    KIV.navigate(`patients/query/${encodedQuery}`);
    // Called directly, since `navigate` gets no `trigger` here, unlike in `openPrintPage`.
    showConsoleForQuery(encodedQuery);
  };
  const openNewConsole = (userid?: RouteParameter) => {
    KIV.navigate(empty(userid) ? "patients" : `patients/user/${encodePathSegment(userid)}`);
    index(userid);
  };
  const index = (userid?: RouteParameter) => {
    // A `userid` in the page's URL wins over the one from the route or event; with neither, the
    // console gets null.
    if (isNewConsole()) showIfAllowed(() => showNewerConsole(KIV, app, KIV.querystring.userid || userid || null));
    else openClassicConsole(createPatientIdQuery(userid));
  };
  const showConsoleForQuery = (encodedQuery?: RouteParameter) => {
    if (isNewConsole()) {
      // The newer console takes no query, so an address of the classic one leads to the plain
      // `patients` route.
      openNewConsole();
      return;
    }
    const query = decodeQuery(String(encodedQuery ?? ""));
    showIfAllowed(() => {
      // Reads `userid` from the page's URL only now that the user is signed in, because the value may depend on the
      // user.
      const forcedUserid = KIV.querystring.userid;
      // Adding the id sends control through this function a second time. From `&` and 7 comes
      // `&&userid=7`, which now contains `userid`, so the second pass shows the console instead of
      // going round again.
      if (!empty(forcedUserid) && !query.includes("userid"))
        openClassicConsole(`${query}${createPatientIdQuery(forcedUserid)}`);
      else showClassicConsole(KIV, app, query);
    });
  };
  const showPrintPageForUser = (userid?: RouteParameter, id?: RouteParameter) =>
    showIfAllowed(() => showPatientAppointment(KIV, app, { querystring: createPatientIdQuery(userid), id: id ?? "" }));
  const showPrintPageForQuery = (encoded?: RouteParameter, id?: RouteParameter) =>
    showIfAllowed(() =>
      showPatientAppointment(KIV, app, { querystring: decodeQuery(String(encoded ?? "")), id: id ?? "" }),
    );

  KIV.addInitializer(() =>
    addRoutes({
      "patients(/user/:userid)": index,
      "patients(/user/:userid)/print/:id": showPrintPageForUser,
      "patients/query(/:encoded_querystring)": showConsoleForQuery,
      "patients/query(/:encoded_querystring)/print/:id": showPrintPageForQuery,
    }),
  );

  KIV.on("patients:show", openNewConsole);
  KIV.on("patients:old_show", (querystring = "&") => openClassicConsole(querystring));
  // Extends the current route, so the patient or query in it reaches the print handler:
  // `patients/user/7` becomes `patients/user/7/print/12`.
  const openPrintPage = (resid: Id) =>
    KIV.navigate(`${KIV.getCurrentRoute()}/print/${encodePathSegment(resid)}`, { trigger: true });
  KIV.on("patients:print", openPrintPage);
  KIV.on("patients:old_print", openPrintPage);
}
