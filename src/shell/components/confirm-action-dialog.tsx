import { useId } from "react";
import { UiButton, UiDialog } from "../../kit/index.ts";
import { safeMarkup } from "../../kit/markup.ts";

interface ConfirmActionDialogProps {
  open: boolean;
  title?: string;
  /** Markup. */
  description?: string;
  confirmButtonLabel: string;
  confirmAction: () => void;
  /** Without it there is no cancel button. */
  cancelButtonLabel?: string;
  cancelAction?: () => void;
  loaderActive?: boolean;
}

/** A question that has to be answered: only its buttons close it, and only when the caller lets them. */
export function ConfirmActionDialog(props: ConfirmActionDialogProps) {
  const { open, title, description, cancelButtonLabel, loaderActive = false } = props;
  const textId = useId();
  return (
    <UiDialog
      open={open}
      title={title}
      describedBy={description && textId}
      closeButton={false}
      outClick={false}
      e2eid="document-delete-dialog"
    >
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup */}
      {description && <div id={textId} dangerouslySetInnerHTML={safeMarkup(description)} />}
      <UiDialog.Footer>
        {cancelButtonLabel && (
          <UiButton
            type="light"
            disabled={loaderActive}
            onClick={props.cancelAction}
            e2eid="document-delete-cancel-btn"
          >
            {cancelButtonLabel}
          </UiButton>
        )}
        <UiButton loading={loaderActive} onClick={props.confirmAction} e2eid="document-delete-confirm-btn">
          {props.confirmButtonLabel}
        </UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}
