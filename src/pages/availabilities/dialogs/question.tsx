import { type ReactNode, useId } from "react";
import { UiButton, UiDialog, useKiv } from "../../../kit/index.ts";
import { ContentDialog } from "../../../shell/components/index.ts";

export interface Answer {
  text: string;
  onClick: () => void;
  isPrimary?: boolean;
}

interface QuestionProps {
  title?: string;
  /** What screen readers call the dialog when it has no title. */
  label?: string;
  children: ReactNode;
  answers: readonly Answer[];
  /** The primary answer is being carried out: none can be given now. */
  isWorking?: boolean;
}

/** A dialog that only its answers close. */
export function Question({ title, label, children, answers, isWorking }: QuestionProps) {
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
            disabled={isWorking}
            loading={isWorking && isPrimary}
            onClick={onClick}
          >
            {text}
          </UiButton>
        ))}
      </UiDialog.Footer>
    </ContentDialog>
  );
}
