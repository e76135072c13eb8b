import { type ReactNode, useEffect, useRef } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { secondaryConstants } from "../../core/secondary-constants.ts";
import { UiDialog } from "../../kit/index.ts";

interface ContentDialogProps {
  KIV: Kiv;
  open: boolean;
  children?: ReactNode;
  title?: string;
  /** Says what the dialog is for to screen readers when it has no title. */
  label?: string;
  /** Id of what they read with the name. */
  describedBy?: string;
  fullScreen?: boolean;
  showCloseButton?: boolean;
  disableBackdropClick?: boolean;
  onClose?: () => void;
  /** Runs when the dialog has faded out. */
  onExited?: () => void;
  /** "visible" lets lists that open inside reach over the dialog's edge. */
  dialogOverflowProp?: string;
  /** False leaves the frame out: no margins, no title, no close button. */
  showFullClasses?: boolean;
  /** Pixels, with letters of the usual size. */
  customMaxHeight?: number;
}

const FADE = 300;

/** The dialog for whatever a page has to show above itself. */
export function ContentDialog(props: ContentDialogProps) {
  const { KIV, open, children, fullScreen = false, showFullClasses = true, onClose } = props;
  // It grows with the letters.
  const maxHeight = `${(props.customMaxHeight ?? secondaryConstants.DIALOG_MAX_HEIGHT) / 16}rem`;
  useLauncherButtonHidden(KIV, open && fullScreen);
  useExit(open, props.onExited);
  const bare = { padding: 0, maxWidth: fullScreen ? "none" : "100%", maxHeight: fullScreen ? "none" : maxHeight };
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
      customStyle={showFullClasses ? undefined : bare}
      overflow={props.dialogOverflowProp === "visible"}
    >
      {children}
    </UiDialog>
  );
}

/** An old launcher's own close button would lie over a dialog that fills the window. */
function useLauncherButtonHidden(KIV: Kiv, hidden: boolean): void {
  useEffect(() => {
    if (!hidden) return;
    KIV.toggleCloseButtonLauncherEmbedded(false);
    return () => KIV.toggleCloseButtonLauncherEmbedded(true);
  }, [KIV, hidden]);
}

function useExit(open: boolean, onExited?: () => void): void {
  const latest = useRef(onExited);
  latest.current = onExited;
  const wasOpen = useRef(open);
  useEffect(() => {
    const closes = wasOpen.current && !open;
    wasOpen.current = open;
    if (!closes) return;
    const timer = setTimeout(() => latest.current?.(), FADE);
    return () => clearTimeout(timer);
  }, [open]);
}
