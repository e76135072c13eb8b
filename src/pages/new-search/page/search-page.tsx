import { useEffect } from "react";
import { t } from "../../../phrases/translator.ts";
import { isPrescribed } from "../../../visit/payer.ts";
import { derivePrescriptionFlow } from "../criteria/wizard.ts";
import { useSearch, useSearchState } from "../store/context.ts";
import { keepListsFilled } from "../store/fetching.ts";
import { PositionDialog } from "./position-dialog.tsx";
import { SearchButtonBar } from "./search-button-bar.tsx";
import { SearchWizard } from "./search-wizard.tsx";
import "./search-page.css";

export function SearchPage() {
  const search = useSearch();
  const criteria = useSearchState((state) => state.criteria);
  const { KIV, searchObject, settings } = search;
  const code = String(searchObject.get("prescription_code") ?? "");
  // Whoever has chosen the service from a prescription is not asked for its codes.
  const isAsked = settings.searchesByPrescription && !isPrescribed(KIV, searchObject.toJSON());
  const prescriptionFlow = derivePrescriptionFlow(criteria, code, isAsked);
  useEffect(() => keepListsFilled(search), [search]);
  return (
    <div className="new-search">
      <h1>{t("App Title Searching")}</h1>
      <SearchWizard prescriptionFlow={prescriptionFlow} />
      <SearchButtonBar prescriptionFlow={prescriptionFlow} />
      <PositionDialog />
    </div>
  );
}
