import type { AppEvents } from "../../../core/kiv.ts";
import { UiEntryList, UiEntryRow, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { AreaFields, InsuranceFields, TypologyFields } from "../../../records/catalogue.ts";
import { keepListPlace, keptListPlace } from "../../../shell/list-place.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { areaTitle, type Doctor } from "../doctors.ts";
import { DoctorRows } from "./doctor-rows.tsx";
import { NoResources, Screen } from "./screen.tsx";

interface Choice {
  id: unknown;
  title?: string;
}

/** What each kind of entry leads to: the doctors of that specialty, place or insurance. */
const kinds = {
  typologies_id: { event: "find_doctor:showResourcesByTypologyid", route: "typologyid" },
  resources_areaid: { event: "find_doctor:showResourcesByAreaid", route: "areaid" },
  insurance_id: { event: "find_doctor:showResourcesByInsuranceid", route: "insuranceid" },
} as const satisfies Record<string, { event: keyof AppEvents; route: string }>;

function Choices({ kind, choices }: { kind: keyof typeof kinds; choices: readonly Choice[] }) {
  const KIV = useKiv();
  const { event, route } = kinds[kind];
  if (choices.length === 0) return <p className="qv-find__none">{t("No Results")}</p>;
  return (
    <div className="qv-find__box">
      <UiEntryList
        items={choices}
        keyOf={({ id }) => id}
        height={keptListPlace().y}
        row={({ id, title = "" }) => (
          <UiEntryRow
            title={title}
            navigate={kind}
            id={id}
            route={`find_doctor/resources/${route}/${pathSegment(id)}`}
            onOpen={() => {
              keepListPlace(KIV);
              KIV.trigger(event, String(id));
            }}
          />
        )}
      />
    </div>
  );
}

export const TypologiesList = ({ typologies }: { typologies: readonly TypologyFields[] }) => (
  <Screen title={t("KIV Specialties")}>
    {typologies.length > 0 ? (
      <Choices
        kind="typologies_id"
        choices={typologies.map(({ typologyid, typologyTitle }) => ({ id: typologyid, title: typologyTitle }))}
      />
    ) : (
      <NoResources />
    )}
  </Screen>
);

export const AreasList = ({ areas }: { areas: readonly AreaFields[] }) => (
  <Screen title={t("Areas")}>
    <Choices kind="resources_areaid" choices={areas.map((area) => ({ id: area.areaid, title: areaTitle(area) }))} />
  </Screen>
);

export const InsurancesList = ({ insurances }: { insurances: readonly InsuranceFields[] }) => (
  <Screen title={t("Insurance Title")}>
    <Choices
      kind="insurance_id"
      choices={insurances.map(({ insuranceid, insurance_title }) => ({ id: insuranceid, title: insurance_title }))}
    />
  </Screen>
);

/** `title` is what they have in common. */
export const ResourcesList = ({ title, doctors }: { title?: string | undefined; doctors: readonly Doctor[] }) => (
  <Screen title={title || t("Find Doctors")}>
    <div className="qv-find__box">
      <DoctorRows doctors={doctors} />
    </div>
  </Screen>
);
