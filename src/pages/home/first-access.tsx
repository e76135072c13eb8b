/*
 * Shows the welcome text and remembers that it was accepted. `accept` writes a timestamp under the
 * same key that `isFirstAccessAccepted` reads, and there only its presence counts, not the time.
 * Afterwards the user goes to the configured page, or to `home` if none is set.
 */
import type { Kiv } from "../../core/kiv.ts";
import { getPageGlobals } from "../../core/start/globals.ts";
import { createKitView, UiText, useKiv } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import { getTimestamp } from "../../utilities/clock.ts";

const FIRST_ACCESS_STORAGE_KEY = "firstAccessApp";

export const isFirstAccessAccepted = (KIV: Kiv): boolean =>
  Boolean(KIV.permanentLocalStorage.get(FIRST_ACCESS_STORAGE_KEY));

export const getPageAfterFirstAccess = (): string => getPageGlobals().customerConfig?.firstAccessAppRedirect || "";

/** Welcome text that the user must accept once on each device. */
function FirstAccess() {
  const KIV = useKiv();
  const accept = () => {
    // Stored before the page changes, so that a check made while the next page opens already finds
    // the acceptance.
    KIV.permanentLocalStorage.set(FIRST_ACCESS_STORAGE_KEY, getTimestamp());
    KIV.changePage(getPageAfterFirstAccess() || "home");
  };
  return (
    <div className="qv-card qv-card--narrow qv-stack">
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      <UiText size="medium" isClinicText dangerouslySetInnerHTML={t("App Intro Custom Description")} />
      <button type="button" id="accept_first_access" className="qv-button qv-button--primary" onClick={accept}>
        {t("Access")}
      </button>
    </div>
  );
}

export const createFirstAccessView = (KIV: Kiv) => createKitView(KIV, <FirstAccess />);
