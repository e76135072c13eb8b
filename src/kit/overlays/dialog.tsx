import type { CSSProperties, ReactNode, Ref } from "react";
import { markupLine } from "../display/text.tsx";
import { latePart } from "../late-part.ts";
import { useLatePart } from "../use-late-part.ts";

const dialogFrame = latePart(async () => {
  // A screen reader reads the text as the dialog opens.
  const [{ DialogFrame }] = await Promise.all([import("./dialog-frame.tsx"), markupLine.load()]);
  return DialogFrame;
});

export interface UiDialogProps {
  open?: boolean;
  children?: ReactNode;
  title?: string;
  /** Says what the dialog is for to screen readers when it has no title. */
  label?: string;
  /** Id of the content that screen readers tell with the name: what a question is about, before its answers. */
  describedBy?: string;
  closeButton?: boolean;
  /** Asked by the close mark, the backdrop and Escape; the dialog goes when the caller sets `open` to false. */
  onClose?: () => void;
  outClick?: boolean;
  fullScreen?: boolean;
  /** The content scrolls by itself in the room that the title leaves. */
  isFilled?: boolean;
  maxHeight?: string;
  customStyle?: CSSProperties;
  overflow?: boolean;
  titleAnchorEl?: Ref<HTMLDivElement>;
  e2eid?: string;
}

export function UiDialog(props: UiDialogProps) {
  const DialogFrame = useLatePart(dialogFrame, props.open ?? false, props.onClose);
  return DialogFrame && <DialogFrame {...props} />;
}

interface ContentProps {
  id?: string;
  /** Comes only once the dialog has opened, and is read out then. */
  isLate?: boolean;
  children?: ReactNode;
}

UiDialog.Content = ({ id, isLate, children }: ContentProps) =>
  id ? (
    <div id={id} className="ui-dialog__text" aria-live={isLate ? "polite" : undefined}>
      {children}
    </div>
  ) : (
    children
  );
UiDialog.Footer = ({ children }: { children?: ReactNode }) => <div className="ui-dialog__footer">{children}</div>;
