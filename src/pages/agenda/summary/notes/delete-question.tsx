/*
 * Puts the question whether a note shall really go and leaves what follows to the caller:
 * `onDelete` runs on yes, `onKeep` on no, and nothing about being open is kept here.
 */
import { t } from "../../../../phrases/translator.ts";
import { ConfirmActionDialog } from "../../../../shell/components/index.ts";

interface DeleteNoteQuestionProps {
  open: boolean;
  onDelete: () => void;
  onKeep: () => void;
}

export const DeleteNoteQuestion = ({ open, onDelete, onKeep }: DeleteNoteQuestionProps) => (
  <ConfirmActionDialog
    open={open}
    title={t("KIV Delete Note Dialog Title")}
    description={t("KIV Delete Note Dialog Description")}
    confirmButtonLabel={t("KIV Delete Note Dialog Confirm Label")}
    confirmAction={onDelete}
    cancelButtonLabel={t("KIV Delete Note Dialog Cancel Label")}
    cancelAction={onKeep}
  />
);
