import { t } from "../../translations/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiDialog } from "./dialog.tsx";

interface UiConfirmDialogProps {
  open?: boolean;
  /** The question to the user. */
  label?: string;
  loading?: boolean;
  onConfirm?: () => void;
  confirmLabel?: string;
  /** Without this callback, there is no cancel button. */
  onCancel?: () => void;
  cancelLabel?: string;
}

/** Can be closed only with its buttons, so the user has to answer. */
export const UiConfirmDialog = (props: UiConfirmDialogProps) => (
  <UiDialog open={props.open} label={props.label} closeButton={false} outClick={false}>
    <UiDialog.Content>{props.label}</UiDialog.Content>
    <UiDialog.Footer>
      {props.onCancel && (
        <UiButton type="light" disabled={props.loading} onClick={props.onCancel}>
          {props.cancelLabel ?? t("Cancel")}
        </UiButton>
      )}
      <UiButton loading={props.loading} onClick={props.onConfirm}>
        {props.confirmLabel ?? t("Confirm")}
      </UiButton>
    </UiDialog.Footer>
  </UiDialog>
);
