import { type ReactNode, useId } from "react";
import { renderTextWithPhoneLink } from "../../../kit/index.ts";
import { sanitizeClinicHtml } from "../../../kit/sanitize-html.ts";

interface FieldAttributes {
  id: string;
  name: string;
  "aria-invalid"?: true;
  "aria-required"?: true;
  describedBy?: string;
}

interface FieldFrameProps {
  name: string;
  label: string;
  isRequired?: boolean;
  /** A locked field cannot be edited, so it never counts as required. */
  isLocked?: boolean;
  error?: string;
  /** A hint below the input, which may contain HTML. */
  description?: string;
  isWide?: boolean;
  /** Set this for a group of radio buttons, which have their own labels. */
  isGroup?: boolean;
  children(attributes: FieldAttributes): ReactNode;
}

/** Shows a label above an input, and its error and description below. `name` is the platform's name of the field. */
export function FieldFrame(props: FieldFrameProps) {
  const { name, label, error, description, isWide, isGroup, children } = props;
  const isRequired = props.isRequired && !props.isLocked;
  const id = useId();
  const describedBy = [error && `${id}error`, description && `${id}about`].filter(Boolean).join(" ") || undefined;
  const requiredMark = isRequired && (
    <span className="qv-star" aria-hidden="true">
      {"\u00a0*"}
    </span>
  );
  const inputElement = children({
    id,
    name,
    "aria-invalid": error ? true : undefined,
    "aria-required": isRequired || undefined,
    describedBy,
  });
  const textsBelow = (
    <>
      {error && (
        // No alert role, because a screen reader would read all errors at once. `focusInvalidField` focuses the first
        // field with an error.
        <span id={`${id}error`} className="qv-input-error">
          {renderTextWithPhoneLink(error)}
        </span>
      )}
      {description && (
        <div
          id={`${id}about`}
          className="qv-profile__hint"
          // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
          dangerouslySetInnerHTML={sanitizeClinicHtml(description)}
        />
      )}
    </>
  );
  const className = `qv-profile__field${isWide ? " qv-profile__field--wide" : ""}`;
  if (isGroup) {
    return (
      <fieldset className={className} data-config-validator={name} aria-describedby={describedBy}>
        <legend className="qv-label">
          <span>{label}</span>
          {requiredMark}
        </legend>
        {inputElement}
        {textsBelow}
      </fieldset>
    );
  }
  return (
    <div className={className} data-config-validator={name}>
      <label className="qv-label" htmlFor={id}>
        <span>{label}</span>
        {requiredMark}
      </label>
      {inputElement}
      {textsBelow}
    </div>
  );
}
