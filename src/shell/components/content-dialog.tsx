import { type ReactNode, useEffect, useRef } from "react";
import { appConstants } from "../../core/app-constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import { UiDialog } from "../../kit/index.ts";

interface ContentDialogProps {
  KIV: Kiv;
  open: boolean;
  children?: ReactNode;
  title?: string;
  /** Accessible name of a dialog that has no title. */
  label?: string;
  /** Id of the element whose text screen readers read after the dialog's name. */
  describedBy?: string;
  fullScreen?: boolean;
  showCloseButton?: boolean;
  disableBackdropClick?: boolean;
  onClose?: () => void;
  /** Called after the dialog has faded out. */
  onExited?: () => void;
  /** "visible" lets open lists extend beyond the dialog's edge. */
  dialogOverflowProp?: string;
  /** False removes the margins, title and close button. */
  showFullClasses?: boolean;
  /** Largest height in pixels, for the default text size. */
  customMaxHeight?: number;
}

const DIALOG_FADE_MS = 300;

export function ContentDialog(props: ContentDialogProps) {
  const { KIV, open, children, fullScreen = false, showFullClasses = true, onClose } = props;
  // Converts pixels to rem, so that the dialog grows with the text size.
  const maxHeight = `${(props.customMaxHeight ?? appConstants.DIALOG_MAX_HEIGHT) / 16}rem`;
  useHideLauncherCloseButton(KIV, open && fullScreen);
  useCallAfterFadeOut(open, props.onExited);
  const frameless = { padding: 0, maxWidth: fullScreen ? "none" : "100%", maxHeight: fullScreen ? "none" : maxHeight };
  return (
    <UiDialog
      open={open}
      title={showFullClasses ? props.title : undefined}
      label={props.label ?? props.title}
      describedBy={props.describedBy}
      closeButton={showFullClasses && props.showCloseButton === true}
      outClick={!props.disableBackdropClick}
      onClose={onClose}
      fullScreen={fullScreen}
      maxHeight={maxHeight}
      customStyle={showFullClasses ? undefined : frameless}
      overflow={props.dialogOverflowProp === "visible"}
    >
      {children}
    </UiDialog>
  );
}

/**
 * Hides the button that closes the app's iframe while a full-screen dialog is open, because the button would cover the
 * dialog. Only the old launcher, a page that opens the app in an iframe, has this button.
 */
function useHideLauncherCloseButton(KIV: Kiv, hidden: boolean): void {
  useEffect(() => {
    if (!hidden) return;
    KIV.toggleCloseButtonLauncherEmbedded(false);
    return () => KIV.toggleCloseButtonLauncherEmbedded(true);
  }, [KIV, hidden]);
}

function useCallAfterFadeOut(open: boolean, onExited?: () => void): void {
  const onExitedRef = useRef(onExited);
  onExitedRef.current = onExited;
  const wasOpen = useRef(open);
  useEffect(() => {
    const isClosing = wasOpen.current && !open;
    wasOpen.current = open;
    if (!isClosing) return;
    const timer = setTimeout(() => onExitedRef.current?.(), DIALOG_FADE_MS);
    return () => clearTimeout(timer);
  }, [open]);
}
