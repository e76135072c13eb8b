import type { SyntheticEvent } from "react";
import { useKiv } from "../kiv-context.ts";
import "./entry-row.css";

const standards = { doctor: "doctor-avatar-default.svg", area: "hospital-avatar-default.svg" };

interface UiEntityPictureProps {
  of: keyof typeof standards;
  address?: string | null;
  size?: "large";
}

/** A doctor or a place. It keeps its room until it has arrived, and loads as it comes into sight. */
export function UiEntityPicture({ of, address, size }: UiEntityPictureProps) {
  const KIV = useKiv();
  const standIn = `${KIV.config.getKivImageBaseUrl()}/${standards[of]}`;
  const replace = ({ currentTarget: image }: SyntheticEvent<HTMLImageElement>) => {
    if (image.getAttribute("src") !== standIn) image.src = standIn;
  };
  const side = size ? 96 : 48;
  return (
    <img
      className={`ui-entity-picture ${size ? `ui-entity-picture--${size}` : ""}`}
      src={address || standIn}
      alt=""
      width={side}
      height={side}
      loading="lazy"
      onError={replace}
    />
  );
}
