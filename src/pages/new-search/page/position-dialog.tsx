import { UiDialog } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { useSearch, useSearchState } from "../store/context.ts";

/** After "near me" on a device that cannot or may not tell where it is. */
export function PositionDialog() {
  const { dispatch } = useSearch();
  const isOpen = useSearchState((state) => state.ui.areaPositionDialogOpen);
  const close = () => dispatch({ type: "UI_AREA_POSITION_DIALOG_VISIBILITY", state: false });
  return (
    <UiDialog open={isOpen} title={t("KIV Access Position Denied Title")} onClose={close}>
      {t("KIV Access Position Denied Description")}
    </UiDialog>
  );
}
