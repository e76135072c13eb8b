import { useState } from "react";
import { ANALYTICS_EVENTS, AnalyticsSender } from "../../../core/device/analytics.ts";
import { UiButton } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { getSelectedTitles } from "../criteria/selected-titles.ts";
import { deferredButtonState, type PrescriptionFlow, searchButtonEnabled } from "../criteria/wizard-state.ts";
import { fetchHiddenSelections, sendDeferredRequest } from "../deferred/request-from-search.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";
import { getAvailabilitiesRoute } from "../store/search-route.ts";

/** Shows the button that opens the free slots, or the one that sends a request to the clinic. */
export function SearchButtonBar({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const search = useSearch();
  const { KIV } = search;
  const criteria = useSearchState((state) => state.criteria);
  const multipleCart = useSearchState((state) => state.multipleCart);
  const isFormOpen =
    useSearchState((state) => state.ui.prescriptionFormOpen) || prescriptionFlow.isInsuranceNRESelected;
  const isPatientMissing = useSearchState(() => search.isWaitingForPatient());
  if (isFormOpen || isPatientMissing) return null;

  const buttonState = deferredButtonState(criteria, KIV.isLoggedIn());
  const openSlotList = () => {
    AnalyticsSender.send(ANALYTICS_EVENTS.SEARCH_STARTED, getSelectedTitles(search.getState()));
    KIV.changePage("availabilities", getAvailabilitiesRoute(search));
  };
  return (
    <div className="new-search__actions">
      {buttonState.showDeferredButton ? (
        // Resets the button when a selection changes, because that is a new request.
        <SendDeferredRequestButton
          key={JSON.stringify(getSelectedTitles({ criteria, multipleCart }))}
          label={buttonState.deferredButtonLabel}
          readFromInsurance={buttonState.readFromInsurance}
        />
      ) : (
        <UiButton
          width="100%"
          disabled={!searchButtonEnabled(criteria, multipleCart, buttonState.notBookable)}
          onClick={openSlotList}
          e2eid="search-confirm-btn"
        >
          {t("Search: see free times")}
        </UiButton>
      )}
    </div>
  );
}

/** Sends the request. The button stays disabled after the request was sent. */
function SendDeferredRequestButton({ label, readFromInsurance }: { label: string; readFromInsurance: boolean }) {
  const search = useSearch();
  const [state, setState] = useState<"ready" | "sending" | "sent">("ready");
  // Starts fetching before the click. Browsers block the clinic's form unless it opens right after a click.
  const [hiddenSelections] = useState(() => fetchHiddenSelections(search));
  const sendRequest = async () => {
    setState("sending");
    setState((await sendDeferredRequest(search, readFromInsurance, await hiddenSelections)) ? "sent" : "ready");
  };
  return (
    <UiButton
      width="100%"
      loading={state === "sending"}
      disabled={state === "sent"}
      onClick={() => void sendRequest()}
      e2eid="search-deferred-btn"
    >
      {label}
    </UiButton>
  );
}
