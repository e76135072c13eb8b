import { useEffect } from "react";
import { t } from "../../phrases/translator.ts";
import { UiSpinner } from "../display/spinner.tsx";
import { UiText } from "../display/text.tsx";
import { useMobileLayout } from "../theme/theme-context.tsx";
import { useBinaryFetch } from "../use-binary-fetch.ts";
import "./checkin-code.css";

interface UiCheckinCodeProps {
  /** 0: QR code, 1: barcode, 2: the code alone. */
  type: number;
  code?: string;
  imgUrl?: string | null;
  message?: string | null;
  fontSize?: string | null;
}

export function UiCheckinCode({ type, ...rest }: UiCheckinCodeProps) {
  if (type === 0 || type === 1) return <PictureCode {...rest} isBarcode={type === 1} />;
  if (type !== 2) return null;
  return (
    <div className="ui-checkin">
      <Message>{rest.message}</Message>
      <Code fontSize={rest.fontSize}>{rest.code}</Code>
    </div>
  );
}

function PictureCode(props: Omit<UiCheckinCodeProps, "type"> & { isBarcode: boolean }) {
  const { code, imgUrl, message, fontSize, isBarcode } = props;
  const mobile = useMobileLayout();
  const { data, error, loading } = useBinaryFetch(imgUrl);
  useEffect(() => {
    if (error) console.error(error);
  }, [error]);

  // The address answers with a picture written as an address. An error page is no picture.
  const picture = data?.trim().startsWith("data:image/") ? data.trim() : undefined;
  const image = picture && (
    <img
      className={`ui-checkin__${isBarcode ? "barcode" : "qr"}`}
      src={picture}
      alt={t(isBarcode ? "KIV Checkin Barcode" : "KIV Checkin Qr Code", [code])}
    />
  );
  const text = <Message>{message}</Message>;
  const shownCode = <Code fontSize={fontSize}>{code}</Code>;
  if (!isBarcode && !mobile) {
    return (
      <div className="ui-checkin ui-checkin--wide">
        {loading && <UiSpinner />}
        {image}
        <div className="ui-checkin__texts">
          {text}
          {shownCode}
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
        {shownCode}
      </div>
    </div>
  );
}

const Message = ({ children }: { children?: string | null }) =>
  children ? (
    <UiText size="medium" color="text_light">
      {children}
    </UiText>
  ) : null;

const Code = ({ children, fontSize }: { children?: string; fontSize?: string | null }) =>
  children ? (
    <div className="ui-checkin__code" style={{ fontSize: fontSize || "min(2.5rem, 11vw)" }}>
      {children}
    </div>
  ) : null;
