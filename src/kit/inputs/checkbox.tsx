import { type ReactNode, useId } from "react";
import { UiIcon } from "../display/icon.tsx";
import { joinClasses } from "../element-props.ts";
import { useField } from "./use-field.tsx";
import "./checkbox.css";

type CheckMarkShape = "standard" | "round";

interface UiCheckboxProps<Value> {
  checked?: boolean;
  value?: Value;
  onClick?: (value: Value | undefined) => void;
  type?: CheckMarkShape;
  /** The text next to the box. */
  children?: ReactNode;
  /** Whether a click on the text also changes the checkbox. */
  isTextClickable?: boolean;
  /** Accessible name of a checkbox without text. */
  label?: string;
  error?: string;
  disabled?: boolean;
  e2eid?: string;
}

export function UiCheckbox<Value>(props: UiCheckboxProps<Value>) {
  const { checked = false, value, onClick, type = "standard", children, label, error, disabled } = props;
  const [boxId, textId] = [useId(), useId()];
  const { attributes, errorLine } = useField({ label, error });
  return (
    <div className="ui-checkbox">
      <div className="ui-checkbox__row">
        {/* biome-ignore lint/a11y/useSemanticElements: a native checkbox would change its state itself, but here the caller decides */}
        <button
          id={boxId}
          type="button"
          role="checkbox"
          aria-checked={checked}
          className="ui-checkbox__box"
          disabled={disabled}
          onClick={() => onClick?.(value)}
          data-e2eid={props.e2eid}
          {...attributes}
          aria-labelledby={children ? textId : attributes["aria-labelledby"]}
        >
          <CheckMark checked={checked} type={type} />
        </button>
        {children && (
          <div id={textId} className="ui-checkbox__text">
            {props.isTextClickable ? <label htmlFor={boxId}>{children}</label> : children}
          </div>
        )}
      </div>
      {errorLine}
    </div>
  );
}

/** Only the drawn box, for rows that are clickable as a whole. */
export const CheckMark = ({ checked, type = "standard" }: { checked: boolean; type?: CheckMarkShape }) => (
  <span className={joinClasses("ui-check-mark", `ui-check-mark--${type}`, checked && "ui-check-mark--checked")}>
    {checked && <UiIcon name="CheckSolid" />}
  </span>
);
