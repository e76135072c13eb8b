/*
 * Chooses between the loading screen, the booking page and the request page, all from the store.
 * The kind of page is a separate function of KIV and state, without hooks, so it can be evaluated
 * outside a component.
 */
import { isFree } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { type AvailabilitiesState, useAvailabilities } from "../../../visit/store/index.ts";
import { SummaryLoadingAdvertising } from "./loading-advertising.tsx";
import { SummaryPage, UntrustedSummaryPage } from "./pages.tsx";
import "./summary.css";

/** Clinics that let everybody book want to hear first from patients whom they don't trust, unless those pay online. */
export function pageKind(KIV: Kiv, state: AvailabilitiesState): "PAGE_SUMMARY" | "PAGE_UNTRUSTED" {
  const { isMultiple, selectedAvailabilities } = state;
  const [slot] = selectedAvailabilities;
  // Several services together never count as payable here. For one slot, payment_required 0 or a
  // free price is enough to rule payment out.
  const canPay = !isMultiple && wholeNumber(slot?.payment_required) !== 0 && !isFree(slot?.activityPrice);
  const mayOnlyAsk =
    !KIV.isAdminLoggedIn() && !KIV.isUserTrusted() && KIV.config.isSettingOn("allowBooking") && !canPay;
  return mayOnlyAsk ? "PAGE_UNTRUSTED" : "PAGE_SUMMARY";
}

/**
 * Both selectors run before the loading check, since hooks may not follow a conditional return.
 */
export function SummaryRoot() {
  const KIV = useKiv();
  const isLoading = useAvailabilities((state) => state.loader);
  const kind = useAvailabilities((state) => pageKind(KIV, state));
  if (isLoading) return <SummaryLoadingAdvertising />;
  return kind === "PAGE_UNTRUSTED" ? <UntrustedSummaryPage /> : <SummaryPage />;
}
