import { useId } from "react";
import { classes } from "../../kit/elements.ts";
import { t } from "../../phrases/translator.ts";
import "./loaders.css";

interface SvgSpinnerProps {
  size?: "xsmall" | "small" | "medium" | "large";
  /** "white" on a coloured ground. */
  classColor?: string;
}

/** The page's own start-up spinner, in the size of what waits. */
export function SvgSpinner({ size = "small", classColor }: SvgSpinnerProps) {
  // Each has a gradient of its own: a shared one vanishes with the first spinner that is hidden.
  const gradient = useId();
  return (
    <div className={classes("qv-spinner-wrapper", size)} role="status" aria-label={t("Loading")}>
      <svg className={classes("qv-spinner", classColor)} viewBox="0 0 52 52" aria-hidden="true">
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
