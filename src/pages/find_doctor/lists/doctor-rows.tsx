import { memo, useCallback, useRef } from "react";
import { UiDoctorOrAreaPicture, UiInfiniteList, UiListItem, useKiv } from "../../../kit/index.ts";
import { getSavedListPosition, saveListPosition } from "../../../shell/list-position.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { type Doctor, getLocationTitle } from "../doctors.ts";

interface DoctorRowsProps {
  doctors: readonly Doctor[];
  /**
   * The text that the doctors were filtered by. It is saved together with the scroll position, so that the back button
   * restores both.
   */
  searchText?: string;
}

const getDoctorKey = ({ machid, name }: Doctor) => machid ?? name;

export function DoctorRows({ doctors, searchText }: DoctorRowsProps) {
  const KIV = useKiv();
  const latestSearchText = useRef(searchText);
  latestSearchText.current = searchText;
  const openDoctor = useCallback(
    ({ machid }: Doctor) => {
      saveListPosition(KIV, latestSearchText.current);
      KIV.trigger("find_doctor:showResourceById", machid ?? "");
    },
    [KIV],
  );
  const renderRow = useCallback((doctor: Doctor) => <DoctorRow doctor={doctor} onOpen={openDoctor} />, [openDoctor]);
  return <UiInfiniteList items={doctors} getKey={getDoctorKey} height={getSavedListPosition().y} row={renderRow} />;
}

interface DoctorRowProps {
  doctor: Doctor;
  onOpen: (doctor: Doctor) => void;
}

/** Memoized, because the list is rendered again for each typed character. */
const DoctorRow = memo(function DoctorRow({ doctor, onOpen }: DoctorRowProps) {
  const { machid, name, face_img_link, area_face_img_link, areas } = doctor;
  // Shows the picture of the location if the clinic has turned off the search by doctor.
  const canSearchByDoctor = useKiv().isSearchEntitiesVisible("resources");
  const picture = canSearchByDoctor ? (
    <UiDoctorOrAreaPicture of="doctor" url={face_img_link} />
  ) : (
    <UiDoctorOrAreaPicture of="area" url={area_face_img_link} />
  );
  return (
    <UiListItem
      title={name ?? ""}
      lines={areas?.map(getLocationTitle)}
      picture={picture}
      navigate="resource_id"
      id={machid}
      route={`find_doctor/resource/${encodePathSegment(machid)}`}
      onOpen={() => onOpen(doctor)}
    />
  );
});
