import type { UiImageSize } from "../theme/theme.ts";

/** Shows an image at one of the theme's heights. Without `alt`, screen readers ignore it. */
export function UiImage({ src, alt = "", size = "small" }: { src: string; alt?: string; size?: UiImageSize }) {
  if (!src) return null;
  return (
    <img
      src={src}
      alt={alt}
      style={{ height: `var(--ui-image-${size}, var(--ui-image-medium))`, width: "auto", objectFit: "contain" }}
    />
  );
}
