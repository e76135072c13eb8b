/*
 * Shows a patient's check-in code as a picture with the code below or beside it, or as text alone.
 * The type picks the variant, and an unknown type renders nothing. Pictures are fetched as data
 * URLs, and the text does not wait for them: it stays visible during loading and after a failure.
 */
import { useEffect } from "react";
import { t } from "../../translations/translator.ts";
import { UiSpinner } from "../display/spinner.tsx";
import { UiText } from "../display/text.tsx";
import { useIsNarrowWindow } from "../theme/theme-context.tsx";
import { useBinaryFetch } from "../use-binary-fetch.ts";
import "./checkin-code.css";

interface UiCheckinCodeProps {
  /** 0: QR code, 1: barcode, 2: only the code as text. */
  type: number;
  code?: string;
  imgUrl?: string | null;
  message?: string | null;
  fontSize?: string | null;
}

/**
 * The picture variants live in their own component, so that the fetch hook runs only for them and
 * the text variant requests nothing.
 */
export function UiCheckinCode({ type, ...codeProps }: UiCheckinCodeProps) {
  if (type === 0 || type === 1) return <CodeImage {...codeProps} isBarcode={type === 1} />;
  if (type !== 2) return null;
  return (
    <div className="ui-checkin">
      <Message>{codeProps.message}</Message>
      <CodeText fontSize={codeProps.fontSize}>{codeProps.code}</CodeText>
    </div>
  );
}

function CodeImage(props: Omit<UiCheckinCodeProps, "type"> & { isBarcode: boolean }) {
  const { code, imgUrl, message, fontSize, isBarcode } = props;
  const mobile = useIsNarrowWindow();
  const { data, error, loading } = useBinaryFetch(imgUrl);
  // Logging in an effect reports an error once when it changes, not again on each render.
  useEffect(() => {
    if (error) console.error(error);
  }, [error]);

  // The response is an image as a data URL. Anything else, such as an error page, is ignored.
  const imageDataUrl = data?.trim().startsWith("data:image/") ? data.trim() : undefined;
  const image = imageDataUrl && (
    <img
      className={`ui-checkin__${isBarcode ? "barcode" : "qr"}`}
      src={imageDataUrl}
      alt={t(isBarcode ? "KIV Checkin Barcode" : "KIV Checkin Qr Code", [code])}
    />
  );
  const text = <Message>{message}</Message>;
  const codeText = <CodeText fontSize={fontSize}>{code}</CodeText>;
  // Only a QR code in a wide window stands beside its texts. Barcodes, and both kinds in a narrow
  // window, use the stacked layout below, with the message first and the code under the picture.
  if (!isBarcode && !mobile) {
    return (
      <div className="ui-checkin ui-checkin--wide">
        {loading && <UiSpinner />}
        {image}
        <div className="ui-checkin__texts">
          {text}
          {codeText}
        </div>
      </div>
    );
  }
  return (
    <div className="ui-checkin">
      {text}
      {loading && <UiSpinner />}
      <div className="ui-checkin__picture">
        {image}
        {codeText}
      </div>
    </div>
  );
}

/**
 * Renders nothing for a missing or empty message, so callers need no check of their own.
 */
const Message = ({ children }: { children?: string | null }) =>
  children ? (
    <UiText size="medium" color="text_light">
      {children}
    </UiText>
  ) : null;

/**
 * Without a font size, the text takes the smaller of the two lengths, so that it shrinks on narrow
 * screens. In a window 320px wide, 11vw is 35.2px, which is below 2.5rem at a root size of 16px
 * (40px).
 */
const CodeText = ({ children, fontSize }: { children?: string; fontSize?: string | null }) =>
  children ? (
    <div className="ui-checkin__code" style={{ fontSize: fontSize || "min(2.5rem, 11vw)" }}>
      {children}
    </div>
  ) : null;
