import { t } from "../../translations/translator.ts";
import type { Kiv } from "../kiv.ts";
import { getResponseItems, type Id, type ResponseEnvelope, type ResponseList } from "../platform-data.ts";
import type { RequestData, RequestOptions } from "./request-types.ts";

/**
 * Fetches the current state of appointments without using the cache. By default, the request runs in the background, and
 * the responses can contain exceptions. Returns undefined for requests that reject.
 *
 * Reads them from the same lists as the pages, because platforms need not send a single appointment outside a payment.
 * A patient's list contains all appointments, also those of relatives. Staff can search for one appointment.
 */
export async function fetchFromReservationLists<Fields extends { resid?: Id | null }>(
  KIV: Kiv,
  resids: readonly Id[],
  options: RequestOptions = { background: true },
): Promise<(ResponseEnvelope<Fields> | undefined)[]> {
  const fetchList = (querystring: RequestData) =>
    KIV.ajaxRest<ResponseList<Fields>>({
      searchPath: "reservations",
      querystring,
      ajax: { options: { method: "GET", nocache: 1 } },
      ...options,
    }).catch(() => undefined);
  const fetchPatientList = (userid?: Id) => fetchList({ userid, pastRes: true, pager_limit: 0 });
  const familyList = KIV.isAdminLoggedIn() ? undefined : fetchPatientList(KIV.getLoggedUserId());
  return Promise.all(
    resids.map(async (resid) => {
      const findReservation = (list: Awaited<ReturnType<typeof fetchList>>) =>
        getResponseItems(list?.return).find((item) => String(item.resid) === String(resid));
      const response = await (familyList ?? fetchList({ resid }));
      // Returns an error unchanged, because the response check finds the sender of a request by this object.
      if (response?.result !== "OK") return response as ResponseEnvelope<Fields> | undefined;
      let reservation = findReservation(response);
      // Searches the lists of relatives, too, because a portal may have a separate list for each person.
      const relatives = !reservation && KIV.config.isPortalInstance() ? KIV.getLoggedUserData()?.parents : undefined;
      for (const userid of Object.keys(relatives ?? {}))
        reservation ??= findReservation(await fetchPatientList(userid));
      return reservation
        ? { result: "OK", return: reservation }
        : { result: "ERROR", msg: t("Reservation Not Available") };
    }),
  );
}
