import { memo, useCallback, useRef } from "react";
import { UiEntityPicture, UiEntryList, UiEntryRow, useKiv } from "../../../kit/index.ts";
import { keepListPlace, keptListPlace } from "../../../shell/list-place.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { areaTitle, type Doctor } from "../doctors.ts";

interface DoctorRowsProps {
  doctors: readonly Doctor[];
  /** What the list has been searched for. */
  typed?: string;
}

const keyOf = ({ machid, name }: Doctor) => machid ?? name;

export function DoctorRows({ doctors, typed }: DoctorRowsProps) {
  const KIV = useKiv();
  const latest = useRef(typed);
  latest.current = typed;
  const open = useCallback(
    ({ machid }: Doctor) => {
      keepListPlace(KIV, latest.current);
      KIV.trigger("find_doctor:showResourceById", machid ?? "");
    },
    [KIV],
  );
  const row = useCallback((doctor: Doctor) => <DoctorRow doctor={doctor} onOpen={open} />, [open]);
  return <UiEntryList items={doctors} keyOf={keyOf} height={keptListPlace().y} row={row} />;
}

interface DoctorRowProps {
  doctor: Doctor;
  onOpen: (doctor: Doctor) => void;
}

/** Drawn once, however often the list is searched. */
const DoctorRow = memo(function DoctorRow({ doctor, onOpen }: DoctorRowProps) {
  const { machid, name, face_img_link, area_face_img_link, areas } = doctor;
  // Where the clinic does not name its doctors, the place is what a patient knows.
  const isDoctorNamed = useKiv().isSearchEntitiesVisible("resources");
  const picture = isDoctorNamed ? (
    <UiEntityPicture of="doctor" address={face_img_link} />
  ) : (
    <UiEntityPicture of="area" address={area_face_img_link} />
  );
  return (
    <UiEntryRow
      title={name ?? ""}
      lines={areas?.map(areaTitle)}
      picture={picture}
      navigate="resource_id"
      id={machid}
      route={`find_doctor/resource/${pathSegment(machid)}`}
      onOpen={() => onOpen(doctor)}
    />
  );
});
