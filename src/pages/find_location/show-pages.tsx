import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { createKitView } from "../../kit/index.ts";
import { locateDevice } from "../../services/device-position.ts";
import { awaitCheckedResponse } from "../../shell/form-request.ts";
import { fetchListWithLoadingMask, showPageLoadError, showPageLoading } from "../../shell/page-loading.ts";
import { t } from "../../translations/translator.ts";
import type { Position } from "../../utilities/distance.ts";
import { round } from "../../utilities/numbers.ts";
import { AreaDetails } from "./area-details.tsx";
import { type ClinicLocation, getLocationListQuery, type LocationsViewKind } from "./clinic-locations.ts";
import type { FindLocationApp } from "./index.ts";
import { LocationsScreen } from "./locations-screen.tsx";
import "./find-location.css";

interface ShowLocationsOptions {
  position?: Position;
  type: LocationsViewKind;
  /** Uses the stored list of locations if there is one, otherwise stores the fetched list. */
  usesStoredLocations: boolean;
  /** True if `position` is the user's own position, and not a place that was searched on the map. */
  isAroundUser: boolean;
}

const notifyNoPosition = (KIV: Kiv) => {
  const dialog = KIV.Common?.Views.view_functions.loadingAppDialog({
    msg: t("Find Location Gps Issue"),
    btn_msg: t("OK"),
  });
  if (dialog) KIV.execute("KIV:dialog:show", dialog);
};

/**
 * Returns the user's position, rounded to about 100 metres. Returns undefined if the device does not provide it within
 * ten seconds. If the position arrives later, the next list uses it.
 */
async function locateUser(KIV: Kiv, app: FindLocationApp): Promise<Position | null | undefined> {
  const savePosition = ({ latitude, longitude }: Position) => {
    app.position = { latitude: round(latitude, 3), longitude: round(longitude, 3) };
  };
  return (await locateDevice(KIV, { timeout: 10_000 }, savePosition)) && app.position;
}

/**
 * Marks the responses to earlier requests as outdated. Returns a function that checks whether this is still the latest
 * request and the user has not left the page.
 */
function startLatestRequestCheck(app: FindLocationApp): () => boolean {
  app.latestRequestNumber += 1;
  const { latestRequestNumber: requestNumber } = app;
  return () => app.latestRequestNumber === requestNumber && app.status !== "onStop";
}

async function fetchLocations(KIV: Kiv, position?: Position): Promise<ClinicLocation[] | undefined> {
  const records = KIV.request("area:entities:new");
  const response = await awaitCheckedResponse(
    KIV,
    records.fetch(KIV, { querystring: getLocationListQuery(position), background: true }),
  );
  if (response?.result !== "OK") {
    // Shows the reason for the failed request in an alert. Empties `exception`, because `showPageLoadError` shows no
    // alert for `NO_RESPONSE_EXCEPTION`.
    if (response) showPageLoadError(KIV, { ...response, exception: "" });
    return undefined;
  }
  return (records.toJSON() as ClinicLocation[]).filter(({ tags }) => !String(tags ?? "").includes("isHiddenArea"));
}

async function showAreasNear(KIV: Kiv, app: FindLocationApp, options: ShowLocationsOptions): Promise<void> {
  const { position, type, usesStoredLocations, isAroundUser } = options;
  const isLatestRequest = startLatestRequestCheck(app);
  let locations = usesStoredLocations ? app.areas : null;
  if (!locations) {
    const fetchedLocations = await fetchLocations(KIV, position);
    if (!isLatestRequest()) return;
    KIV.TM.unblockLoading();
    if (!fetchedLocations) {
      app.place = null;
      return;
    }
    locations = fetchedLocations;
    if (usesStoredLocations) app.areas = fetchedLocations;
  }
  KIV.TM.unblockLoading();
  const { place: pickedPlace } = app;
  if (type === "map") app.place = null;

  const showAllLocations = (nextKind: LocationsViewKind) => {
    if (!app.areas) KIV.trigger("find_location:home", nextKind);
    else void showAreasNear(KIV, app, { type: nextKind, usesStoredLocations: true, isAroundUser: false });
  };
  const searchAroundUser = async () => {
    KIV.TM.blockLoading();
    const isLatestSearch = startLatestRequestCheck(app);
    const userPosition = await locateUser(KIV, app);
    if (!isLatestSearch()) return;
    if (userPosition) {
      await showAreasNear(KIV, app, { position: userPosition, type, usesStoredLocations: false, isAroundUser: true });
    } else {
      KIV.TM.unblockLoading();
      notifyNoPosition(KIV);
    }
  };
  KIV.mainRegion.show(
    createKitView(
      KIV,
      <LocationsScreen
        locations={locations}
        type={type}
        position={position}
        isAroundUser={isAroundUser}
        pickedPlace={pickedPlace}
        onShowAll={showAllLocations}
        onSearchAroundUser={() => void searchAroundUser()}
        onPick={(picked) => {
          app.place = picked;
          KIV.TM.blockLoading();
          void showAreasNear(KIV, app, { position: picked, type, usesStoredLocations: false, isAroundUser: false });
        }}
      />,
    ),
    "never ages",
  );
}

export async function showAreas(KIV: Kiv, app: FindLocationApp, type: LocationsViewKind): Promise<void> {
  const isLatestRequest = startLatestRequestCheck(app);
  showPageLoading(KIV);
  // Requests the position only when the page is opened, so that the back button does not start a new request. A request
  // takes ten seconds if the user ignores the browser's question.
  if (app.position === undefined) {
    await locateUser(KIV, app);
    if (!isLatestRequest()) return;
    app.position ??= null;
  }
  const position = app.position ?? undefined;
  await showAreasNear(KIV, app, {
    position,
    type,
    usesStoredLocations: Boolean(position),
    isAroundUser: Boolean(position),
  });
}

export async function showArea(
  KIV: Kiv,
  app: FindLocationApp,
  { areaid, fromPage }: { areaid: Id | null; fromPage: string | null },
): Promise<void> {
  startLatestRequestCheck(app);
  const query = { areaid, fromPage: fromPage ?? "" };
  const result = await fetchListWithLoadingMask(KIV, KIV.request("area:entities:new"), query);
  if (!result) return;
  if ("errorResponse" in result) {
    showPageLoadError(KIV, { ...result.errorResponse, exception: "" });
    return;
  }
  const [area] = result.items as ClinicLocation[];
  if (area) KIV.mainRegion.show(createKitView(KIV, <AreaDetails area={area} fromPage={fromPage} />), "never ages");
  else {
    // Shows the list, because the location of an old link may have been removed. The list replaces the history entry,
    // otherwise the back button would lead here again.
    KIV.navigate("find_location/list", { replace: true });
    KIV.trigger("find_location:home", "list");
    KIV.execute("KIV:alert", { type: "warning", msg: `${t("Kiv Place Missed")} ${t("Kiv Missed Then")}` });
  }
}
