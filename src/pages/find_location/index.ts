import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { menuGuard } from "../../shell/menu-guard.ts";
import type { Position } from "../../utilities/distance.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { showArea, showAreas } from "./controller.tsx";
import type { PickedPlace } from "./map.ts";
import type { ListKind, Place } from "./places.ts";

export interface FindLocationApp extends SubApp {
  /** Found around the person when the page was opened; null while there is no such list. */
  areas: Place[] | null;
  status: "onStart" | "onStop";
  /** Where the person was when last asked; null when the device did not tell, undefined before. */
  position?: Position | null;
  /** Chosen in the map's search, for the next map. */
  place: PickedPlace | null;
  /** Counts what has been asked for, so that late answers are known. */
  latest: number;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "find_location:home": [type: ListKind];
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
  const begin = (status: FindLocationApp["status"]) => () => {
    Object.assign(app, { areas: null, position: undefined, place: null, status, latest: app.latest + 1 });
  };
  const app: FindLocationApp = {
    name: "FindLocationApp",
    page: PAGE,
    areas: null,
    status: "onStop",
    place: null,
    latest: 0,
    onStart: begin("onStart"),
    onStop: begin("onStop"),
  };
  KIV.registerSubApp(app);
  const mayEnter = menuGuard(KIV, PAGE, "findLocation");

  const standardType = (): ListKind => {
    const setting = KIV.config.getInstanceConfig("searchLocationByMap");
    return setting !== undefined && setting !== null && Number(setting) === 0 ? "list" : "map";
  };
  const areas = (asked?: string | null) => {
    const type = asked === "map" || asked === "list" ? asked : standardType();
    if (type !== asked) KIV.navigate(`${PAGE}/${type}`, { replace: true, trigger: false });
    KIV.executeAction(app.name, showAreas, [KIV, app, type], mayEnter);
  };
  const area = (areaid: Id | null, fromPage: string | null = null) =>
    KIV.executeAction(app.name, showArea, [KIV, app, { areaid, fromPage }], mayEnter);

  KIV.addInitializer(() =>
    addRoutes({
      [PAGE]: () => areas(),
      [`${PAGE}/:type`]: areas,
      [`${PAGE}/areas/:type`]: areas,
      [`${PAGE}/area/:id(/fromPage/:page)`]: area,
    }),
  );
  KIV.on("find_location:home", (type) => {
    KIV.navigate(`${PAGE}/${type}`);
    areas(type);
  });
  KIV.on("find_location:showArea", (areaid) => {
    KIV.execute("KIV:clearAlert");
    KIV.navigate(`${PAGE}/area/${pathSegment(areaid)}`);
    area(areaid);
  });
}
