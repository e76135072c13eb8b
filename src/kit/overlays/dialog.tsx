import type { CSSProperties, ReactNode, Ref } from "react";
import { lazySanitizedMarkup } from "../display/text.tsx";
import { createLazyComponentLoader } from "../lazy-component.ts";
import { useLazyComponent } from "../use-lazy-component.ts";

const lazyModalDialog = createLazyComponentLoader(async () => {
  // Also loads the component that shows HTML. Otherwise screen readers would find an empty dialog.
  const [{ ModalDialog }] = await Promise.all([import("./modal-dialog.tsx"), lazySanitizedMarkup.load()]);
  return ModalDialog;
});

export interface UiDialogProps {
  open?: boolean;
  children?: ReactNode;
  title?: string;
  /** Accessible name of a dialog that has no title. */
  label?: string;
  /** Id of the content that screen readers read together with the dialog's name, for example the text of a question. */
  describedBy?: string;
  closeButton?: boolean;
  /**
   * Called by the close button, the backdrop, Escape and a phone's back button, and if the dialog's code cannot be
   * loaded. The dialog stays open until the caller sets `open` to false.
   */
  onClose?: () => void;
  outClick?: boolean;
  fullScreen?: boolean;
  /** The content has its own scroll bar, so that the title stays visible. */
  hasScrollingContent?: boolean;
  maxHeight?: string;
  customStyle?: CSSProperties;
  overflow?: boolean;
  titleAnchorEl?: Ref<HTMLDivElement>;
  e2eid?: string;
}

export function UiDialog(props: UiDialogProps) {
  const DialogFrame = useLazyComponent(lazyModalDialog, props.open ?? false, props.onClose);
  return DialogFrame && <DialogFrame {...props} />;
}

interface DialogContentProps {
  id?: string;
  /**
   * For content that is loaded after the dialog has opened, so that screen readers announce it. Has no effect without
   * `id`.
   */
  shouldAnnounceChanges?: boolean;
  children?: ReactNode;
}

UiDialog.Content = ({ id, shouldAnnounceChanges, children }: DialogContentProps) =>
  id ? (
    <div id={id} className="ui-dialog__text" aria-live={shouldAnnounceChanges ? "polite" : undefined}>
      {children}
    </div>
  ) : (
    children
  );
UiDialog.Footer = ({ children }: { children?: ReactNode }) => <div className="ui-dialog__footer">{children}</div>;
