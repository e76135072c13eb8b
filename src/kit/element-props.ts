import type { HTMLAttributes, KeyboardEvent } from "react";

/** Joins CSS class names and skips those that are false or undefined. */
export const joinClasses = (...names: (string | false | undefined)[]): string => names.filter(Boolean).join(" ");

/**
 * Focuses a field or button when its list or menu closes, but only if the user works with the keyboard. On a phone,
 * focusing a field would open the on-screen keyboard.
 */
export function focusForKeyboardUser(field: HTMLElement | null | undefined): void {
  if (document.activeElement?.matches(":focus-visible")) field?.focus();
}

/**
 * Returns attributes that make any element work like a button or link for mouse, keyboard and screen reader. Returns
 * none if there is no `onClick`.
 */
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
