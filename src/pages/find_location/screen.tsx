/*
 * Shows places on a map or in a list that can be filtered, and falls back to the list when there
 * is no map to show. `PlacesScreen` orders the places and passes them to one of two pages, which
 * share the rows and the switch button. Choosing a place triggers `find_location:showArea`,
 * whereas a new search or another view is left to the caller's callbacks. The place in the list
 * and the typed filter are kept outside the components, so they outlast the screen.
 */
import { faList } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useMemo, useRef, useState } from "react";
import { hasMaps, loadGoogleAPI } from "../../core/config/maps-script.ts";
import { UiEntityPicture, UiEntryList, UiEntryRow, UiIcon, useKiv } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { keepListPlace, keptListPlace, noteOrigin, useKeptPlace } from "../../shell/list-place.ts";
import type { Position } from "../../utilities/distance.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { drawMap, markerWindow, type PickedPlace } from "./map.ts";
import {
  addressLine,
  inOrder,
  isMeasured,
  type ListKind,
  type Place,
  type ShownPlace,
  searchedText,
} from "./places.ts";

/**
 * `position` alone does not tell whose position it is: it may belong to a searched address. Read
 * it together with `isAroundUser`.
 */
interface PlacesScreenProps {
  places: readonly Place[];
  type: ListKind;
  /** Where they were looked for. */
  position?: Position;
  /** That is where the person is. */
  isAroundUser: boolean;
  place: PickedPlace | null;
  onShowAll: (type: ListKind) => void;
  onSearchUser: () => void;
  onPick: (place: PickedPlace) => void;
}

/** The clinic's places on a map or as a list. */
export function PlacesScreen(props: PlacesScreenProps) {
  const { places, type } = props;
  const KIV = useKiv();
  // `inOrder` sorts a copy, so the caller's array keeps its order. Distances of 1 and 0.2 come
  // back as 0.2 and 1, with the texts "200 m" and "1 km".
  const shown = useMemo(() => inOrder(places), [places]);
  const isEmpty = shown.length === 0;
  // Runs the cleanup when the screen closes, so an alert that belongs to these places does not
  // follow the person to the next page.
  useEffect(() => {
    KIV.trigger("showBack", false);
    return () => KIV.execute("KIV:clearAlert");
  }, [KIV]);
  // Tells the person once that there are no places. Rendering again with another empty array does
  // not repeat the dialog, because `isEmpty` has not changed.
  useEffect(() => {
    if (!isEmpty) return;
    const note = { msg: t("App No Near Location"), btn_msg: t("OK") };
    const dialog = KIV.Common?.Views.view_functions.loadingAppDialog(note);
    if (dialog) KIV.execute("KIV:dialog:show", dialog);
  }, [KIV, isEmpty]);
  // The list also takes over when the map was asked for but maps are not available.
  return type === "map" && hasMaps(KIV) ? (
    <PlacesMap {...props} shown={shown} />
  ) : (
    <PlacesPage {...props} shown={shown} />
  );
}

interface ShownProps extends PlacesScreenProps {
  shown: readonly ShownPlace[];
}

/**
 * Leads to the view named by `to`, so each page passes the other kind and the icon and label
 * follow from it.
 */
function SwitchView({ to, onShowAll }: { to: ListKind; onShowAll: (type: ListKind) => void }) {
  const KIV = useKiv();
  const isList = to === "list";
  return (
    <button
      type="button"
      id="switchView"
      className="qv-button qv-button--primary qv-places__switch"
      onClick={() => {
        // The address has to change here, since the caller may draw the other view from places it
        // already has, without navigating.
        KIV.navigate(`find_location/${to}`);
        onShowAll(to);
      }}
    >
      <UiIcon name={isList ? faList : "LocationDotSolid"} size="medium" />
      {t(isList ? "Find Location Show List" : "Find Location Show Map")}
    </button>
  );
}

/**
 * `typed` is the filter to restore when the person comes back. Rows below the map have none to
 * pass.
 */
function PlaceRow({ place, typed }: { place: ShownPlace; typed?: string }) {
  const KIV = useKiv();
  return (
    <UiEntryRow
      title={place.areaTitle ?? ""}
      lines={[addressLine(place), place.distanceText]}
      picture={<UiEntityPicture of="area" address={place.face_img_link} />}
      id={place.areaid}
      route={`find_location/area/${pathSegment(place.areaid)}`}
      onOpen={() => {
        // Comes before the event, because the event leads away from the list whose place is to be
        // kept.
        keepListPlace(KIV, typed);
        KIV.trigger("find_location:showArea", place.areaid ?? "");
        noteOrigin();
      }}
    />
  );
}

/** The markers have no names, so the nearest places are readable at once. Without a position, none is nearer. */
const namedBelowMap = (shown: readonly ShownPlace[]) => (isMeasured(shown) ? shown.slice(0, 2) : shown);

/**
 * React renders the empty map element and the search field, and the maps service fills them once
 * its script has loaded. Until then the rows below the map can already be used.
 */
