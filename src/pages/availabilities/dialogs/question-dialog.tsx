import { type ReactNode, useId } from "react";
import { UiButton, UiDialog, useKiv } from "../../../kit/index.ts";
import { ContentDialog } from "../../../shell/components/index.ts";

export interface DialogAnswer {
  text: string;
  onClick: () => void;
  isPrimary?: boolean;
}

interface QuestionDialogProps {
  title?: string;
  /** The accessible name of a dialog without a title. */
  label?: string;
  children: ReactNode;
  answers: readonly DialogAnswer[];
  /** True while the primary answer is being processed. The buttons are disabled in the meantime. */
  isPrimaryLoading?: boolean;
}

/** A dialog that can be closed only by choosing an answer. */
export function QuestionDialog({ title, label, children, answers, isPrimaryLoading }: QuestionDialogProps) {
  const KIV = useKiv();
  const textId = useId();
  return (
    <ContentDialog
      KIV={KIV}
      open
      showCloseButton={false}
      disableBackdropClick
      title={title}
      label={label}
      describedBy={title && textId}
    >
      <div id={textId} className="qv-slot-question">
        {children}
      </div>
      <UiDialog.Footer>
        {answers.map(({ text, onClick, isPrimary }) => (
          <UiButton
            key={text}
            type={isPrimary ? "solid" : "light"}
            disabled={isPrimaryLoading}
            loading={isPrimaryLoading && isPrimary}
            onClick={onClick}
          >
            {text}
          </UiButton>
        ))}
      </UiDialog.Footer>
    </ContentDialog>
  );
}
