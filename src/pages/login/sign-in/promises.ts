import type { Kiv } from "../../../core/kiv.ts";
import { waitingRelative } from "../../../core/memory/waiting-relative.ts";
import type { View } from "../../../screen/index.ts";

const LOOK_MS = 10_000;

/** The page may stand open for longer than the relative waits to whom it promises a place in the family. */
export function endPromises(KIV: Kiv, view: View): void {
  const looking = setInterval(() => {
    if (!view.isDestroyed && waitingRelative(KIV)) return;
    clearInterval(looking);
    if (view.isDestroyed) return;
    // Whoever is about to sign in keeps what they have typed.
    const fields = view.findAll<HTMLInputElement>("input");
    if (fields.every(({ value, defaultValue }) => value === defaultValue))
      KIV.forceNavigate(KIV.getCurrentRoute() ?? "login");
    else for (const reminder of view.findAll(".qv-reminder")) reminder.remove();
  }, LOOK_MS);
}
