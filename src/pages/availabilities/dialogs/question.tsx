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
  /** What screen readers call the dialog. */
  label: string;
  children: ReactNode;
  answers: readonly Answer[];
  fullScreen?: boolean;
  /** Stands before the answers. */
  status?: ReactNode;
}

/** A dialog that only its answers close. */
export function Question({ label, children, answers, fullScreen, status }: QuestionProps) {
  const KIV = useKiv();
  return (
    <ContentDialog KIV={KIV} open showCloseButton={false} disableBackdropClick fullScreen={fullScreen} label={label}>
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
