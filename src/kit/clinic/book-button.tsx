import { memo, type ReactNode, useId, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { afterSecondTap } from "../../core/page/second-tap.ts";
import { t } from "../../phrases/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiBarButton } from "../actions/sticky-button.tsx";
import { UiText } from "../display/text.tsx";
import { classes } from "../elements.ts";
import { UiDialog } from "../overlays/dialog.tsx";
import { useMobileLayout, useWindowQuery } from "../theme/theme-context.tsx";
import "./book-button.css";

interface BookButtonTexts {
  title: string;
  description: string;
  firstStepButtonTitle: string;
  secondStepButtonTitle: string;
}

interface UiBookButtonProps {
  data: BookButtonTexts;
  /** Asked before the confirmation opens; `false` keeps it closed. */
  validate?: () => boolean;
  onClick?: () => void;
  disabled?: boolean;
  /** Ids of what is booked. */
  describedBy?: string;
  /** Shown above the button, because its bar may cover it on the page. */
  about?: ReactNode;
}

interface LayoutProps {
  data: BookButtonTexts;
  about: ReactNode;
  disabled: boolean;
  describedBy?: string;
  confirming: boolean;
  next: () => void;
  back: () => void;
}

/** Books on the second click only: the first one shows what the patient agrees to. */
export const UiBookButton = memo((props: UiBookButtonProps) => {
  const { data, validate, onClick, disabled = false, describedBy, about } = props;
  const [confirming, setConfirming] = useState(false);
  // Where the first button was, a phone has the second one and a desktop the backdrop: the second tap of a double tap
  // must neither agree to what nobody has read nor close it.
  const isDeaf = useRef(false);
  const back = () => {
    if (!isDeaf.current) setConfirming(false);
  };
  const next = () => {
    if (confirming && isDeaf.current) return;
    if (!confirming && validate?.() === false) return;
    isDeaf.current = !confirming;
    if (isDeaf.current) {
      afterSecondTap(() => {
        isDeaf.current = false;
      });
    }
    setConfirming(!confirming);
    if (confirming && !disabled) onClick?.();
  };
  const isMobile = useMobileLayout();
  // A sheet would cover what is booked.
  const isLow = useWindowQuery("(max-height: 29.99rem)");
  const Layout = isMobile && !isLow ? Sheet : DialogButton;
  return <Layout {...{ data, about, disabled, describedBy, confirming, next, back }} />;
});

function DialogButton({ data, about, disabled, describedBy, confirming, next, back }: LayoutProps) {
  const textId = useId();
  return (
    <>
      {about}
      <UiButton disabled={disabled} describedBy={describedBy} onClick={next} width="100%" e2eid="summary-book-btn">
        {data.firstStepButtonTitle}
      </UiButton>
      <UiDialog
        open={confirming}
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

function Sheet({ data, about, disabled, describedBy, confirming, next, back }: LayoutProps) {
  return createPortal(
    <>
      {confirming && <div className="ui-book-sheet__shade" aria-hidden="true" onClick={back} />}
      <div className={classes("ui-bottom-bar ui-book-sheet", confirming && "ui-book-sheet--open")}>
        <div className="ui-book-sheet__text">
          {about}
          <UiText size="large" weight="bold">
            {data.title}
          </UiText>
          <div className="ui-book-sheet__description" aria-live="polite">
            <UiText size="medium">{data.description}</UiText>
          </div>
        </div>
        {/* Above the button, where no second tap of a double tap falls. */}
        {confirming && (
          <UiButton type="text" onClick={back} e2eid="summary-book-dialog-cancel">
            {t("Cancel")}
          </UiButton>
        )}
        <UiBarButton
          disabled={disabled}
          describedBy={confirming ? undefined : describedBy}
          onClick={next}
          e2eid={confirming ? "summary-book-dialog-proceed" : "summary-book-btn"}
        >
          {confirming ? data.secondStepButtonTitle : data.firstStepButtonTitle}
        </UiBarButton>
      </div>
    </>,
    document.body,
  );
}
