import { type CSSProperties, useState } from "react";

interface DocumentImageProps {
  url: string;
  title: string;
  /** In CSS pixels, at a zoom of 1. */
  availableWidth: number;
  onOpen(): void;
  onFailure(): void;
}

export { isImageType } from "../document.ts";

export function DocumentImage({ url, title, availableWidth, onOpen, onFailure }: DocumentImageProps) {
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
