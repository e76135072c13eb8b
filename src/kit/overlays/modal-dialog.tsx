/*
 * Draws the dialog itself, once its code has been loaded, on top of the modal components of
 * react-aria-components. Visibility is controlled from outside: user actions end in `onClose`, and
 * a change of `open` starts the fade in or out. `useFade` keeps the closing dialog rendered, and
 * the visible area of the iframe limits its height and sets its position. Separate helpers handle
 * the phone's back button and the library's repeated focus.
 */
import { type CSSProperties, useEffect, useRef, useState } from "react";
import { Dialog, Heading, Modal, ModalOverlay } from "react-aria-components";
import { t } from "../../translations/translator.ts";
import { closeOnPhoneBack } from "../../utilities/phone-back-button.ts";
import type { VisibleArea } from "../../utilities/visible-area.ts";
import { UiIcon } from "../display/icon.tsx";
import { joinClasses } from "../element-props.ts";
import { useIsNarrowWindow, useUiTheme } from "../theme/theme-context.tsx";
import "../actions/button.css";
import "./dialog.css";
import type { UiDialogProps } from "./dialog.tsx";

import { useDoubleTapBlocker } from "./use-double-tap-blocker.tsx";
import { useVisibleIframeArea } from "./use-visible-iframe-area.ts";

/**
 * Time between closing and unmounting. A shorter value than the fade in the stylesheet would cut
 * the fade off.
 */
const FADE_MS = 300;

export function ModalDialog(props: UiDialogProps) {
  const { open = false, children, title, closeButton = true, onClose, outClick = true, fullScreen = false } = props;
  const { maxHeight = "22rem", customStyle, overflow } = props;
  const { layout } = useUiTheme();
  const mobile = useIsNarrowWindow();
  const { mounted, shown } = useFade(open);
  const visibleArea = useVisibleIframeArea(open);
  const { isBlocking, blocker } = useDoubleTapBlocker(open);

  // With `outClick` false and the close button on, this is true, so Escape and the phone's back
  // button still close the dialog. With both off, or without `onClose`, the user has to use the
  // content's own buttons.
  const isClosable = !!onClose && (closeButton || outClick);
  useCloseOnPhoneBack(open && isClosable, onClose);

  const hasContent = children !== undefined && children !== null && children !== false && children !== "";
  // Must stay below the hooks, because React needs the same hooks in each render. `open ||
  // mounted` covers both the first render after opening, when `mounted` may still be false, and
  // the fade after closing. An "unknown" area delays the dialog until it can be positioned.
  if (!(open || mounted) || !hasContent || visibleArea === "unknown") return null;

  const hasHeader = !!title || closeButton;
  const availableHeight = visibleArea ? `${visibleArea.height}px` : "100%";
  // The smaller of the wanted and the available height wins: for an area 320 pixels high, the
  // default gives `min(22rem, 320px)`. With `customStyle` only the available height limits the
  // dialog, and the maximum width is left to the caller.
  const sizeStyle: CSSProperties = fullScreen
    ? { width: "100%", height: "100%", borderRadius: 0 }
    : {
        width: mobile ? "90%" : layout.dialogBaseWidth,
        ...(!customStyle && { maxWidth: layout.dialogBaseWidth }),
        maxHeight: customStyle ? availableHeight : `min(${maxHeight}, ${availableHeight})`,
      };
  // The library would remove the overlay as soon as `isOpen` is false; `isExiting` holds it for
  // the fade. `onOpenChange` passes on only the wish to close, and outside taps are refused while
  // the blocker is active. `customStyle` comes last in the style, so it overrides size, overflow
  // and position.
  return (
    <ModalOverlay
      className={joinClasses("ui-dialog__overlay", shown && "ui-dialog__overlay--shown")}
      isOpen={open}
      isExiting={!open}
      isDismissable={outClick && !!onClose}
      isKeyboardDismissDisabled={!isClosable}
      shouldCloseOnInteractOutside={() => !isBlocking()}
      onOpenChange={(isStillOpen) => !isStillOpen && onClose?.()}
    >
      <Modal
        className={joinClasses("ui-dialog", fullScreen && "ui-dialog--full")}
        style={{
          ...sizeStyle,
          overflow: overflow ? "visible" : "auto",
          ...getPositionStyle(visibleArea, fullScreen),
          ...customStyle,
        }}
        data-e2eid={props.e2eid}
      >
        <Dialog
          className={joinClasses(
            "ui-dialog__column",
            !hasHeader && "ui-dialog__column--bare",
            props.hasScrollingContent && "ui-dialog__column--filled",
          )}
          ref={preventRepeatedFocus}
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
        {blocker}
      </Modal>
    </ModalOverlay>
  );
}

/**
 * Prevents the dialog library from focusing the dialog again after half a second, because most screen readers would
 * read everything twice. Only VoiceOver on iPhones and iPads needs the second focus.
 */
function preventRepeatedFocus(dialog: HTMLElement | null): void {
  // Both conditions are needed, because desktop Safari has the same vendor but no touch points.
  // The empty `blur` belongs to this one element and hides the inherited method, so code that
  // calls `dialog.blur()` no longer moves the focus.
  const isAppleTouchDevice = /^Apple/.test(navigator.vendor) && navigator.maxTouchPoints > 0;
  if (dialog && !isAppleTouchDevice) dialog.blur = () => {};
}

function useCloseOnPhoneBack(isOpen: boolean, onClose: (() => void) | undefined): void {
  const onCloseRef = useRef(onClose);
  // Updated with each render, so the back button calls the newest `onClose` although the effect
  // runs again only when `isOpen` changes. Depending on `onClose` instead would register the
  // handler anew for each inline function.
  onCloseRef.current = onClose;
  useEffect(() => (isOpen ? closeOnPhoneBack(() => onCloseRef.current?.()) : undefined), [isOpen]);
}

/**
 * `mounted` stays true until the dialog has faded out. `shown` becomes true shortly after the dialog is mounted, so
 * that the dialog fades in.
 */
function useFade(open: boolean): { mounted: boolean; shown: boolean } {
  // Both start with the value of `open`, so a dialog that is closed at first renders nothing and
  // one that is open at first is visible without waiting for the timer.
  const [mounted, setMounted] = useState(open);
  const [shown, setShown] = useState(open);
  useEffect(() => {
    if (open) setMounted(true);
    else setShown(false);
    // The timer without a delay lets the dialog enter the page before its visible class is set,
    // since a transition needs a starting state. When closing, it removes the dialog after 300 ms.
    const timer = open ? setTimeout(() => setShown(true)) : setTimeout(() => setMounted(false), FADE_MS);
    // Reopening after 299 ms cancels the removal that was due one millisecond later. It also
    // prevents a state update after unmounting.
    return () => clearTimeout(timer);
  }, [open]);
  return { mounted, shown: open && shown };
}

/** Positions the dialog in the visible part of the app's iframe. */
function getPositionStyle(visibleArea: VisibleArea | undefined, fullScreen: boolean): CSSProperties {
  // An undefined area adds no inline position, so the stylesheet decides.
  if (!visibleArea) return {};
  const { top, height } = visibleArea;
  // For an area with top 770 and height 530, a normal dialog gets 770 + 265 = 1035px, the middle
  // of the area. A full-screen one starts at the area's top edge, so its transform only centres it
  // horizontally.
  const position: CSSProperties = fullScreen
    ? { top: `${top}px`, height: `${height}px`, transform: "translateX(-50%)" }
    : { top: `${top + height / 2}px` };
  // Height for content that fills the dialog, such as a survey.
  return { ...position, "--screen-height": `${height}px` } as CSSProperties;
}
