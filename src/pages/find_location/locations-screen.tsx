/*
 * Renders the clinic's locations either on a map with a short list below it or as a list with a
 * text filter. The screen sorts the locations and hands the result down, so the markers, the rows
 * below the map and the full list share one order. Opening a location goes through the
 * `find_location:showArea` event, while switching the view, searching around the user and picking
 * an address go back to the caller through callbacks. Nothing here fetches locations. The saved
 * list position links two visits: a row stores it before leaving, and the list reads its filter
 * text and height from it.
 */
import { faList } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useMemo, useRef, useState } from "react";
import { areMapsAvailable, loadGoogleAPI } from "../../core/config/maps-script.ts";
import { UiDoctorOrAreaPicture, UiIcon, UiInfiniteList, UiListItem, useKiv } from "../../kit/index.ts";
import {
  getSavedListPosition,
  markAsOpenedFromList,
  saveListPosition,
  useRestoredListPosition,
} from "../../shell/list-position.ts";
import { t } from "../../translations/translator.ts";
import type { Position } from "../../utilities/distance.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import {
  type ClinicLocation,
  formatAddressLine,
  getSearchableText,
  hasDistances,
  type LocationsViewKind,
  type LocationWithDistanceText,
  sortLocations,
} from "./clinic-locations.ts";
import { createMarkerWindowContent, drawMapWithAddressSearch, type PickedPlace } from "./map.ts";

/**
 * `position` can be set while `isAroundUser` is false, namely after an address was picked on the
 * map. The flag therefore decides whether the map receives a user position and whether the button
 * for the user's position looks active.
 */
interface LocationsScreenProps {
  locations: readonly ClinicLocation[];
  type: LocationsViewKind;
  /** The position around which the locations were searched. */
  position?: Position;
  /** True if `position` is the user's own position. */
  isAroundUser: boolean;
  /**
   * The address picked on the previous map, or null. It takes precedence over the user's position
   * when the map chooses what to show.
   */
  pickedPlace: PickedPlace | null;
  onShowAll: (type: LocationsViewKind) => void;
  onSearchAroundUser: () => void;
  onPick: (place: PickedPlace) => void;
}

/** Shows the clinic's locations on a map or as a list. Always shows the list if the maps service is not available. */
export function LocationsScreen(props: LocationsScreenProps) {
  const { locations, type } = props;
  const KIV = useKiv();
  // Memoised by the identity of `locations`. The sorted array stays the same object between
  // renders, which also keeps the memoised search texts in `LocationList` valid.
  const sortedLocations = useMemo(() => sortLocations(locations), [locations]);
  const isEmpty = sortedLocations.length === 0;
  // The cleanup clears the alert when the screen closes, so that a message about the locations
  // does not stay on the next page.
  useEffect(() => {
    KIV.trigger("showBack", false);
    return () => KIV.execute("KIV:clearAlert");
  }, [KIV]);
  // Depends on the emptiness and not on the array, so another empty array does not open the dialog
  // a second time.
  useEffect(() => {
    if (!isEmpty) return;
    const dialogOptions = { msg: t("App No Near Location"), btn_msg: t("OK") };
    // Without `KIV.Common` there is no dialog to show, and the screen opens with the empty list
    // alone.
    const dialog = KIV.Common?.Views.view_functions.loadingAppDialog(dialogOptions);
    if (dialog) KIV.execute("KIV:dialog:show", dialog);
  }, [KIV, isEmpty]);
  // Checks whether maps can be offered at all. A maps script that fails to load later is handled
  // in `LocationsMap`, which then renders the list itself.
  return type === "map" && areMapsAvailable(KIV) ? (
    <LocationsMap {...props} sortedLocations={sortedLocations} />
  ) : (
    <LocationsListPage {...props} sortedLocations={sortedLocations} />
  );
}

interface SortedLocationsProps extends LocationsScreenProps {
  sortedLocations: readonly LocationWithDistanceText[];
}

/**
 * `to` is the view that a click opens, not the current one: the map passes "list" and the list
 * page passes "map".
 */
