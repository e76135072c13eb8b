/*
 * Lays out the search page and starts fetching its lists. The prescription state is derived here
 * once per render and given to both the wizard and the button bar, so the two cannot disagree
 * about it.
 */
import { useEffect } from "react";
import { isSearchWithPrescription } from "../../../scheduling/search-insurance.ts";
import { t } from "../../../translations/translator.ts";
import { derivePrescriptionFlow } from "../criteria/wizard-state.ts";
import { startFetchingLists } from "../store/fetch-lists.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";
import { PositionUnavailableDialog } from "./position-unavailable-dialog.tsx";
import { SearchButtonBar } from "./search-button-bar.tsx";
import { SearchWizard } from "./search-wizard.tsx";
import "./search-page.css";

export function SearchPage() {
  const search = useSearch();
  const criteria = useSearchState((state) => state.criteria);
  const { KIV, searchObject, settings } = search;
  // A search without a code yields "" here, not the text "undefined".
  const code = String(searchObject.get("prescription_code") ?? "");
  // Does not ask for a prescription's code if the search already belongs to a prescription.
  const canEnterPrescription = settings.searchesByPrescription && !isSearchWithPrescription(KIV, searchObject.toJSON());
  const prescriptionFlow = derivePrescriptionFlow(criteria, code, canEnterPrescription);
  // Whatever startFetchingLists returns becomes the effect's cleanup, and the effect runs again
  // when the search object is replaced.
  useEffect(() => startFetchingLists(search), [search]);
  return (
    <div className="new-search">
      <h1>{t("App Title Searching")}</h1>
      <SearchWizard prescriptionFlow={prescriptionFlow} />
      <SearchButtonBar prescriptionFlow={prescriptionFlow} />
      <PositionUnavailableDialog />
    </div>
  );
}
