/*
 * Chooses the picture that stands for a row. An unset `showResource` counts as a hidden doctor, so
 * a row without that field shows its location; the doctor's link is then not used even if present.
 */
import { UiDoctorOrAreaPicture } from "../../../kit/index.ts";
import { empty } from "../../../utilities/emptiness.ts";

export const ResourceAvatar = ({ url }: { url?: string }) => <UiDoctorOrAreaPicture of="doctor" url={url} />;

interface RowAvatarProps {
  showResource?: boolean;
  resource_face_img_link?: string;
  area_face_img_link?: string;
}

/** Shows the doctor's picture, or the location's if the doctor is hidden. */
export const RowAvatar = ({ showResource, resource_face_img_link, area_face_img_link }: RowAvatarProps) =>
  empty(showResource) ? (
    <UiDoctorOrAreaPicture of="area" url={area_face_img_link} />
  ) : (
    <ResourceAvatar url={resource_face_img_link} />
  );
