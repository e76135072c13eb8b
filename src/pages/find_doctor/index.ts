import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { menuGuard } from "../../shell/menu-guard.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import {
  showAreas,
  showHome,
  showInsurances,
  showRecents,
  showResource,
  showResources,
  showTypologies,
} from "./controller.tsx";
import type { Doctor, RecentDoctor } from "./doctors.ts";

export interface FindDoctorApp extends SubApp {
  /** Read once a visit to the page. */
  resources: Doctor[] | null;
  recentResources: RecentDoctor[] | null;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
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

const PAGE = "find_doctor";

export function register(KIV: Kiv): void {
  const forget = () => {
    app.resources = null;
    app.recentResources = null;
  };
  const app: FindDoctorApp = {
    name: "FindDoctorApp",
    page: PAGE,
    resources: null,
    recentResources: null,
    onStart: forget,
    onStop() {
      forget();
      // The next page may stand in its place already.
      if (KIV.mainTransitionRegion.currentView) KIV.mainTransitionRegion.reset();
    },
  };
  KIV.registerSubApp(app);

  const mayEnter = menuGuard(KIV, PAGE, "findDoctor");
  const action =
    <Parameters extends unknown[]>(show: (...parameters: Parameters) => unknown) =>
    (...parameters: Parameters) =>
      KIV.executeAction(app.name, show, parameters, mayEnter);

  const home = action(() => showHome(KIV, app));
  const typologies = action(() => showTypologies(KIV));
  const areas = action(() => showAreas(KIV));
  const insurances = action(() => showInsurances(KIV));
  const recents = action(() => showRecents(KIV, app, "list"));
  const contact = action(() => showRecents(KIV, app, "contact"));
  const byTypology = action((typologyid: Id | null) => showResources(KIV, "typologyid", typologyid));
  const byArea = action((areaid: Id | null) => showResources(KIV, "areaid", areaid));
  const byInsurance = action((insuranceid: Id | null) => showResources(KIV, "insuranceid", insuranceid));
  const byName = action((resourceName: Id | null) => showResources(KIV, "resourceName", resourceName));
  const resource = action((id: Id | null) => showResource(KIV, id));

  KIV.addInitializer(() =>
    addRoutes({
      [PAGE]: home,
      [`${PAGE}/typologies`]: typologies,
      [`${PAGE}/areas`]: areas,
      [`${PAGE}/insurances`]: insurances,
      [`${PAGE}/resources/typologyid/:id`]: byTypology,
      [`${PAGE}/resources/areaid/:id`]: byArea,
      [`${PAGE}/resources/insuranceid/:id`]: byInsurance,
      [`${PAGE}/resources/resourceName/:name`]: byName,
      [`${PAGE}/resources/recents`]: recents,
      [`${PAGE}/resources/contact`]: contact,
      [`${PAGE}/resource/:id`]: resource,
      // The menu of older phone apps leads here.
      [`${PAGE}/preferred`]: home,
    }),
  );

  const follow = (route: string, show: () => void) => {
    // It was said of the page before, such as that a doctor has left.
    KIV.execute("KIV:clearAlert");
    KIV.navigate(route);
    show();
  };
  KIV.on("find_doctor:home", () => follow(PAGE, home));
  KIV.on("find_doctor:showTypologies", () => follow(`${PAGE}/typologies`, typologies));
  KIV.on("find_doctor:showAreas", () => follow(`${PAGE}/areas`, areas));
  KIV.on("find_doctor:showInsurances", () => follow(`${PAGE}/insurances`, insurances));
  KIV.on("find_doctor:showRecentsResources", () => follow(`${PAGE}/resources/recents`, recents));
  const followWith = (route: string, show: (id: Id | null) => void) => (id: Id) =>
    follow(`${PAGE}/${route}/${pathSegment(id)}`, () => show(id));
  KIV.on("find_doctor:showResourcesByTypologyid", followWith("resources/typologyid", byTypology));
  KIV.on("find_doctor:showResourcesByAreaid", followWith("resources/areaid", byArea));
  KIV.on("find_doctor:showResourcesByInsuranceid", followWith("resources/insuranceid", byInsurance));
  KIV.on("find_doctor:showResourcesByResourceName", followWith("resources/resourceName", byName));
  KIV.on("find_doctor:showResourceById", followWith("resource", resource));
}
