import type { Kiv } from "../core/kiv.ts";

/**
 * Focuses the only field of a page that opens. Does nothing on phones: the keyboard would not appear before the user
 * touches the field, but the app would already hide its menu.
 */
export function focusFieldOnDesktop(KIV: Kiv, field: HTMLElement | null | undefined): void {
  if (!KIV.config.isMobile()) field?.focus({ preventScroll: true });
}
