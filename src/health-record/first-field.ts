import type { Kiv } from "../core/kiv.ts";

/**
 * For the only field of a page that opens. A phone shows no keyboard before the person touches it, and would hide its
 * menu all the same, which is the way out.
 */
export function focusFirstField(KIV: Kiv, field: HTMLElement | null | undefined): void {
  if (!KIV.config.isMobile()) field?.focus({ preventScroll: true });
}
