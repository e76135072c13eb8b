import { t } from "../../../phrases/translator.ts";
import { backToDefaultView, NEIGHBOUR_VIEW, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";

export function BackToDefaultViewButton() {
  const isElsewhere = useAvailabilities((state) => state.currentAvailabilitiesView === NEIGHBOUR_VIEW);
  const goBack = useStoreAction(backToDefaultView);
  if (!isElsewhere) return null;
  return (
    <div className="qv-search-again">
      <button type="button" className="qv-button qv-button--primary" onClick={() => goBack()}>
        {t("Kiv Neighbour Slots Back Button")}
      </button>
    </div>
  );
}
