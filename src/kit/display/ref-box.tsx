import type { ReactNode, Ref } from "react";

/** A `div` that exposes its element through `ref`, for example as the anchor of a popover. */
export const UiRefBox = ({ ref, children }: { ref?: Ref<HTMLDivElement>; children?: ReactNode }) => (
  <div ref={ref}>{children}</div>
);
