import type { Kiv } from "../../../core/kiv.ts";
import { unsavedEnd } from "../../../core/memory/drafts.ts";
import { waitingRelative } from "../../../core/memory/waiting-relative.ts";
import { t } from "../../../phrases/translator.ts";
import type { View } from "../../../screen/index.ts";
import { getTimestamp } from "../../../utilities/clock.ts";

const LOOK_MS = 10_000;

/**
 * The page may stand open for longer than the relative waits to whom it promises a place in the family, or the note of a
 * doctor whose session has ended.
 */
export function endPromises(KIV: Kiv, view: View): void {
  const hasRelative = () => Boolean(waitingRelative(KIV));
  const [hadRelative, end] = [hasRelative(), unsavedEnd(KIV)];
  const looking = setInterval(() => {
    if (view.isDestroyed) clearInterval(looking);
    if (view.isDestroyed || (hasRelative() === hadRelative && unsavedEnd(KIV) === end)) return;
    clearInterval(looking);
    // Whoever is about to sign in keeps what they have typed.
    const fields = view.findAll<HTMLInputElement>("input");
    if (fields.every(({ value, defaultValue }) => value === defaultValue)) KIV.trigger("login:index");
    else for (const reminder of view.findAll(".qv-reminder")) reminder.remove();
    // Another window, which promised nothing, has let somebody else in.
    const isDeleted = unsavedEnd(KIV) > end && getTimestamp() < end;
    if (isDeleted) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Unsaved Deleted") });
  }, LOOK_MS);
}
