import { memo, type ReactNode, useId, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { runAfterDoubleTap } from "../../core/page/double-tap-blocker.ts";
import { t } from "../../translations/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiBottomBarButton } from "../actions/sticky-button.tsx";
import { UiText } from "../display/text.tsx";
import { joinClasses } from "../element-props.ts";
import { UiDialog } from "../overlays/dialog.tsx";
import { useIsNarrowWindow, useMediaQuery } from "../theme/theme-context.tsx";
import "./book-button.css";

interface BookButtonTexts {
  title: string;
  description: string;
  firstStepButtonTitle: string;
  secondStepButtonTitle: string;
}

interface UiBookButtonProps {
  data: BookButtonTexts;
  /** Called before the confirmation opens. If the function returns false, the confirmation stays closed. */
  validate?: () => boolean;
  onClick?: () => void;
  disabled?: boolean;
  describedBy?: string;
  /** Shown above the button. On a phone, the button's bar could cover this content if it were on the page itself. */
  contentAbove?: ReactNode;
}

interface BookButtonLayoutProps {
  data: BookButtonTexts;
  contentAbove: ReactNode;
  disabled: boolean;
  describedBy?: string;
  isConfirming: boolean;
  next: () => void;
  back: () => void;
}

/** Calls `onClick` on the second click, to book the appointment. The first click shows what the patient agrees to. */
export const UiBookButton = memo((props: UiBookButtonProps) => {
  const { data, validate, onClick, disabled = false, describedBy, contentAbove } = props;
  const [isConfirming, setIsConfirming] = useState(false);
  // Ignores the second tap of a double tap, which would hit the confirm button on a phone or the backdrop on a desktop.
  const ignoresTaps = useRef(false);
  const back = () => {
    if (!ignoresTaps.current) setIsConfirming(false);
  };
  const next = () => {
    if (isConfirming && ignoresTaps.current) return;
    if (!isConfirming && validate?.() === false) return;
    ignoresTaps.current = !isConfirming;
    if (ignoresTaps.current) {
      runAfterDoubleTap(() => {
        ignoresTaps.current = false;
      });
    }
    setIsConfirming(!isConfirming);
    if (isConfirming && !disabled) onClick?.();
  };
  const isMobile = useIsNarrowWindow();
  // Uses a dialog in a low window, because the sheet would cover the booking details.
  const isLowWindow = useMediaQuery("(max-height: 29.99rem)");
  const Layout = isMobile && !isLowWindow ? BookButtonInBottomSheet : BookButtonWithDialog;
  return <Layout {...{ data, contentAbove, disabled, describedBy, isConfirming, next, back }} />;
});

function BookButtonWithDialog({
  data,
  contentAbove,
  disabled,
  describedBy,
  isConfirming,
  next,
  back,
}: BookButtonLayoutProps) {
  const textId = useId();
  return (
    <>
      {contentAbove}
      <UiButton disabled={disabled} describedBy={describedBy} onClick={next} width="100%" e2eid="summary-book-btn">
        {data.firstStepButtonTitle}
      </UiButton>
      <UiDialog
        open={isConfirming}
        title={data.title}
        describedBy={textId}
        onClose={back}
        e2eid="summary-book-payment-dialog"
      >
        <UiDialog.Content id={textId}>{data.description}</UiDialog.Content>
        <UiDialog.Footer>
          <UiButton type="light" onClick={back} e2eid="summary-book-dialog-cancel">
            {t("Cancel")}
          </UiButton>
          <UiButton onClick={next} e2eid="summary-book-dialog-proceed">
            {data.secondStepButtonTitle}
          </UiButton>
        </UiDialog.Footer>
      </UiDialog>
    </>
  );
}

function BookButtonInBottomSheet({
  data,
  contentAbove,
  disabled,
  describedBy,
  isConfirming,
  next,
  back,
}: BookButtonLayoutProps) {
  return createPortal(
    <>
      {isConfirming && <div className="ui-book-sheet__shade" aria-hidden="true" onClick={back} />}
      <div className={joinClasses("ui-bottom-bar ui-book-sheet", isConfirming && "ui-book-sheet--open")}>
        <div className="ui-book-sheet__text">
          {contentAbove}
          <UiText size="large" weight="bold">
            {data.title}
          </UiText>
          <div className="ui-book-sheet__description" aria-live="polite">
            <UiText size="medium">{data.description}</UiText>
          </div>
        </div>
        {isConfirming && (
          <UiButton type="text" onClick={back} e2eid="summary-book-dialog-cancel">
            {t("Cancel")}
          </UiButton>
        )}
        <UiBottomBarButton
          disabled={disabled}
          describedBy={isConfirming ? undefined : describedBy}
          onClick={next}
          e2eid={isConfirming ? "summary-book-dialog-proceed" : "summary-book-btn"}
        >
          {isConfirming ? data.secondStepButtonTitle : data.firstStepButtonTitle}
        </UiBottomBarButton>
      </div>
    </>,
    document.body,
  );
}
