/** Milliseconds within which a second tap still belongs to the first. */
export const SECOND_TAP = 400;

/** Whoever taps twice to open a dialog means neither to close it nor to press what has come up under the finger. */
export function shieldFromSecondTap(dialog: HTMLElement): void {
  const shield = document.createElement("div");
  shield.style.cssText = "position: fixed; z-index: 1000; inset: 0";
  dialog.append(shield);
  setTimeout(() => shield.remove(), SECOND_TAP);
}
