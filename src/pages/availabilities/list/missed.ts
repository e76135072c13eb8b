import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";

/**
 * Links outlive the doctors, services and places that they lead to. Where nothing is free, the patient reads that it is
 * for this reason, and the next search begins without them.
 */
export async function leaveMissed(KIV: Kiv): Promise<void> {
  const app = KIV.AvailabilitiesApp;
  const { searchObject: search, store } = app;
  const kinds = [
    ["activityid", "activityTitle", "activity:entities:new", t("Kiv Service Missed")],
    ["resourceid", "resourceName", "resource:entities:new", t("Kiv Doctor Missed")],
    ["areaid", "areaTitle", "area:entities:new", t("Kiv Place Missed")],
  ] as const;
  for (const [field, title, entities, missed] of kinds) {
    const id = search?.get(field);
    if (realEmpty(id) || (Array.isArray(id) && id.length > 1)) continue;
    const list = KIV.request(entities);
    const answer = await list.fetch(KIV, { querystring: { [field]: id }, background: true }).catch(KIV.log);
    if (app.store !== store) return;
    if (answer?.result !== "OK" || list.length > 0) continue;
    search?.set({ [field]: "", [title]: "" });
    KIV.execute("KIV:alert", { type: "warning", msg: `${missed} ${t("Kiv Missed Then")}` });
    return;
  }
}
