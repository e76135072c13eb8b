import { UiDialog } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";

/** Tells the user that the device's position is not available, after a click on "near me". */
export function PositionUnavailableDialog() {
  const { dispatch } = useSearch();
  const isOpen = useSearchState((state) => state.ui.areaPositionDialogOpen);
  const close = () => dispatch({ type: "UI_AREA_POSITION_DIALOG_VISIBILITY", state: false });
  return (
    <UiDialog open={isOpen} title={t("KIV Access Position Denied Title")} onClose={close}>
      {t("KIV Access Position Denied Description")}
    </UiDialog>
  );
}
