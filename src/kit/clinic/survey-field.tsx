import { useCallback, useEffect, useRef, useState } from "react";
import { t } from "../../phrases/translator.ts";
import { UiActionRow } from "../actions/action-row.tsx";
import { UiFlexBox } from "../display/flex-box.tsx";
import { UiSpinner } from "../display/spinner.tsx";
import { UiText } from "../display/text.tsx";
import { FieldError } from "../inputs/field.tsx";
import { FieldTitle } from "../inputs/form-field.tsx";
import { UiDialog } from "../overlays/dialog.tsx";
import { useMobileLayout } from "../theme/theme-context.tsx";
import "./survey-field.css";

interface UiSurveyFieldProps {
  title?: string;
  /** May hold markup. */
  description?: string;
  isRequired?: boolean;
  error?: string;
  /** Address of the survey page. */
  src?: string;
  /** It has been answered before. */
  isCompleted?: boolean;
  onError?: () => void;
  onCompleted?: (answers: unknown) => void;
  fullScreen?: boolean;
}

interface SurveyMessage {
  surveyCompleted?: number | string;
  respData?: unknown;
  stopLoading?: number | string;
}

const SIZE = { width: 620, height: 500 };
const CLOSE_AFTER_FAILURE = 2000;

const isOn = (value: unknown) => Number.parseInt(String(value), 10) === 1;

/** A questionnaire of the clinic, answered on a page of the platform inside a dialog. */
export function UiSurveyField(props: UiSurveyFieldProps) {
  const { title, description, isRequired, error, src, onError, fullScreen = false } = props;
  const mobile = useMobileLayout();
  const [open, setOpen] = useState(false);
  const [completed, setCompleted] = useState(props.isCompleted ?? false);
  const [loading, setLoading] = useState(true);
  const [barHeight, setBarHeight] = useState(0);
  const frame = useRef<HTMLIFrameElement>(null);
  const failure = useRef<ReturnType<typeof setTimeout>>(undefined);
  const onCompleted = useRef(props.onCompleted);
  onCompleted.current = props.onCompleted;

  useEffect(() => {
    const receive = ({ source, data }: MessageEvent<unknown>) => {
      // Any page may post to this window; only the survey's own answers count.
      if (!frame.current || source !== frame.current.contentWindow || !data || typeof data !== "object") return;
      const message = data as SurveyMessage;
      if (isOn(message.surveyCompleted)) {
        onCompleted.current?.(message.respData);
        // Gone with the focus in it, the frame would leave none for the page.
        frame.current.blur();
        setCompleted(true);
        setOpen(false);
      }
      if (isOn(message.stopLoading)) setLoading(false);
    };
    window.addEventListener("message", receive);
    return () => {
      window.removeEventListener("message", receive);
      clearTimeout(failure.current);
    };
  }, []);

  const show = () => {
    clearTimeout(failure.current);
    setLoading(true);
    setOpen(true);
  };
  const fail = () => {
    onError?.();
    clearTimeout(failure.current);
    failure.current = setTimeout(() => setOpen(false), CLOSE_AFTER_FAILURE);
  };
  const measureBar = useCallback((bar: HTMLDivElement | null) => {
    if (bar) setBarHeight(bar.offsetTop + bar.offsetHeight);
  }, []);

  const fixedSize = { width: SIZE.width, height: SIZE.height, maxWidth: "100%", maxHeight: "100%" };
  return (
    <UiFlexBox gap="small">
      <FieldTitle isRequired={isRequired}>{title}</FieldTitle>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      {description && <UiText size="medium" color="text_light" dangerouslySetInnerHTML={description} />}
      <div role="status">
        {completed ? (
          <UiActionRow icon="CheckSolid">{t("KIV Summary Survey Completed")}</UiActionRow>
        ) : (
          <UiActionRow icon="ClipboardLight" onClick={show}>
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
        maxHeight={`${SIZE.height}px`}
        customStyle={mobile || fullScreen ? undefined : fixedSize}
        titleAnchorEl={measureBar}
      >
        <UiDialog.Content>
          <div
            className="ui-survey"
            style={{
              height: `calc(${fullScreen ? "var(--screen-height, 100vh)" : `${SIZE.height}px`} - ${barHeight}px)`,
            }}
          >
            {loading && (
              <div className="ui-survey__loading">
                <UiSpinner />
              </div>
            )}
            <iframe
              ref={frame}
              className="ui-survey__frame"
              style={{ visibility: loading ? "hidden" : undefined }}
              src={src}
              title={title || t("KIV Survey Summary Title")}
              onError={fail}
            />
          </div>
        </UiDialog.Content>
      </UiDialog>
    </UiFlexBox>
  );
}
