import type { AppEvents } from "../../../core/kiv.ts";
import { UiInfiniteList, UiListItem, useKiv } from "../../../kit/index.ts";
import type { AreaFields, InsuranceFields, TypologyFields } from "../../../records/catalogue.ts";
import { getSavedListPosition, saveListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { type Doctor, getLocationTitle } from "../doctors.ts";
import { DoctorRows } from "./doctor-rows.tsx";
import { FindDoctorScreen, NoResources } from "./find-doctor-screen.tsx";

interface FilterOption {
  id: unknown;
  title?: string;
}

/** Event and route that list the doctors of a chosen specialty, location or insurance. */
const FILTER_KINDS = {
  typologies_id: { event: "find_doctor:showResourcesByTypologyid", route: "typologyid" },
  resources_areaid: { event: "find_doctor:showResourcesByAreaid", route: "areaid" },
  insurance_id: { event: "find_doctor:showResourcesByInsuranceid", route: "insuranceid" },
} as const satisfies Record<string, { event: keyof AppEvents; route: string }>;

function FilterOptionList({ kind, options }: { kind: keyof typeof FILTER_KINDS; options: readonly FilterOption[] }) {
  const KIV = useKiv();
  const { event, route } = FILTER_KINDS[kind];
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
              saveListPosition(KIV);
              KIV.trigger(event, String(id));
            }}
          />
        )}
      />
    </div>
  );
}

export const TypologiesList = ({ typologies }: { typologies: readonly TypologyFields[] }) => (
  <FindDoctorScreen title={t("KIV Specialties")}>
    {typologies.length > 0 ? (
      <FilterOptionList
        kind="typologies_id"
        options={typologies.map(({ typologyid, typologyTitle }) => ({ id: typologyid, title: typologyTitle }))}
      />
    ) : (
      <NoResources />
    )}
  </FindDoctorScreen>
);

export const AreasList = ({ areas }: { areas: readonly AreaFields[] }) => (
  <FindDoctorScreen title={t("Areas")}>
    <FilterOptionList
      kind="resources_areaid"
      options={areas.map((area) => ({ id: area.areaid, title: getLocationTitle(area) }))}
    />
  </FindDoctorScreen>
);

export const InsurancesList = ({ insurances }: { insurances: readonly InsuranceFields[] }) => (
  <FindDoctorScreen title={t("Insurance Title")}>
    <FilterOptionList
      kind="insurance_id"
      options={insurances.map(({ insuranceid, insurance_title }) => ({ id: insuranceid, title: insurance_title }))}
    />
  </FindDoctorScreen>
);

/** List of doctors. `title` is the specialty, location or insurance that they share. */
export const ResourcesList = ({ title, doctors }: { title?: string | undefined; doctors: readonly Doctor[] }) => (
  <FindDoctorScreen title={title || t("Find Doctors")}>
    <div className="qv-find__box">
      <DoctorRows doctors={doctors} />
    </div>
  </FindDoctorScreen>
);