function ViewSwitchButton({ to, onShowAll }: { to: LocationsViewKind; onShowAll: (type: LocationsViewKind) => void }) {
  const KIV = useKiv();
  const isList = to === "list";
  return (
    <button
      type="button"
      id="switchView"
      className="qv-button qv-button--primary qv-places__switch"
      onClick={() => {
        // Changes the address here, because the caller redraws stored locations without
        // navigating.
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
 * `searchText` is the current filter of the full list. The rows below the map leave it out,
 * because there is no filter there.
 */
function LocationRow({ place, searchText }: { place: LocationWithDistanceText; searchText?: string }) {
  const KIV = useKiv();
  return (
    <UiListItem
      title={place.areaTitle ?? ""}
      lines={[formatAddressLine(place), place.distanceText]}
      picture={<UiDoctorOrAreaPicture of="area" url={place.face_img_link} />}
      id={place.areaid}
      route={`find_location/area/${encodePathSegment(place.areaid)}`}
      onOpen={() => {
        // Saves the position before the event, while the list is still on the screen. The event
        // navigates to the location's page.
        saveListPosition(KIV, searchText);
        KIV.trigger("find_location:showArea", place.areaid ?? "");
        markAsOpenedFromList();
      }}
    />
  );
}

/**
 * Returns the locations that are listed below the map: the two nearest, or all if the distances are not known. The list
 * shows their names, because the map shows a name only after a click on its marker.
 */
const getLocationsBelowMap = (sortedLocations: readonly LocationWithDistanceText[]) =>
  hasDistances(sortedLocations) ? sortedLocations.slice(0, 2) : sortedLocations;

function LocationsMap({
  sortedLocations,
  position,
  isAroundUser,
  pickedPlace,
  onShowAll,
  onSearchAroundUser,
  onPick,
}: SortedLocationsProps) {
  const KIV = useKiv();
  // The maps service works directly on these two elements. The search field is therefore
  // uncontrolled: React does not know its text.
  const map = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const [hasMapFailed, setMapFailed] = useState(false);
  useRestoredListPosition(KIV);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list stays the same while this screen is open
  useEffect(() => {
    // Opens a location from its marker window. Unlike a row, it saves no list position, because
    // the user did not come from a place in the list.
    const openLocation = ({ areaid }: ClinicLocation) => {
      KIV.trigger("find_location:showArea", areaid ?? "");
      markAsOpenedFromList();
    };
    loadGoogleAPI(KIV, KIV.config.get("lang")).then(
      () => {
        // The user may have left the screen while the script was loading. The refs are null then,
        // and there is nothing to draw on.
        if (!map.current || !field.current) return;
        drawMapWithAddressSearch({
          element: map.current,
          field: field.current,
          imageBaseUrl: KIV.config.getKivImageBaseUrl(),
          locations: sortedLocations,
          user: isAroundUser ? position : undefined,
          picked: pickedPlace,
          onPick,
          // `location` is undefined for the marker of a picked address, whose window then has a
          // title but no link.
          createMarkerContent: (title, location) =>
            createMarkerWindowContent(title, location, t("Find Location Map Book Here"), openLocation),
        });
      },
      (failure) => {
        KIV.log(failure);
        // Renders again with the message and the list in place of the map.
        setMapFailed(true);
      },
    );
  }, [KIV]);

  // If the map cannot be loaded, the list replaces it.
  if (hasMapFailed) {
    return (
      <div id="map_view" className="qv-page-stack qv-places">
        <p className="qv-alert" role="status">
          {t("Find Location Map Issue")}
        </p>
        <LocationList sortedLocations={sortedLocations} />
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
            onClick={onSearchAroundUser}
          >
            <UiIcon name="LocationArrowSolid" size="large" />
          </button>
          <ViewSwitchButton to="list" onShowAll={onShowAll} />
        </div>
      </div>
      {sortedLocations.length > 0 && (
        <div className="qv-places__box">
          <UiInfiniteList
            items={getLocationsBelowMap(sortedLocations)}
            getKey={({ areaid }) => areaid}
            row={(place) => <LocationRow place={place} />}
          />
        </div>
      )}
    </div>
  );
}

/**
 * Also appears when a map was requested but maps are not available. The switch button is missing
 * then, because it would lead back to this list.
 */
function LocationsListPage({ sortedLocations, onShowAll }: SortedLocationsProps) {
  const KIV = useKiv();
  return (
    <div id="list_view" className="qv-page-stack qv-places">
      <LocationList sortedLocations={sortedLocations} />
      {areMapsAvailable(KIV) && <ViewSwitchButton to="map" onShowAll={onShowAll} />}
    </div>
  );
}

/**
 * Serves both the list page and the map page whose map could not be loaded, so the filter works
 * the same in both.
 */
function LocationList({ sortedLocations }: Pick<SortedLocationsProps, "sortedLocations">) {
  const KIV = useKiv();
  // The function runs on the first render alone: it restores the filter from the last visit, and
  // later renders keep what the user types.
  const [searchText, setSearchText] = useState(() => getSavedListPosition().searchText);
  // Prepares the search texts once per list, so a keystroke only has to compare them.
  const searchableLocations = useMemo(
    () => sortedLocations.map((place) => ({ place, text: getSearchableText(place) })),
    [sortedLocations],
  );
  // An empty filter matches every location, because each string includes the empty string.
  // Filtering keeps the sorted order, so the nearest match stays first if the distances are known.
  const matchingLocations = useMemo(() => {
    const lowerCaseText = searchText.toLowerCase();
    return searchableLocations.filter(({ text }) => text.includes(lowerCaseText)).map(({ place }) => place);
  }, [searchableLocations, searchText]);
  useRestoredListPosition(KIV);
  return (
    <>
      <h1 className="qv-page-title">{t("Find Locations")}</h1>
      <input
        id="search_list"
        className="qv-input"
        type="text"
        aria-label={t("Find Location List Filter")}
        placeholder={t("Find Location List Filter")}
        value={searchText}
        onChange={({ target }) => setSearchText(target.value)}
      />
      {sortedLocations.length > 1 && (
        <p className="qv-places__order">
          {t(hasDistances(sortedLocations) ? "Find Location Nearest First" : "Find Location By Name")}
        </p>
      )}
      {matchingLocations.length === 0 ? (
        <p role="status">{t("No Results")}</p>
      ) : (
        <div className="qv-places__box">
          <UiInfiniteList
            id="list_areas"
            items={matchingLocations}
            getKey={({ areaid }) => areaid}
            height={getSavedListPosition().y}
            row={(place) => <LocationRow place={place} searchText={searchText} />}
          />
        </div>
      )}
    </>
  );
}
