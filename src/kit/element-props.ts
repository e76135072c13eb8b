import type { HTMLAttributes, KeyboardEvent } from "react";

/** Joins CSS class names and skips those that are false or undefined. */
export const joinClasses = (...names: (string | false | undefined)[]): string => names.filter(Boolean).join(" ");

/**
 * Focuses a field when its list closes, but only if the user works with the keyboard. On a phone, the focus would open
 * the on-screen keyboard.
 */
export function focusForKeyboardUser(field: HTMLElement | null | undefined): void {
  if (document.activeElement?.matches(":focus-visible")) field?.focus();
}

/** Makes any element work like a button for mouse, keyboard and screen reader. */
export function getClickableProps(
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
