/*
 * Shows a small picture of the doctor or the location and replaces it with a default drawing if
 * there is no address or loading fails. Both avatars differ only in their default file.
 */
import type { SyntheticEvent } from "react";
import { useKiv } from "../../../kit/index.ts";
import { empty } from "../../../utilities/emptiness.ts";

interface PictureProps {
  address?: string;
  /** File that stands in for a missing picture. */
  standard: string;
}

function Picture({ address, standard }: PictureProps) {
  const KIV = useKiv();
  const standIn = `${KIV.config.getKivImageBaseUrl()}/${standard}`;
  const replace = ({ currentTarget: image }: SyntheticEvent<HTMLImageElement>) => {
    // Stops an endless loop: if the default file fails too, setting it again would raise the next
    // error. The attribute is compared because `image.src` returns the resolved absolute address,
    // which may differ from the text that was set.
    if (image.getAttribute("src") !== standIn) image.src = standIn;
  };
  return (
    <img
      className="qv-slot-picture"
      src={address || standIn}
      alt=""
      width={48}
      height={48}
      loading="lazy"
      onError={replace}
    />
  );
}

export const ResourceAvatar = ({ address }: { address?: string }) => (
  <Picture address={address} standard="doctor-avatar-default.svg" />
);

const AreaAvatar = ({ address }: { address?: string }) => (
  <Picture address={address} standard="hospital-avatar-default.svg" />
);

interface RowAvatarProps {
  showResource?: boolean;
  resource_face_img_link?: string;
  area_face_img_link?: string;
}

/** The doctor, or the place where doctors are not told. */
export const RowAvatar = ({ showResource, resource_face_img_link, area_face_img_link }: RowAvatarProps) =>
  empty(showResource) ? (
    <AreaAvatar address={area_face_img_link} />
  ) : (
    <ResourceAvatar address={resource_face_img_link} />
  );
