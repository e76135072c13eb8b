/*
 * Shows an image document as a single page and reports to its parent whether the browser could
 * load it.
 */
import { type CSSProperties, useState } from "react";

interface DocumentImageProps {
  url: string;
  title: string;
  /** Maximum width of the image at a zoom of 1, in CSS pixels. */
  availableWidth: number;
  onOpen(): void;
  onFailure(): void;
}

export { isWebImageType } from "../document.ts";

export function DocumentImage({ url, title, availableWidth, onOpen, onFailure }: DocumentImageProps) {
  // Stays 0 until the image loads, so `--page-width` starts at 0px; with 800 available, a
  // 2000-pixel image then gets 800px and a 300-pixel one 300px.
  const [naturalWidth, setNaturalWidth] = useState(0);
  return (
    <img
      className="document-viewer__page"
      src={url}
      alt={title}
      style={{ "--page-width": `${Math.min(availableWidth, naturalWidth)}px` } as CSSProperties}
      onLoad={({ currentTarget }) => {
        setNaturalWidth(currentTarget.naturalWidth);
        onOpen();
      }}
      onError={onFailure}
    />
  );
}
