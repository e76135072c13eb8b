import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../translations/translator.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";

/**
 * Checks whether the service, doctor and location of a search still exist, because a link may be outdated. Shows a
 * message about the first missing one, and removes it from the next search.
 */
export async function removeUnavailableCriteria(KIV: Kiv): Promise<void> {
  const app = KIV.AvailabilitiesApp;
  const { searchObject: search, store } = app;
  const checkedCriteria = [
    ["activityid", "activityTitle", "activity:entities:new", t("Kiv Service Missed")],
    ["resourceid", "resourceName", "resource:entities:new", t("Kiv Doctor Missed")],
    ["areaid", "areaTitle", "area:entities:new", t("Kiv Place Missed")],
  ] as const;
  for (const [field, title, requestName, message] of checkedCriteria) {
    const id = search?.get(field);
    if (realEmpty(id) || (Array.isArray(id) && id.length > 1)) continue;
    const list = KIV.request(requestName);
    const response = await list.fetch(KIV, { querystring: { [field]: id }, background: true }).catch(KIV.log);
    if (app.store !== store) return;
    if (response?.result !== "OK" || list.length > 0) continue;
    search?.set({ [field]: "", [title]: "" });
    KIV.execute("KIV:alert", { type: "warning", msg: `${message} ${t("Kiv Missed Then")}` });
    return;
  }
}
