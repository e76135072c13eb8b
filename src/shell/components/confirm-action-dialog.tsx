/*
 * Asks the user to confirm an action and leaves the outcome to the parent. The component keeps no
 * open or loading state: a click only calls the parent's callback, so the parent has to change
 * `open` and `loaderActive` itself.
 */
import { useId } from "react";
import { UiButton, UiDialog } from "../../kit/index.ts";
import { sanitizeHtml } from "../../kit/sanitize-html.ts";

interface ConfirmActionDialogProps {
  open: boolean;
  title?: string;
  /** HTML. */
  description?: string;
  confirmButtonLabel: string;
  confirmAction: () => void;
  /** Without this label, there is no cancel button. */
  cancelButtonLabel?: string;
  /**
   * Needed together with `cancelButtonLabel`, because the cancel button does nothing else when
   * clicked.
   */
  cancelAction?: () => void;
  /**
   * While true, the cancel button is disabled, so the user cannot back out of an action that is
   * already running.
   */
  loaderActive?: boolean;
}

/** Can be closed only with its buttons, so the user has to answer. */
export function ConfirmActionDialog(props: ConfirmActionDialogProps) {
  const { open, title, description, cancelButtonLabel, loaderActive = false } = props;
  // Ties the description to the dialog, with a different id for each dialog on the page. It is
  // passed on only if there is a description, since otherwise no element carries it.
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
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
      {description && <div id={textId} dangerouslySetInnerHTML={sanitizeHtml(description)} />}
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
