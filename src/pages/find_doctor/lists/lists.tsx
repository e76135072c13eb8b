/*
 * Renders the lists in which a user chooses a specialty, an area or an insurance, and the list of
 * doctors that results. The three choosers reduce their records to pairs of `id` and `title` and
 * share one list component, where `kind` selects the event and the route of the rows. Opening a
 * row saves the list position and then triggers the event with the id. The saved position is read
 * again as the list's height on a later render.
 */
import type { KivEventMap } from "../../../core/kiv.ts";
import { UiInfiniteList, UiListItem, useKiv } from "../../../kit/index.ts";
import type { AreaFields, InsuranceFields, TypologyFields } from "../../../records/catalogue.ts";
import { getSavedListPosition, saveListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { type Doctor, getLocationTitle } from "../doctors.ts";
import { DoctorRows } from "./doctor-rows.tsx";
import { FindDoctorSubpageLayout, NoResources } from "./subpage-layout.tsx";

/**
 * Common shape for the three kinds of records. A missing title is shown as an empty string.
 */
interface FilterOption {
  id: unknown;
  title?: string;
}

/** The events and routes that show the doctors of a chosen specialty, location or insurance. */
const FILTER_ROUTES = {
  typologies_id: { event: "find_doctor:showResourcesByTypologyid", route: "typologyid" },
  resources_areaid: { event: "find_doctor:showResourcesByAreaid", route: "areaid" },
  insurance_id: { event: "find_doctor:showResourcesByInsuranceid", route: "insuranceid" },
} as const satisfies Record<string, { event: keyof KivEventMap; route: string }>;

function FilterOptionList({ kind, options }: { kind: keyof typeof FILTER_ROUTES; options: readonly FilterOption[] }) {
  const KIV = useKiv();
  // With kind `resources_areaid` and id 12, a row has the route `find_doctor/resources/areaid/12`
  // and triggers `find_doctor:showResourcesByAreaid` with "12".
  const { event, route } = FILTER_ROUTES[kind];
  // Areas can get here although `showAreas` redirects on an empty response, because it removes
  // hidden areas only after that check.
  if (options.length === 0) return <p className="qv-find__none">{t("No Results")}</p>;
  return (
    <div className="qv-find__box">
      <UiInfiniteList
        items={options}
        getKey={({ id }) => id}
        height={getSavedListPosition().y}
        row={({ id, title = "" }) => (
          <UiListItem
            title={title}
            navigate={kind}
            id={id}
            route={`find_doctor/resources/${route}/${encodePathSegment(id)}`}
            onOpen={() => {
              // Must come before the event, which leads away from this list.
              saveListPosition(KIV);
              KIV.trigger(event, String(id));
            }}
          />
        )}
      />
    </div>
  );
}

/**
 * Checks for an empty list itself, so that the `NoResources` card appears instead of the plain
 * text of `FilterOptionList`. `showTypologies` does not redirect when no visible specialty is
 * left.
 */
export const TypologiesList = ({ typologies }: { typologies: readonly TypologyFields[] }) => (
  <FindDoctorSubpageLayout title={t("KIV Specialties")}>
    {typologies.length > 0 ? (
      <FilterOptionList
        kind="typologies_id"
        options={typologies.map(({ typologyid, typologyTitle }) => ({ id: typologyid, title: typologyTitle }))}
      />
    ) : (
      <NoResources />
    )}
  </FindDoctorSubpageLayout>
);

export const AreasList = ({ areas }: { areas: readonly AreaFields[] }) => (
  <FindDoctorSubpageLayout title={t("Areas")}>
    <FilterOptionList
      kind="resources_areaid"
      options={areas.map((area) => ({ id: area.areaid, title: getLocationTitle(area) }))}
    />
  </FindDoctorSubpageLayout>
);

export const InsurancesList = ({ insurances }: { insurances: readonly InsuranceFields[] }) => (
  <FindDoctorSubpageLayout title={t("Insurance Title")}>
    <FilterOptionList
      kind="insurance_id"
      options={insurances.map(({ insuranceid, insurance_title }) => ({ id: insuranceid, title: insurance_title }))}
    />
  </FindDoctorSubpageLayout>
);

/**
 * List of doctors. `title` is the specialty, location or insurance that the user has chosen. It is undefined after a
 * search by name.
 */
export const ResourcesList = ({ title, doctors }: { title?: string | undefined; doctors: readonly Doctor[] }) => (
  <FindDoctorSubpageLayout title={title || t("Find Doctors")}>
    <div className="qv-find__box">
      <DoctorRows doctors={doctors} />
    </div>
  </FindDoctorSubpageLayout>
);
