/*
 * Draws the header above the slot list, with action buttons first, then the titles, the insurance
 * and the limits of the search. The exported component asks the store whether an appointment is
 * being rescheduled and picks one of two cards. Each card passes its buttons as children to the
 * shared layout, which reads the titles from the store itself. Clicks go back as store actions or
 * as calls that get `KIV`.
 */
import type { ReactNode } from "react";
import { goBackToList } from "../../../core/navigation/return-route.ts";
import { UiBackButton, UiIcon, UiToggle, useKiv } from "../../../kit/index.ts";
import { isInsuranceFromLink } from "../../../scheduling/search-insurance.ts";
import {
  handleBackButton,
  isRescheduling,
  SPONSORED_FILTER_ENABLED,
  setToggle,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { copySearchLink } from "./copy-search-link.ts";
import { useIsMobileList } from "./mobile-list-context.ts";
import { RemoveLinkInsuranceButton } from "./remove-link-insurance-button.tsx";
import { SearchLimits } from "./search-limits.tsx";
import { MobileSearchTitles } from "./search-titles.tsx";

/**
 * Shows the titles of the search below the given buttons. Phones show only the titles, because the app's header has a
 * back button there.
 */
function OperatorHeaderLayout({ children }: { children: ReactNode }) {
  const header = useAvailabilities((state) => state.slots.header);
  const KIV = useKiv();
  if (useIsMobileList()) return <MobileSearchTitles header={header} />;
  // If `insurance_title` is empty, the whole insurance block is left out, and the button that
  // removes the link's insurance goes with it, even if `insuranceid` came from the link.
  const { typologyTitle, activityTitle, insurance_title, insuranceid } = header;
  return (
    <div className="qv-operator-header">
      <div className="qv-operator-header__actions">{children}</div>
      <div className="qv-search-titles__typology">{typologyTitle}</div>
      <h1 className="qv-search-titles__activity">{activityTitle}</h1>
      {!empty(insurance_title) && (
        <div>
          <span>{insurance_title}</span>
          {isInsuranceFromLink(KIV, insuranceid) && <RemoveLinkInsuranceButton />}
        </div>
      )}
      <SearchLimits />
    </div>
  );
}

function SponsoredResourcesToggle() {
  const { visible, enabled } = useAvailabilities((state) => state.sponsoredResources);
  const toggleSponsored = useStoreAction(setToggle);
  // The return must stay below the hooks, because React needs the same hooks in the same order on
  // each render, also while the toggle is hidden.
  if (!visible) return null;
  return (
    <div className="qv-operator-header__toggle">
      <UiToggle
        size="small"
        gap="micro"
        label={t("KIV Sponsored Resources Toggle Label")}
        enabled={enabled === SPONSORED_FILTER_ENABLED}
        onClick={() => toggleSponsored()}
      />
    </div>
  );
}

function OperatorHeaderCard() {
  const KIV = useKiv();
  const searchAgain = useStoreAction(handleBackButton);
  return (
    <OperatorHeaderLayout>
      <UiBackButton className="qv-customer-change-search" onClick={() => searchAgain()}>
        {t("Search Again")}
      </UiBackButton>
      <button type="button" className="qv-link" onClick={() => void copySearchLink(KIV)}>
        <UiIcon name="LinkSolid" size="medium" />
        {t("Kiv Copy Link")}
      </button>
      <SponsoredResourcesToggle />
    </OperatorHeaderLayout>
  );
}

function OperatorRescheduleHeaderCard() {
  // The button first tries `goBackToList`. A falsy result makes it fall back to `goToLastPage`, so
  // the result of the first call decides whether the second one runs.
  const KIV = useKiv();
  return (
    <OperatorHeaderLayout>
      <UiBackButton className="qv-customer-change-search" onClick={() => goBackToList(KIV) || KIV.goToLastPage()}>
        {t("Back")}
      </UiBackButton>
    </OperatorHeaderLayout>
  );
}

export function OperatorHeader() {
  const isRescheduled = useAvailabilities(isRescheduling);
  return isRescheduled ? <OperatorRescheduleHeaderCard /> : <OperatorHeaderCard />;
}
