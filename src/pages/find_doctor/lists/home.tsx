/*
 * Draws the start page of the doctor search: a search field, the favourites, links to the other
 * lists and the list of all doctors. The typed text is the one state here. It filters a list
 * prepared in advance, and the result sets the heading, the count that is read out and the rows.
 * The favourites are not filtered. Text and scroll position are taken from the saved list
 * position, so that the page looks the same when the user comes back.
 */
import { faHeart } from "@fortawesome/free-regular-svg-icons";
import { useEffect, useMemo, useState } from "react";
import type { KivEventMap } from "../../../core/kiv.ts";
import { UiIcon, UiListItem, UiTextInput, useKiv } from "../../../kit/index.ts";
import { getSavedListPosition, saveListPosition, useRestoredListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { createWordFilter, normalizeForSearch } from "../../../utilities/search-text.ts";
import type { Doctor } from "../doctors.ts";
import { DoctorRows } from "./doctor-rows.tsx";

interface HomeProps {
  doctors: readonly Doctor[];
  favourites: readonly Doctor[];
}

/**
 * Uses `||`, so an empty `resourceName` also falls back to `name`.
 */
const getDoctorName = ({ resourceName, name }: Doctor) => resourceName || name || "";

export function Home({ doctors, favourites }: HomeProps) {
  const KIV = useKiv();
  // Passed as a function, so the saved text is read once, when the page is mounted, and later
  // saves don't overwrite what the user types.
  const [searchText, setSearchText] = useState(() => getSavedListPosition().searchText);
  // Normalizes the names once for each list of doctors, not for each typed character. The copy
  // gets the searched name as its `name`, so that a row shows the same text that the filter
  // matched. Doctors without a `machid` are left out, because a row opens its doctor by that id.
  const searchableDoctors = useMemo(
    () =>
      doctors
        .filter(({ machid }) => !empty(machid))
        .map((doctor) => ({
          doctor: { ...doctor, name: getDoctorName(doctor) },
          text: normalizeForSearch(getDoctorName(doctor)),
        })),
    [doctors],
  );
  // Blanks alone don't count as a search: with "  " the heading stays the one for all doctors.
  const isSearching = searchText.trim() !== "";
  // The filter is built once for each text and then applied to each name. Unless the doctors or
  // the text change, the array stays the same object, which spares the rows below needless work.
  const matchingDoctors = useMemo(() => {
    const matchesSearch = createWordFilter(searchText);
    return searchableDoctors.filter(({ text }) => matchesSearch(text)).map(({ doctor }) => doctor);
  }, [searchableDoctors, searchText]);
  useRestoredListPosition(KIV);
  // `void` discards what `trigger` returns, since React would take a returned value for a cleanup
  // function.
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);

  return (
    <div className={`qv-page-stack qv-find qv-find--home ${isSearching ? "qv-find--searching" : ""}`}>
      <h1 className="qv-page-title">{t("Find Doctors")}</h1>
      <search className="qv-find__field">
        <UiTextInput
          icon="MagnifyingGlassLight"
          label={t("Combo Field Placeholder")}
          placeholder={t("Combo Field Placeholder")}
          value={searchText}
          onChange={setSearchText}
        />
      </search>
      <div className="qv-find__aside">
        <Favourites doctors={favourites} />
        <ListLinks />
      </div>
      <section className="qv-find__all">
        <h2 className="qv-find__heading">
          {isSearching ? t("Find Doctor Count", [matchingDoctors.length]) : t("Find Doctor All")}
        </h2>
        <p className="qv-visually-hidden" role="status">
          {isSearching && t("Find Doctor Count", [matchingDoctors.length])}
        </p>
        {matchingDoctors.length > 0 ? (
          <div className="qv-find__box">
            {/*
             * The `key` changes when a search begins or ends, so that React creates a new list. The old list would
             * render as many rows as the user had scrolled through.
             */}
            <DoctorRows key={String(isSearching)} doctors={matchingDoctors} searchText={searchText} />
          </div>
        ) : (
          <p className="qv-find__none">{t("No Results")}</p>
        )}
      </section>
    </div>
  );
}

function Favourites({ doctors }: { doctors: readonly Doctor[] }) {
  const KIV = useKiv();
  if (doctors.length > 0) {
    return (
      <section aria-label={t("Find Doctor Favourites")}>
        <h2 className="qv-find__heading">{t("Find Doctor Favourites")}</h2>
        <div className="qv-find__box">
          <DoctorRows doctors={doctors} />
        </div>
      </section>
    );
  }
  // Without favourites, a signed-in user sees a hint. For a guest the expression is false, and
  // React draws nothing.
  return (
    KIV.isLoggedIn() && (
      <p className="qv-alert">
        <UiIcon name={faHeart} size="medium" />
        <span>{t("Find Doctor Preferred Message")}</span>
      </p>
    )
  );
}

interface ListLinkOptions {
  kind: string;
  /**
   * The intersection admits only names that are in the event map and begin with "find_doctor:", so
   * a misspelt event doesn't compile.
   */
  event: keyof KivEventMap & `find_doctor:${string}`;
  route: string;
  label: string;
}

function ListLinks() {
  const KIV = useKiv();
  // Links that don't apply are `false` and are skipped when drawing. A guest at a clinic without
  // the insurance search gets two links, specialties and areas.
  const links: (ListLinkOptions | false)[] = [
    KIV.isLoggedIn() && {
      kind: "resources_recents",
      event: "find_doctor:showRecentsResources",
      route: "resources/recents",
      label: t("Search Doctor Recent"),
    },
    { kind: "typologies", event: "find_doctor:showTypologies", route: "typologies", label: t("KIV Specialties") },
    { kind: "areas", event: "find_doctor:showAreas", route: "areas", label: t("Areas") },
    KIV.config.isSearchWidgetEnabled("insurances") && {
      kind: "insurances",
      event: "find_doctor:showInsurances",
      route: "insurances",
      label: t("Insurance Title"),
    },
  ];
  return (
    <nav className="qv-find__box" aria-label={t("Find Doctor Ways")}>
      <ul className="ui-entries">
        {links.map(
          (link) =>
            link && (
              <li key={link.kind}>
                <UiListItem
                  title={link.label}
                  navigate={link.kind}
                  route={`find_doctor/${link.route}`}
                  onOpen={() => {
                    // Has to come before the event, which brings up another page, and the scroll
                    // position of this one would then be lost.
                    saveListPosition(KIV);
                    // The type of `event` also covers events that need an id. The cast picks one
                    // without arguments so that the call compiles, and it holds because the links
                    // above use only such events. The event that is sent is still the link's own.
                    KIV.trigger(link.event as "find_doctor:showAreas");
                  }}
                />
              </li>
            ),
        )}
      </ul>
    </nav>
  );
}
