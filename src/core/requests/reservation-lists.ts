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
  const familyList = KIV.isAdminLoggedIn()
    ? undefined
    : fetchList({ userid: KIV.getLoggedUserId(), pastRes: true, pager_limit: 0 });
  return Promise.all(
    resids.map(async (resid) => {
      const response = await (familyList ?? fetchList({ resid }));
      // Returns an error unchanged, because the response check finds the sender of a request by this object.
      if (response?.result !== "OK") return response as ResponseEnvelope<Fields> | undefined;
      const reservation = getResponseItems(response.return).find((item) => String(item.resid) === String(resid));
      return reservation
        ? { result: "OK", return: reservation }
        : { result: "ERROR", msg: t("Reservation Not Available") };
    }),
  );
}
