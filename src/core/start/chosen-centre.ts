import type { Kiv } from "../kiv.ts";
import { StorageAdaptor } from "../memory/storage-adaptor.ts";
import { readRecord, removeItem } from "../memory/web-storage.ts";
import type { PortalInstance } from "../navigation/page-loader.ts";

/** Parameters that ask for no page and no service. */
const neutralParameters =
  /^(dbName|lang|parent_location|kivLauncher|forceMobileApp|mobileapp|forceLog|oauthSession|utm_\w+|[fg]clid)$/;

/**
 * A centre's own link leads to a page or names what is at this centre only; the rest says how the app is shown. The
 * search without an answer is the same at each.
 */
function isLinkOfCentre(KIV: Kiv): boolean {
  const isCentre = KIV.portalInstances.some(({ instance }) => instance === KIV.querystring.dbName);
  const asked = Object.keys(KIV.querystring).filter((name) => !neutralParameters.test(name));
  return isCentre || asked.length > 0 || !["", "#search"].includes(window.location.hash);
}

/** Leads to the centre that was chosen on an earlier visit, unless somebody asks for this one. */
export function movesToCentre(KIV: Kiv, stored: string): boolean {
  const chosen = readRecord(stored) as PortalInstance | undefined;
  if (chosen && KIV.portalInstances.some(({ instance }) => instance === chosen.instance)) {
    if (isLinkOfCentre(KIV)) return false;
    KIV.goToSelectedInstance(chosen);
    return true;
  }
  removeItem("localStorage", "selectedInstance");
  if (KIV.config.isInIFrame()) StorageAdaptor.removeItem("selectedInstance").catch(KIV.log);
  return false;
}
