import type { ReactNode, Ref } from "react";

/** Hands its element to the caller, as the anchor of a dialog or popover. */
export const UiRefBox = ({ ref, children }: { ref?: Ref<HTMLDivElement>; children?: ReactNode }) => (
  <div ref={ref}>{children}</div>
);
