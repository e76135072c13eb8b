/*
 * Shows a lazily loaded picture with two routes to a default image: directly when `url` is empty
 * or null, and through the error handler when `url` fails to load.
 */
import type { SyntheticEvent } from "react";
import { useKiv } from "../kiv-context.ts";
import "./list-item.css";

const DEFAULT_PICTURE_FILES = { doctor: "doctor-avatar-default.svg", area: "hospital-avatar-default.svg" };

interface UiDoctorOrAreaPictureProps {
  of: keyof typeof DEFAULT_PICTURE_FILES;
  url?: string | null;
  size?: "large";
}

/** Picture of a doctor or clinic location, or a default image. Loaded when it scrolls into view. */
export function UiDoctorOrAreaPicture({ of, url, size }: UiDoctorOrAreaPictureProps) {
  const KIV = useKiv();
  const defaultImageUrl = `${KIV.config.getKivImageBaseUrl()}/${DEFAULT_PICTURE_FILES[of]}`;
  const showDefaultImage = ({ currentTarget: image }: SyntheticEvent<HTMLImageElement>) => {
    // Prevents an endless series of errors if the default image fails too. Compares the attribute,
    // because `image.src` returns a resolved absolute address.
    if (image.getAttribute("src") !== defaultImageUrl) image.src = defaultImageUrl;
  };
  const sizePx = size ? 96 : 48;
  return (
    <img
      className={`ui-entity-picture ${size ? `ui-entity-picture--${size}` : ""}`}
      src={url || defaultImageUrl}
      alt=""
      width={sizePx}
      height={sizePx}
      loading="lazy"
      onError={showDefaultImage}
    />
  );
}
