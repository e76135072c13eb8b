import type { HTMLAttributes, KeyboardEvent } from "react";

/** Joins class names, leaving out what does not apply. */
export const classes = (...names: (string | false | undefined)[]): string => names.filter(Boolean).join(" ");

/** Gives a keyboard's focus back to a field whose list is about to close. On a phone it would bring up the keyboard. */
export function returnFocus(field: HTMLElement | null | undefined): void {
  if (document.activeElement?.matches(":focus-visible")) field?.focus();
}

/** Makes a box that is no button by itself work like one, for mouse, keyboard and screen reader. */
export function clickable(
  onClick: (() => void) | undefined,
  role = "button",
): Pick<HTMLAttributes<HTMLElement>, "role" | "tabIndex" | "onClick" | "onKeyDown"> {
  if (!onClick) return {};
  return {
    role,
    tabIndex: 0,
    onClick: () => onClick(),
    onKeyDown: (event: KeyboardEvent) => {
      if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
      event.preventDefault();
      onClick();
    },
  };
}
