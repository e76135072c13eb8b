import { useId } from "react";
import { joinClasses } from "../../kit/element-props.ts";
import { t } from "../../translations/translator.ts";
import "./loaders.css";

interface SvgSpinnerProps {
  size?: "xsmall" | "small" | "medium" | "large";
  /** "white" on a coloured background. */
  classColor?: string;
}

/** The same spinner as at the start of the app, in several sizes. */
export function SvgSpinner({ size = "small", classColor }: SvgSpinnerProps) {
  // Each spinner needs its own gradient. A shared one would disappear when the first spinner is hidden.
  const gradient = useId();
  return (
    <div className={joinClasses("qv-spinner-wrapper", size)} role="status" aria-label={t("Loading")}>
      <svg className={joinClasses("qv-spinner", classColor)} viewBox="0 0 52 52" aria-hidden="true">
        <defs>
          <linearGradient id={gradient}>
            <stop className="qv-spinner-stop-color" offset="50%" stopOpacity="1" />
            <stop className="qv-spinner-stop-color" offset="70%" stopOpacity=".5" />
            <stop className="qv-spinner-stop-color" offset="100%" stopOpacity="0" />
          </linearGradient>
        </defs>
        <circle
          className="qv-spinner-path"
          cx="26"
          cy="26"
          r="22"
          fill="transparent"
          strokeWidth="4"
          stroke={`url(#${gradient})`}
        />
      </svg>
    </div>
  );
}

export const LoaderEllipsis = () => <span className="qv-loader-ellipsis" role="status" aria-label={t("Loading")} />;
