import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes, type SubApp } from "../../framework/index.ts";
import { createSignInGuard } from "../../shell/sign-in-guard.ts";
import type { Position } from "../../utilities/distance.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import type { ClinicLocation, LocationsViewKind } from "./clinic-locations.ts";
import type { PickedPlace } from "./map.ts";
import { showArea, showAreas } from "./show-pages.tsx";

export interface FindLocationApp extends SubApp {
  /**
   * The clinic's locations with their distances from the user. Null if they have not been loaded, or if the user's
   * position is not known.
   */
  areas: ClinicLocation[] | null;
  status: "onStart" | "onStop";
  /**
   * The user's last known position. Null if the device did not provide it, undefined if the app has not requested it
   * yet.
   */
  position?: Position | null;
  /** The place that the user has searched on the map. The next map shows it. */
  place: PickedPlace | null;
  /** Number of the latest request, so that responses to earlier requests can be ignored. */
  latestRequestNumber: number;
}

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "find_location:home": [type: LocationsViewKind];
    "find_location:showArea": [areaid: Id];
  }
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    searchLocationByMap: number | string;
  }
}

const PAGE = "find_location";

export function register(KIV: Kiv): void {
  const createReset = (status: FindLocationApp["status"]) => () => {
    Object.assign(app, {
      areas: null,
      position: undefined,
      place: null,
      status,
      latestRequestNumber: app.latestRequestNumber + 1,
    });
  };
  const app: FindLocationApp = {
    name: "FindLocationApp",
    page: PAGE,
    areas: null,
    status: "onStop",
    place: null,
    latestRequestNumber: 0,
    onStart: createReset("onStart"),
    onStop: createReset("onStop"),
  };
  KIV.registerSubApp(app);
  const canEnter = createSignInGuard(KIV, PAGE, "findLocation");

  const getDefaultKind = (): LocationsViewKind => {
    const setting = KIV.config.getInstanceConfig("searchLocationByMap");
    return setting !== undefined && setting !== null && Number(setting) === 0 ? "list" : "map";
  };
  const openAreas = (requestedKind?: string | null) => {
    const type = requestedKind === "map" || requestedKind === "list" ? requestedKind : getDefaultKind();
    if (type !== requestedKind) KIV.navigate(`${PAGE}/${type}`, { replace: true, trigger: false });
    KIV.executeAction(app.name, showAreas, [KIV, app, type], canEnter);
  };
  const openArea = (areaid: Id | null, fromPage: string | null = null) =>
    KIV.executeAction(app.name, showArea, [KIV, app, { areaid, fromPage }], canEnter);

  KIV.addInitializer(() =>
    addRoutes({
      [PAGE]: () => openAreas(),
      [`${PAGE}/:type`]: openAreas,
      [`${PAGE}/areas/:type`]: openAreas,
      [`${PAGE}/area/:id(/fromPage/:page)`]: openArea,
    }),
  );
  KIV.on("find_location:home", (type) => {
    KIV.navigate(`${PAGE}/${type}`);
    openAreas(type);
  });
  KIV.on("find_location:showArea", (areaid) => {
    KIV.execute("KIV:clearAlert");
    KIV.navigate(`${PAGE}/area/${encodePathSegment(areaid)}`);
    openArea(areaid);
  });
}
