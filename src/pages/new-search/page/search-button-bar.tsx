import { useState } from "react";
import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import { UiButton } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { chosenTitles } from "../criteria/titles.ts";
import { deferredButtonState, type PrescriptionFlow, searchButtonEnabled } from "../criteria/wizard.ts";
import { requestDeferred, wishesForClinic } from "../deferred/request.ts";
import { useSearch, useSearchState } from "../store/context.ts";
import { availabilitiesRoute } from "../store/route.ts";

/** What the answers lead to: free times, or a request that the clinic answers. */
export function SearchButtonBar({ prescriptionFlow }: { prescriptionFlow: PrescriptionFlow }) {
  const search = useSearch();
  const { KIV } = search;
  const criteria = useSearchState((state) => state.criteria);
  const multipleCart = useSearchState((state) => state.multipleCart);
  const isFormOpen =
    useSearchState((state) => state.ui.prescriptionFormOpen) || prescriptionFlow.isInsuranceNRESelected;
  const isPatientMissing = useSearchState(() => search.isWaitingForPatient());
  if (isFormOpen || isPatientMissing) return null;

  const deferred = deferredButtonState(criteria, KIV.isLoggedIn());
  const showFreeTimes = () => {
    AnalyticsSender.send(analyticsEvents.SEARCH_STARTED, chosenTitles(search.getState()));
    KIV.changePage("availabilities", availabilitiesRoute(search));
  };
  return (
    <div className="new-search__actions">
      {deferred.showDeferredButton ? (
        // A new choice is a new request.
        <DeferredButton
          key={JSON.stringify(chosenTitles({ criteria, multipleCart }))}
          label={deferred.deferredButtonLabel}
          readFromInsurance={deferred.readFromInsurance}
        />
      ) : (
        <UiButton
          width="100%"
          disabled={!searchButtonEnabled(criteria, multipleCart, deferred.notBookable)}
          onClick={showFreeTimes}
          e2eid="search-confirm-btn"
        >
          {t("Search: see free times")}
        </UiButton>
      )}
    </div>
  );
}

/** Once the clinic has the request, it is not sent again for the same choice. */
function DeferredButton({ label, readFromInsurance }: { label: string; readFromInsurance: boolean }) {
  const search = useSearch();
  const [state, setState] = useState<"ready" | "sending" | "sent">("ready");
  // Known before the tap: a browser lets the clinic's own form open only right after one.
  const [wishes] = useState(() => wishesForClinic(search));
  const send = async () => {
    setState("sending");
    setState((await requestDeferred(search, readFromInsurance, await wishes)) ? "sent" : "ready");
  };
  return (
    <UiButton
      width="100%"
      loading={state === "sending"}
      disabled={state === "sent"}
      onClick={() => void send()}
      e2eid="search-deferred-btn"
    >
      {label}
    </UiButton>
  );
}
