/*
 * Registers the doctor search as a sub-app and connects its pages to routes and events. Each page
 * has one handler made by `createRouteHandler`, and both ways in use it: a route calls it with the
 * parameters from the address, while an event first sets the address and then calls it directly.
 * The sign-in guard goes along with each of these calls. The `app` object holds the loaded
 * doctors, which are cleared when the search starts and when it stops.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes, type SubApp } from "../../framework/index.ts";
import { createSignInGuard } from "../../shell/sign-in-guard.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import type { Doctor, DoctorWithAppointments } from "./doctors.ts";
import {
  showAreas,
  showDoctorSearch,
  showDoctorsOfPastAppointments,
  showInsurances,
  showResource,
  showResources,
  showTypologies,
} from "./show-pages.tsx";

export interface FindDoctorApp extends SubApp {
  /** All doctors of the clinic. They are loaded once and kept until the user leaves the doctor search. */
  resources: Doctor[] | null;
  /**
   * Null means not loaded, as for `resources`, and both are cleared together.
   */
  recentResources: DoctorWithAppointments[] | null;
}

/**
 * Merges these events into the shared map, where each tuple lists the arguments of the event and
 * [] means none. A new event needs an entry here and a `KIV.on` below.
 */
declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "find_doctor:home": [];
    "find_doctor:showTypologies": [];
    "find_doctor:showAreas": [];
    "find_doctor:showInsurances": [];
    "find_doctor:showResourcesByTypologyid": [typologyid: Id];
    "find_doctor:showResourcesByAreaid": [areaid: Id];
    "find_doctor:showResourcesByInsuranceid": [insuranceid: Id];
    "find_doctor:showResourcesByResourceName": [name: string];
    "find_doctor:showRecentsResources": [];
    "find_doctor:showResourceById": [machid: Id];
  }
}

/**
 * Prefix of all routes below. The event names and the links in the list pages spell out the same
 * text, so they have to change with it.
 */
const PAGE = "find_doctor";

export function register(KIV: Kiv): void {
  // May refer to `app` before its declaration, because it runs only when the sub-app starts or
  // stops, and by then `app` is assigned.
  const clearDoctors = () => {
    app.resources = null;
    app.recentResources = null;
  };
  const app: FindDoctorApp = {
    name: "FindDoctorApp",
    page: PAGE,
    resources: null,
    recentResources: null,
    onStart: clearDoctors,
    onStop() {
      clearDoctors();
      // Empties the region only if it still shows this page. Otherwise `reset` would also remove the next page, which
      // may be shown already.
      if (KIV.mainTransitionRegion.currentView) KIV.mainTransitionRegion.reset();
    },
  };
  KIV.registerSubApp(app);

  const canEnter = createSignInGuard(KIV, PAGE, "findDoctor");
  // Wraps a show function so that it runs through `KIV.executeAction` with the guard. The generic
  // parameters keep the argument types of the wrapped function, so a handler for an id can't be
  // called with nothing.
  const createRouteHandler =
    <Parameters extends unknown[]>(show: (...parameters: Parameters) => unknown) =>
    (...parameters: Parameters) =>
      KIV.executeAction(app.name, show, parameters, canEnter);

  // Only the start page and the past appointments receive `app`, where the doctors are kept. The
  // other pages get just `KIV` and their parameter.
  const openDoctorSearch = createRouteHandler(() => showDoctorSearch(KIV, app));
  const openTypologies = createRouteHandler(() => showTypologies(KIV));
  const openAreas = createRouteHandler(() => showAreas(KIV));
  const openInsurances = createRouteHandler(() => showInsurances(KIV));
  const openDoctorsOfPastAppointments = createRouteHandler(() => showDoctorsOfPastAppointments(KIV, app, "list"));
  // Same function as for the recent doctors, in its "contact" form. No event below leads here,
  // only the route.
  const openContactList = createRouteHandler(() => showDoctorsOfPastAppointments(KIV, app, "contact"));
  // The second argument is the field to select by, and equals the segment in the route. The value
  // can be null, so `showResources` has to cope with that.
  const openDoctorsByTypology = createRouteHandler((typologyid: Id | null) =>
    showResources(KIV, "typologyid", typologyid),
  );
  const openDoctorsByArea = createRouteHandler((areaid: Id | null) => showResources(KIV, "areaid", areaid));
  const openDoctorsByInsurance = createRouteHandler((insuranceid: Id | null) =>
    showResources(KIV, "insuranceid", insuranceid),
  );
  const openDoctorsByName = createRouteHandler((resourceName: Id | null) =>
    showResources(KIV, "resourceName", resourceName),
  );
  const openDoctor = createRouteHandler((id: Id | null) => showResource(KIV, id));

  KIV.addInitializer(() =>
    addRoutes({
      [PAGE]: openDoctorSearch,
      [`${PAGE}/typologies`]: openTypologies,
      [`${PAGE}/areas`]: openAreas,
      [`${PAGE}/insurances`]: openInsurances,
      [`${PAGE}/resources/typologyid/:id`]: openDoctorsByTypology,
      [`${PAGE}/resources/areaid/:id`]: openDoctorsByArea,
      [`${PAGE}/resources/insuranceid/:id`]: openDoctorsByInsurance,
      [`${PAGE}/resources/resourceName/:name`]: openDoctorsByName,
      [`${PAGE}/resources/recents`]: openDoctorsOfPastAppointments,
      [`${PAGE}/resources/contact`]: openContactList,
      [`${PAGE}/resource/:id`]: openDoctor,
      // Opens the start page, because older versions of the phone app have this route in their menu.
      [`${PAGE}/preferred`]: openDoctorSearch,
    }),
  );

  // The order matters: clearing the alert after `show` would also remove one that the new page has
  // just raised.
  const navigateAndShow = (route: string, show: () => void) => {
    // Removes the alert of the previous page, for example that a doctor is no longer available.
    KIV.execute("KIV:clearAlert");
    KIV.navigate(route);
    show();
  };
  KIV.on("find_doctor:home", () => navigateAndShow(PAGE, openDoctorSearch));
  KIV.on("find_doctor:showTypologies", () => navigateAndShow(`${PAGE}/typologies`, openTypologies));
  KIV.on("find_doctor:showAreas", () => navigateAndShow(`${PAGE}/areas`, openAreas));
  KIV.on("find_doctor:showInsurances", () => navigateAndShow(`${PAGE}/insurances`, openInsurances));
  KIV.on("find_doctor:showRecentsResources", () =>
    navigateAndShow(`${PAGE}/resources/recents`, openDoctorsOfPastAppointments),
  );
  // The id is encoded for the address only. `show` gets it as it came, so it must not be decoded
  // again on this path.
  const createIdHandler = (route: string, show: (id: Id | null) => void) => (id: Id) =>
    navigateAndShow(`${PAGE}/${route}/${encodePathSegment(id)}`, () => show(id));
  KIV.on("find_doctor:showResourcesByTypologyid", createIdHandler("resources/typologyid", openDoctorsByTypology));
  KIV.on("find_doctor:showResourcesByAreaid", createIdHandler("resources/areaid", openDoctorsByArea));
  KIV.on("find_doctor:showResourcesByInsuranceid", createIdHandler("resources/insuranceid", openDoctorsByInsurance));
  // A name takes the same path as an id, encoding included, although the event map declares it as
  // a string.
  KIV.on("find_doctor:showResourcesByResourceName", createIdHandler("resources/resourceName", openDoctorsByName));
  KIV.on("find_doctor:showResourceById", createIdHandler("resource", openDoctor));
}
