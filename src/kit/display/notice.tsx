/*
 * Shows a message in a box that can be clicked as a whole and can have a close button, each only
 * if its callback is given.
 */
import type { ReactNode } from "react";
import { t } from "../../translations/translator.ts";
import { getClickableProps, joinClasses } from "../element-props.ts";
import type { UiPadding } from "../theme/theme.ts";
import { UiIcon } from "./icon.tsx";
import "./notice.css";

interface UiNoticeProps {
  children: ReactNode;
  type?: "success" | "warning" | "danger";
  padding?: UiPadding;
  customClass?: string;
  onClick?: () => void;
  onClose?: () => void;
}

export function UiNotice({ children, type, padding = "small", customClass, onClick, onClose }: UiNoticeProps) {
  return (
    <div
      className={joinClasses(
        "ui-notice",
        type && `ui-notice--${type}`,
        !!onClick && "ui-notice--clickable",
        customClass,
      )}
      style={{ padding: `var(--ui-padding-${padding})` }}
      {...getClickableProps(onClick)}
    >
      <div className="ui-notice__message">{children}</div>
      {onClose && (
        <button
          type="button"
          className="ui-notice__close"
          aria-label={t("Close")}
          onClick={(event) => {
            // The button lies inside the clickable box, so without this a click on it would bubble
            // up and call `onClick` too. Enter and Space need no such step, since the box ignores
            // keys pressed on elements inside it.
            event.stopPropagation();
            onClose();
          }}
        >
          <UiIcon name="XmarkSolid" size="standard" />
        </button>
      )}
    </div>
  );
}
