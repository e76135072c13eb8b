import type { Kiv } from "../kiv.ts";
import type { PortalInstance } from "../navigation/page-loader.ts";
import { StorageAdaptor } from "../storage/storage-adaptor.ts";
import { parseStoredRecord, removeItem } from "../storage/web-storage.ts";

/** URL parameters that have nothing to do with a certain page or service, such as the language. */
const CENTRE_INDEPENDENT_PARAMETER_PATTERN =
  /^(dbName|lang|parent_location|kivLauncher|forceMobileApp|mobileapp|forceLog|oauthSession|utm_\w+|[fg]clid)$/;

/**
 * Whether the URL is meant for one centre, because it names the centre, a page or a service. The search page without
 * criteria and parameters such as the language are the same for all centres.
 */
function isUrlForOneCentre(KIV: Kiv): boolean {
  const isCentre = KIV.portalInstances.some(({ instance }) => instance === KIV.querystring.dbName);
  const specificParameters = Object.keys(KIV.querystring).filter(
    (name) => !CENTRE_INDEPENDENT_PARAMETER_PATTERN.test(name),
  );
  return isCentre || specificParameters.length > 0 || !["", "#search"].includes(window.location.hash);
}

/**
 * Opens the centre that the user has chosen on an earlier visit, and returns true. Returns false if the URL is meant
 * for one centre, or if the chosen centre does not exist any more.
 */
export function redirectToSelectedInstance(KIV: Kiv, stored: string): boolean {
  const chosenCentre = parseStoredRecord(stored) as PortalInstance | undefined;
  if (chosenCentre && KIV.portalInstances.some(({ instance }) => instance === chosenCentre.instance)) {
    if (isUrlForOneCentre(KIV)) return false;
    KIV.goToSelectedInstance(chosenCentre);
    return true;
  }
  removeItem("localStorage", "selectedInstance");
  if (KIV.config.isInIFrame()) StorageAdaptor.removeItem("selectedInstance").catch(KIV.log);
  return false;
}
