/*
 * Picks one of three screens: adverts while the store's loader flag is set, otherwise the request
 * page or the booking page. getPageKind holds the rule for the last two and uses no hooks, which
 * lets the tests call it with a plain state.
 */
import { isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { type AvailabilitiesState, useAvailabilities } from "../../../scheduling/store/index.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { SummaryLoadingAdvertising } from "./loading-advertising.tsx";
import { SummaryPage, UntrustedSummaryPage } from "./summary-pages.tsx";
import "./summary.css";

/** Patients whom the clinic does not trust can only send a request, unless they can pay online. */
export function getPageKind(KIV: Kiv, state: AvailabilitiesState): "PAGE_SUMMARY" | "PAGE_UNTRUSTED" {
  const { isMultiple, selectedAvailabilities } = state;
  const [slot] = selectedAvailabilities;
  // Paying online needs a single slot, a payment_required other than 0 and a price. A slot with
  // payment_required 2 but no price therefore still leads to a request.
  const canPay = !isMultiple && toInteger(slot?.payment_required) !== 0 && !isZeroOrMissingPrice(slot?.activityPrice);
  const mustRequest =
    !KIV.isAdminLoggedIn() && !KIV.isUserTrusted() && KIV.config.isSettingOn("allowBooking") && !canPay;
  return mustRequest ? "PAGE_UNTRUSTED" : "PAGE_SUMMARY";
}

export function SummaryRoot() {
  const KIV = useKiv();
  const isLoading = useAvailabilities((state) => state.loader);
  const pageKind = useAvailabilities((state) => getPageKind(KIV, state));
  if (isLoading) return <SummaryLoadingAdvertising />;
  return pageKind === "PAGE_UNTRUSTED" ? <UntrustedSummaryPage /> : <SummaryPage />;
}
