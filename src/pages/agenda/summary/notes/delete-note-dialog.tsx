/*
 * Asks the user to confirm the deletion of a note. It holds no state: `open` decides whether it
 * shows, and both answers go straight to the parent's callbacks, which do the rest.
 */
import { ConfirmActionDialog } from "../../../../shell/components/index.ts";
import { t } from "../../../../translations/translator.ts";

interface DeleteNoteDialogProps {
  open: boolean;
  onDelete: () => void;
  onCancel: () => void;
}

export const DeleteNoteDialog = ({ open, onDelete, onCancel }: DeleteNoteDialogProps) => (
  <ConfirmActionDialog
    open={open}
    title={t("KIV Delete Note Dialog Title")}
    description={t("KIV Delete Note Dialog Description")}
    confirmButtonLabel={t("KIV Delete Note Dialog Confirm Label")}
    confirmAction={onDelete}
    cancelButtonLabel={t("KIV Delete Note Dialog Cancel Label")}
    cancelAction={onCancel}
  />
);
