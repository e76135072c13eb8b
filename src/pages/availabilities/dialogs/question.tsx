import type { ReactNode } from "react";
import { UiDialog, useKiv } from "../../../kit/index.ts";
import { SimpleButton } from "../../../kit/page-inputs/page-inputs.tsx";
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
  /** Stands before the answers. */
  status?: ReactNode;
}

/** A dialog that only its answers close. */
export function Question({ title, label, children, answers, status }: QuestionProps) {
  const KIV = useKiv();
  return (
    <ContentDialog KIV={KIV} open showCloseButton={false} disableBackdropClick title={title} label={label}>
      <div className="qv-slot-question">{children}</div>
      <UiDialog.Footer>
        {status}
        {answers.map(({ text, onClick, isPrimary }) => (
          <SimpleButton
            key={text}
            text={text}
            _class={isPrimary ? "qv-button--primary" : "qv-button--secondary"}
            onClick={onClick}
          />
        ))}
      </UiDialog.Footer>
    </ContentDialog>
  );
}
