export interface ElementDialogPlacement {
  position?: "absolute";
  top?: string;
  bottom?: string;
}

/**
 * Where a dialog stands in a frame that may be much taller than the part of it that is seen: in line with its opener. An
 * empty answer leaves it centred, none at all leaves it where it was because it would not fit there.
 */
export function getElementDialogPlacement(className?: string, height?: number): ElementDialogPlacement | undefined {
  const opener = className && document.getElementsByClassName(className)[0];
  if (!opener) return {};
  const { top, bottom } = opener.getBoundingClientRect();
  const page = document.body.getBoundingClientRect().bottom;
  const isLow = top > page / 2;
  const distance = isLow ? page - bottom : top;
  const room = document.getElementById("main-region")?.offsetHeight ?? 0;
  if (height && height + distance >= room) return undefined;
  return { position: "absolute", [isLow ? "bottom" : "top"]: `${distance}px` };
}

/** The control that opened a dialog, beside which it stands inside a frame. */
export const openerOf = (className?: string) => (className && document.getElementsByClassName(className)[0]) || null;
