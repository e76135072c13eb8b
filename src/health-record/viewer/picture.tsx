/*
 * Shows one image, with a base width limited by its own pixels, and reports whether it loaded.
 */
import { type CSSProperties, useState } from "react";

interface PictureProps {
  address: string;
  title: string;
  /** CSS pixels that it may take at a zoom of 1. */
  room: number;
  onOpen(): void;
  onFailure(): void;
}

export { isPicture } from "../document.ts";

export function Picture({ address, title, room, onOpen, onFailure }: PictureProps) {
  // The width is 0 until loading ends. With a `room` of 800, a 300 pixel image then gets 300px.
  const [natural, setNatural] = useState(0);
  return (
    <img
      className="document-viewer__page"
      src={address}
      alt={title}
      style={{ "--page-width": `${Math.min(room, natural)}px` } as CSSProperties}
      onLoad={({ currentTarget }) => {
        setNatural(currentTarget.naturalWidth);
        onOpen();
      }}
      onError={onFailure}
    />
  );
}
