import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { kitView } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { locateDevice } from "../../services/device-position.ts";
import { heard } from "../../shell/form-request.ts";
import { tellMissingPage, waitForList, waitForPage } from "../../shell/waiting.ts";
import type { Position } from "../../utilities/distance.ts";
import { round } from "../../utilities/numbers.ts";
import { AreaDetails } from "./area-details.tsx";
import type { FindLocationApp } from "./index.ts";
import { areaQuery, type ListKind, type Place } from "./places.ts";
import { PlacesScreen } from "./screen.tsx";
import "./find-location.css";

interface Wanted {
  position?: Position;
  type: ListKind;
  /** Shows the list that was found first, and keeps the first one. */
  usesCache: boolean;
  /** The list is found around the person and not around another place. */
  isAroundUser: boolean;
}

const tellNoPosition = (KIV: Kiv) => {
  const dialog = KIV.Common?.Views.view_functions.loadingAppDialog({
    msg: t("Find Location Gps Issue"),
    btn_msg: t("OK"),
  });
  if (dialog) KIV.execute("KIV:dialog:show", dialog);
};

/** To about a hundred metres. What the person allows late counts for the next list. */
async function locateUser(KIV: Kiv, app: FindLocationApp): Promise<Position | null | undefined> {
  const note = ({ latitude, longitude }: Position) => {
    app.position = { latitude: round(latitude, 3), longitude: round(longitude, 3) };
  };
  return (await locateDevice(KIV, { timeout: 10_000 }, note)) && app.position;
}

/** Answers later whether nothing else has been asked for since, and the person is still here. */
function asking(app: FindLocationApp): () => boolean {
  app.latest += 1;
  const { latest } = app;
  return () => app.latest === latest && app.status !== "onStop";
}

async function findPlaces(KIV: Kiv, position?: Position): Promise<Place[] | undefined> {
  const list = KIV.request("area:entities:new");
  const answer = await heard(KIV, list.fetch(KIV, { querystring: areaQuery(position), background: true }));
  if (answer?.result !== "OK") {
    // A missing answer comes with a text of its own, which nobody has shown yet.
    if (answer) tellMissingPage(KIV, { ...answer, exception: "" });
    return undefined;
  }
  return (list.toJSON() as Place[]).filter(({ tags }) => !String(tags ?? "").includes("isHiddenArea"));
}

async function showAreasNear(KIV: Kiv, app: FindLocationApp, wanted: Wanted): Promise<void> {
  const { position, type, usesCache, isAroundUser } = wanted;
  const isCurrent = asking(app);
  let places = usesCache ? app.areas : null;
  if (!places) {
    const found = await findPlaces(KIV, position);
    if (!isCurrent()) return;
    KIV.TM.unblockLoading();
    if (!found) {
      app.place = null;
      return;
    }
    places = found;
    if (usesCache) app.areas = found;
  }
  KIV.TM.unblockLoading();
  const { place } = app;
  if (type === "map") app.place = null;

  const showAll = (next: ListKind) => {
    if (!app.areas) KIV.trigger("find_location:home", next);
    else void showAreasNear(KIV, app, { type: next, usesCache: true, isAroundUser: false });
  };
  const searchUser = async () => {
    KIV.TM.blockLoading();
    const isStillWanted = asking(app);
    const found = await locateUser(KIV, app);
    if (!isStillWanted()) return;
    if (found) {
      await showAreasNear(KIV, app, { position: found, type, usesCache: false, isAroundUser: true });
    } else {
      KIV.TM.unblockLoading();
      tellNoPosition(KIV);
    }
  };
  KIV.mainRegion.show(
    kitView(
      KIV,
      <PlacesScreen
        places={places}
        type={type}
        position={position}
        isAroundUser={isAroundUser}
        place={place}
        onShowAll={showAll}
        onSearchUser={() => void searchUser()}
        onPick={(picked) => {
          app.place = picked;
          KIV.TM.blockLoading();
          void showAreasNear(KIV, app, { position: picked, type, usesCache: false, isAroundUser: false });
        }}
      />,
    ),
    "never ages",
  );
}

export async function showAreas(KIV: Kiv, app: FindLocationApp, type: ListKind): Promise<void> {
  const isCurrent = asking(app);
  waitForPage(KIV);
  // A device may take its time, or wait for a permission that never comes: Back should not wait for it again.
  if (app.position === undefined) {
    await locateUser(KIV, app);
    if (!isCurrent()) return;
    app.position ??= null;
  }
  const position = app.position ?? undefined;
  await showAreasNear(KIV, app, { position, type, usesCache: Boolean(position), isAroundUser: Boolean(position) });
}

export async function showArea(
  KIV: Kiv,
  app: FindLocationApp,
  { areaid, fromPage }: { areaid: Id | null; fromPage: string | null },
): Promise<void> {
  asking(app);
  const query = { areaid, fromPage: fromPage ?? "" };
  const read = await waitForList(KIV, KIV.request("area:entities:new"), query);
  if (!read) return;
  if ("refusal" in read) {
    tellMissingPage(KIV, { ...read.refusal, exception: "" });
    return;
  }
  const [area] = read.entries as Place[];
  if (area) KIV.mainRegion.show(kitView(KIV, <AreaDetails area={area} fromPage={fromPage} />), "never ages");
  else {
    // Links outlive the places that they lead to. The list takes the place of this one: Back would lead here again.
    KIV.navigate("find_location/list", { replace: true });
    KIV.trigger("find_location:home", "list");
    KIV.execute("KIV:alert", { type: "warning", msg: `${t("Kiv Place Missed")} ${t("Kiv Missed Then")}` });
  }
}
