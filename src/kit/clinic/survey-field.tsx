/*
 * Offers a survey as a form field: a row opens a dialog with the survey in an iframe, and once
 * completed, a plain confirmation replaces the row. The iframe reports back through window
 * messages, which end the loading state or hand over the answers and close the dialog. One
 * listener serves the component for its whole life and reaches the current iframe and callback
 * through refs.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { t } from "../../translations/translator.ts";
import { UiActionRow } from "../actions/action-row.tsx";
import { UiFlexBox } from "../display/flex-box.tsx";
import { UiSpinner } from "../display/spinner.tsx";
import { UiText } from "../display/text.tsx";
import { FormFieldTitle } from "../inputs/form-field.tsx";
import { FieldError } from "../inputs/use-field.tsx";
import { UiDialog } from "../overlays/dialog.tsx";
import { useIsNarrowWindow } from "../theme/theme-context.tsx";
import "./survey-field.css";

interface UiSurveyFieldProps {
  title?: string;
  /** May contain HTML. */
  description?: string;
  isRequired?: boolean;
  error?: string;
  src?: string;
  isCompleted?: boolean;
  onError?: () => void;
  onCompleted?: (answers: unknown) => void;
  fullScreen?: boolean;
}

interface SurveyFrameMessage {
  surveyCompleted?: number | string;
  respData?: unknown;
  stopLoading?: number | string;
}

/**
 * The height also limits the dialog and is the basis for the height of the survey inside it.
 */
const DIALOG_SIZE_PX = { width: 620, height: 500 };
const CLOSE_AFTER_ERROR_DELAY_MS = 2000;

/**
 * Accepts numbers and strings, as the messages may carry either. Parsing stops at the first
 * character that is not a digit, so "1.5" counts as one, while true and undefined do not.
 */
const isExactlyOne = (value: unknown) => Number.parseInt(String(value), 10) === 1;

/** Opens a clinic's survey in a dialog. The survey is a page of the platform in an iframe. */
export function UiSurveyField(props: UiSurveyFieldProps) {
  const { title, description, isRequired, error, src, onError, fullScreen = false } = props;
  const mobile = useIsNarrowWindow();
  const [open, setOpen] = useState(false);
  // The prop sets only the initial value; afterwards the messages decide.
  const [completed, setCompleted] = useState(props.isCompleted ?? false);
  const [loading, setLoading] = useState(true);
  const [titleHeight, setTitleHeight] = useState(0);
  const iframeRef = useRef<HTMLIFrameElement>(null);
  const closeTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Updated on every render, so that the listener, which is registered only once, calls the latest
  // callback instead of the one from the first render.
  const onCompleted = useRef(props.onCompleted);
  onCompleted.current = props.onCompleted;

  useEffect(() => {
    const handleMessage = ({ source, data }: MessageEvent<unknown>) => {
      // Ignores messages from other pages. Only the survey's iframe can complete the survey.
      if (!iframeRef.current || source !== iframeRef.current.contentWindow || !data || typeof data !== "object") return;
      const message = data as SurveyFrameMessage;
      // The answers are handed over before the dialog closes.
      if (isExactlyOne(message.surveyCompleted)) {
        onCompleted.current?.(message.respData);
        // Removes the focus from the iframe before it closes. Otherwise the page would lose the focus, too.
        iframeRef.current.blur();
        setCompleted(true);
        setOpen(false);
      }
      // Checked separately, because one message may carry both signals.
      if (isExactlyOne(message.stopLoading)) setLoading(false);
    };
    window.addEventListener("message", handleMessage);
    return () => {
      window.removeEventListener("message", handleMessage);
      // Stops a pending close from running after the component is gone.
      clearTimeout(closeTimer.current);
    };
  }, []);

  const openSurvey = () => {
    // Cancels the close that an earlier load error has scheduled. Otherwise a survey reopened
    // within 2000 ms would be closed again.
    clearTimeout(closeTimer.current);
    // The spinner covers the hidden iframe until a message with `stopLoading` arrives.
    setLoading(true);
    setOpen(true);
  };
  const handleLoadError = () => {
    onError?.();
    // Restarts the delay on a repeated error, so at most one close is pending.
    clearTimeout(closeTimer.current);
    closeTimer.current = setTimeout(() => setOpen(false), CLOSE_AFTER_ERROR_DELAY_MS);
  };
  // Keeps the same identity between renders, so that React does not detach and attach it again
  // each time if it serves as a ref. A title that ends 56px from the top leaves 500 - 56 = 444px
  // for the survey. On null, the last height stays.
  const measureTitle = useCallback((titleElement: HTMLDivElement | null) => {
    if (titleElement) setTitleHeight(titleElement.offsetTop + titleElement.offsetHeight);
  }, []);

  // Used only in wide windows without full screen; the maximums let the dialog shrink with its
  // container.
  const fixedSize = { width: DIALOG_SIZE_PX.width, height: DIALOG_SIZE_PX.height, maxWidth: "100%", maxHeight: "100%" };
  return (
    <UiFlexBox gap="small">
      <FormFieldTitle isRequired={isRequired}>{title}</FormFieldTitle>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      {description && <UiText size="medium" color="text_light" isClinicText dangerouslySetInnerHTML={description} />}
      <div role="status">
        {completed ? (
          <UiActionRow icon="CheckSolid">{t("KIV Summary Survey Completed")}</UiActionRow>
        ) : (
          <UiActionRow icon="ClipboardLight" onClick={openSurvey}>
            {t("KIV Summary Take Me To Survey")}
          </UiActionRow>
        )}
      </div>
      {error && <FieldError>{error}</FieldError>}
      <UiDialog
        open={open}
        title={t("KIV Survey Summary Title")}
        onClose={() => setOpen(false)}
        fullScreen={fullScreen}
        maxHeight={`${DIALOG_SIZE_PX.height}px`}
        customStyle={mobile || fullScreen ? undefined : fixedSize}
        titleAnchorEl={measureTitle}
      >
        <UiDialog.Content>
          <div
            className="ui-survey"
            style={{
              height: `calc(${fullScreen ? "var(--screen-height, 100vh)" : `${DIALOG_SIZE_PX.height}px`} - ${titleHeight}px)`,
            }}
          >
            {loading && (
              <div className="ui-survey__loading">
                <UiSpinner />
              </div>
            )}
            <iframe
              ref={iframeRef}
              className="ui-survey__frame"
              style={{ visibility: loading ? "hidden" : undefined }}
              src={src}
              title={title || t("KIV Survey Summary Title")}
              onError={handleLoadError}
            />
          </div>
        </UiDialog.Content>
      </UiDialog>
    </UiFlexBox>
  );
}
