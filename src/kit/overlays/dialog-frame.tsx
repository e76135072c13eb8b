/*
 * Renders a modal dialog with react-aria-components and keeps it mounted while it fades out. The
 * caller owns `open`: each way of closing only calls `onClose`, and the dialog leaves when the
 * caller passes false. `useFade` decides how long it is rendered and when it has its visible
 * class, while the seen part of the page determines its size and position. The hooks run before
 * the early return, so their order stays the same while nothing is shown.
 */
import { type CSSProperties, useEffect, useRef, useState } from "react";
import { Dialog, Heading, Modal, ModalOverlay } from "react-aria-components";
import { t } from "../../phrases/translator.ts";
import { closeWithPhoneBack } from "../../utilities/phone-back.ts";
import type { SeenPart } from "../../utilities/seen-part.ts";
import { UiIcon } from "../display/icon.tsx";
import { classes } from "../elements.ts";
import { useMobileLayout, useUiTheme } from "../theme/theme-context.tsx";
import "../actions/button.css";
import "./dialog.css";
import type { UiDialogProps } from "./dialog.tsx";

import { useSecondTapShield } from "./second-tap-shield.tsx";
import { useSeenPart } from "./use-seen-part.ts";

/**
 * Milliseconds for which a closed dialog stays mounted.
 */
const FADE = 300;

export function DialogFrame(props: UiDialogProps) {
  const { open = false, children, title, closeButton = true, onClose, outClick = true, fullScreen = false } = props;
  const { maxHeight = "22rem", customStyle, overflow } = props;
  const { layout } = useUiTheme();
  const mobile = useMobileLayout();
  const { mounted, shown } = useFade(open);
  const seen = useSeenPart(open);
  const { isUp, shield } = useSecondTapShield(open);

  // Escape and the phone's back button work if either the close button or the backdrop may close
  // the dialog. Without `onClose` nothing can close it.
  const closable = !!onClose && (closeButton || outClick);
  useWayBack(open && closable, onClose);

  const hasContent = children !== undefined && children !== null && children !== false && children !== "";
  // A closing dialog passes this check until `mounted` becomes false. While the seen part is still
  // "unknown" nothing is rendered, so the dialog does not appear in one place and then jump to
  // another.
  if (!(open || mounted) || !hasContent || seen === "unknown") return null;

  const hasHeader = !!title || closeButton;
  const room = seen ? `${seen.height}px` : "100%";
  // With a seen height of 600 and the default, the limit is `min(22rem, 600px)`, so the dialog
  // never exceeds what is seen. A `customStyle` gets the full seen height and no maximum width,
  // and is spread last, so it can override these values.
  const measure: CSSProperties = fullScreen
    ? { width: "100%", height: "100%", borderRadius: 0 }
    : {
        width: mobile ? "90%" : layout.dialogBaseWidth,
        ...(!customStyle && { maxWidth: layout.dialogBaseWidth }),
        maxHeight: customStyle ? room : `min(${maxHeight}, ${room})`,
      };
  // `isExiting` keeps the overlay in the page after `open` has become false. Taps outside are
  // ignored while the shield is up, so a second tap meant for the opener does not close the
  // dialog.
  return (
    <ModalOverlay
      className={classes("ui-dialog__overlay", shown && "ui-dialog__overlay--shown")}
      isOpen={open}
      isExiting={!open}
      isDismissable={outClick && !!onClose}
      isKeyboardDismissDisabled={!closable}
      shouldCloseOnInteractOutside={() => !isUp()}
      onOpenChange={(stays) => !stays && onClose?.()}
    >
      <Modal
        className={classes("ui-dialog", fullScreen && "ui-dialog--full")}
        style={{ ...measure, overflow: overflow ? "visible" : "auto", ...placement(seen, fullScreen), ...customStyle }}
        data-e2eid={props.e2eid}
      >
        <Dialog
          className={classes(
            "ui-dialog__column",
            !hasHeader && "ui-dialog__column--bare",
            props.isFilled && "ui-dialog__column--filled",
          )}
          ref={takeFocusOnce}
          aria-label={title ? undefined : (props.label ?? t("KIV Dialog"))}
          aria-describedby={props.describedBy}
        >
          {hasHeader && (
            <div className="ui-dialog__header" ref={props.titleAnchorEl}>
              {title && (
                <Heading slot="title" level={2} className="ui-dialog__title">
                  {title}
                </Heading>
              )}
              {closeButton && onClose && (
                <button
                  type="button"
                  className="ui-square-button ui-dialog__close"
                  data-e2eid="dialog-close"
                  aria-label={t("Close")}
                  onClick={() => onClose()}
                >
                  <UiIcon name="XmarkSolid" color="black" size="large" />
                </button>
              )}
            </div>
          )}
          {children}
        </Dialog>
        {shield}
      </Modal>
    </ModalOverlay>
  );
}

/**
 * Half a second after it has opened, a dialog gives its focus away and takes it again: VoiceOver on iPhones and iPads needs
 * that. Others would read the whole of it a second time.
 */
function takeFocusOnce(dialog: HTMLElement | null): void {
  // Safari on a Mac also reports Apple as its vendor, so the touch points are needed to tell it
  // from a phone or tablet. Elsewhere the element gets its own empty `blur`, so it keeps its focus
  // and focusing it again has no effect.
  const isTouched = /^Apple/.test(navigator.vendor) && navigator.maxTouchPoints > 0;
  if (dialog && !isTouched) dialog.blur = () => {};
}

/**
 * The ref holds the newest callback, so the effect depends on `isOpen` alone. A caller that passes
 * a new function with each render does not register the back button again. What
 * `closeWithPhoneBack` returns serves as the effect's cleanup.
 */
function useWayBack(isOpen: boolean, onClose: (() => void) | undefined): void {
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => (isOpen ? closeWithPhoneBack(() => close.current?.()) : undefined), [isOpen]);
}

/** Keeps the dialog in the page while it fades out, and lets it come into the page before it fades in. */
function useFade(open: boolean): { mounted: boolean; shown: boolean } {
  const [mounted, setMounted] = useState(open);
  const [shown, setShown] = useState(open);
  useEffect(() => {
    if (open) setMounted(true);
    else setShown(false);
    // Opening waits for a timer, so the dialog is first in the page without its visible class and
    // has a state to fade from. Clearing the timer matters when a dialog is reopened during its
    // fade: otherwise the old timer would still remove it.
    const timer = open ? setTimeout(() => setShown(true)) : setTimeout(() => setMounted(false), FADE);
    return () => clearTimeout(timer);
  }, [open]);
  // Takes the visible class away in the same render in which `open` becomes false, before the
  // effect has run.
  return { mounted, shown: open && shown };
}

/** Centred in the part of the page that the person sees. */
function placement(seen: SeenPart | undefined, fullScreen: boolean): CSSProperties {
  // Without a seen part there are no inline positions, and the stylesheet applies. With a top of
  // 700 and a height of 600, a normal dialog is placed at 1000px, the middle, and a full one
  // starts at 700px.
  if (!seen) return {};
  const { top, height } = seen;
  const place: CSSProperties = fullScreen
    ? { top: `${top}px`, height: `${height}px`, transform: "translateX(-50%)" }
    : { top: `${top + height / 2}px` };
  // For what fills the dialog, such as a questionnaire.
  return { ...place, "--screen-height": `${height}px` } as CSSProperties;
}
