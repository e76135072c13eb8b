import { UiEntityPicture, UiEntryList, UiEntryRow, useKiv } from "../../../kit/index.ts";
import { keepListPlace, keptListPlace } from "../../../shell/list-place.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { areaTitle, type Doctor } from "../doctors.ts";

interface DoctorRowsProps {
  doctors: readonly Doctor[];
  label?: string;
  /** What the list has been searched for. */
  typed?: string;
}

export function DoctorRows({ doctors, label, typed }: DoctorRowsProps) {
  const KIV = useKiv();
  // Where the clinic does not name its doctors, the place is what a patient knows.
  const isDoctorNamed = KIV.isSearchEntitiesVisible("resources");
  return (
    <UiEntryList
      items={doctors}
      keyOf={({ machid, name }) => machid ?? name}
      label={label}
      height={keptListPlace().y}
      row={({ machid, name, face_img_link, area_face_img_link, areas }) => (
        <UiEntryRow
          title={name ?? ""}
          lines={areas?.map(areaTitle)}
          picture={
            isDoctorNamed ? (
              <UiEntityPicture of="doctor" address={face_img_link} />
            ) : (
              <UiEntityPicture of="area" address={area_face_img_link} />
            )
          }
          navigate="resource_id"
          id={machid}
          route={`find_doctor/resource/${pathSegment(machid)}`}
          onOpen={() => {
            keepListPlace(KIV, typed);
            KIV.trigger("find_doctor:showResourceById", machid ?? "");
          }}
        />
      )}
    />
  );
}
