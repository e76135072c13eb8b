import type { Kiv } from "../../core/kiv.ts";
import { pageGlobals } from "../../core/start/globals.ts";
import { kitView, UiText, useKiv } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { getTimestamp } from "../../utilities/clock.ts";

const ACCEPTED = "firstAccessApp";

export const isFirstAccessAccepted = (KIV: Kiv): boolean => Boolean(KIV.permanentLocalStorage.get(ACCEPTED));

export const pageAfterFirstAccess = (): string => pageGlobals().customerConfig?.firstAccessAppRedirect || "";

/** A text of welcome that a person accepts once on each device. */
function FirstAccess() {
  const KIV = useKiv();
  const accept = () => {
    KIV.permanentLocalStorage.set(ACCEPTED, getTimestamp());
    KIV.changePage(pageAfterFirstAccess() || "home");
  };
  return (
    <div className="qv-card qv-card--narrow qv-stack">
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      <UiText size="medium" dangerouslySetInnerHTML={t("App Intro Custom Description")} />
      <button type="button" id="accept_first_access" className="qv-button qv-button--primary" onClick={accept}>
        {t("Access")}
      </button>
    </div>
  );
}

export const firstAccessView = (KIV: Kiv) => kitView(KIV, <FirstAccess />);
