/*
 * Offers a button that leads from the neighbour view back to the default one. In other views it
 * renders nothing, so a page can include it without a check of its own.
 */
import {
  backToDefaultView,
  NEIGHBOUR_VIEW,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";

export function BackToDefaultViewButton() {
  const showsNeighbours = useAvailabilities((state) => state.currentAvailabilitiesView === NEIGHBOUR_VIEW);
  const goBack = useStoreAction(backToDefaultView);
  if (!showsNeighbours) return null;
  return (
    <div className="qv-search-again">
      <button type="button" className="qv-button qv-button--primary" onClick={() => goBack()}>
        {t("Kiv Neighbour Slots Back Button")}
      </button>
    </div>
  );
}