function PlacesMap({ shown, position, isAroundUser, place, onShowAll, onSearchUser, onPick }: ShownProps) {
  const KIV = useKiv();
  const map = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const [isMissing, setMissing] = useState(false);
  useKeptPlace(KIV);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each list comes with a screen of its own
  useEffect(() => {
    // Opens a place from its marker. It keeps no list place, since the person did not choose a
    // row.
    const open = ({ areaid }: Place) => {
      KIV.trigger("find_location:showArea", areaid ?? "");
      noteOrigin();
    };
    loadGoogleAPI(KIV, KIV.config.get("lang")).then(
      () => {
        // Both refs are null if the screen was closed before the script arrived, so the late
        // result is dropped.
        if (!map.current || !field.current) return;
        // A position counts as the user's when `isAroundUser` is set. A searched address travels
        // separately as `picked`, so it is not mistaken for where the person is.
        drawMap({
          element: map.current,
          field: field.current,
          images: KIV.config.getKivImageBaseUrl(),
          places: shown,
          user: isAroundUser ? position : undefined,
          picked: place,
          onPick,
          describe: (title, one) => markerWindow(title, one, t("Find Location Map Book Here"), open),
        });
      },
      (failure) => {
        KIV.log(failure);
        // Replaces the map with a message and the full list on the next render.
        setMissing(true);
      },
    );
  }, [KIV]);

  // The list is all that a person needs; the map is an offer.
  if (isMissing) {
    return (
      <div id="map_view" className="qv-page-stack qv-places">
        <p className="qv-alert" role="status">
          {t("Find Location Map Issue")}
        </p>
        <PlaceList shown={shown} />
      </div>
    );
  }
  return (
    <div id="map_view" className="qv-page-stack">
      <h1 className="qv-page-title">{t("Find Locations")}</h1>
      <div className="qv-places-map">
        <div id="map" ref={map} />
        <div id="search_container">
          <input
            id="search_map"
            ref={field}
            className="qv-input"
            type="text"
            autoComplete="off"
            aria-label={t("Find Location Map Custom Position")}
            placeholder={t("Find Location Map Custom Position")}
          />
        </div>
        <div className="qv-places-map__buttons">
          <button
            type="button"
            id="getUserLocation"
            className={`qv-places-map__user ${isAroundUser ? "active" : ""}`}
            aria-label={t("Find Location Near Me")}
            title={t("Find Location Near Me")}
            onClick={onSearchUser}
          >
            <UiIcon name="LocationArrowSolid" size="large" />
          </button>
          <SwitchView to="list" onShowAll={onShowAll} />
        </div>
      </div>
      {shown.length > 0 && (
        <div className="qv-places__box">
          <UiEntryList
            items={namedBelowMap(shown)}
            keyOf={({ areaid }) => areaid}
            row={(place) => <PlaceRow place={place} />}
          />
        </div>
      )}
    </div>
  );
}

/**
 * Offers the switch to the map just where maps are available, because the map page would otherwise
 * end in this list again.
 */
function PlacesPage({ shown, onShowAll }: ShownProps) {
  const KIV = useKiv();
  return (
    <div id="list_view" className="qv-page-stack qv-places">
      <PlaceList shown={shown} />
      {hasMaps(KIV) && <SwitchView to="map" onShowAll={onShowAll} />}
    </div>
  );
}

/**
 * Filters in memory and sends no request. An empty result shows a message, while the field stays
 * so that the person can change the text.
 */
function PlaceList({ shown }: Pick<ShownProps, "shown">) {
  const KIV = useKiv();
  // Reads the kept filter on the first render; after that the field's own state counts.
  const [typed, setTyped] = useState(() => keptListPlace().typed);
  // Builds the lower-case text of each place once per list and not on each keystroke.
  const entries = useMemo(() => shown.map((place) => ({ place, text: searchedText(place) })), [shown]);
  // The name, address and city are separate lines of the searched text, so a match cannot span two
  // of them. For "Via Roma 1" in "Verona", typing "ROMA" finds the place, but "1 Verona" does not.
  const found = useMemo(() => {
    const wanted = typed.toLowerCase();
    return entries.filter(({ text }) => text.includes(wanted)).map(({ place }) => place);
  }, [entries, typed]);
  useKeptPlace(KIV);
  return (
    <>
      <h1 className="qv-page-title">{t("Find Locations")}</h1>
      <input
        id="search_list"
        className="qv-input"
        type="text"
        aria-label={t("Find Location List Filter")}
        placeholder={t("Find Location List Filter")}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      {shown.length > 1 && (
        <p className="qv-places__order">
          {t(isMeasured(shown) ? "Find Location Nearest First" : "Find Location By Name")}
        </p>
      )}
      {found.length === 0 ? (
        <p role="status">{t("No Results")}</p>
      ) : (
        <div className="qv-places__box">
          <UiEntryList
            id="list_areas"
            items={found}
            keyOf={({ areaid }) => areaid}
            height={keptListPlace().y}
            row={(place) => <PlaceRow place={place} typed={typed} />}
          />
        </div>
      )}
    </>
  );
}
