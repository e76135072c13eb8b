import { type ReactNode, useId } from "react";
import { withPhone } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";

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
  /** Nobody can answer it here, so nothing is demanded. */
  isLocked?: boolean;
  error?: string;
  /** Markup. */
  description?: string;
  isWide?: boolean;
  /** For a group of radios, which carry labels of their own. */
  isGroup?: boolean;
  children(attributes: FieldAttributes): ReactNode;
}

/** Label above an input, its explanation and its error below. The name is what the platform calls the field. */
export function FieldFrame(props: FieldFrameProps) {
  const { name, label, error, description, isWide, isGroup, children } = props;
  const isRequired = props.isRequired && !props.isLocked;
  const id = useId();
  const describedBy = [error && `${id}error`, description && `${id}about`].filter(Boolean).join(" ") || undefined;
  const star = isRequired && (
    <span className="qv-star" aria-hidden="true">
      {"\u00a0*"}
    </span>
  );
  const control = children({
    id,
    name,
    "aria-invalid": error ? true : undefined,
    "aria-required": isRequired || undefined,
    describedBy,
  });
  const below = (
    <>
      {error && (
        // Heard with the first faulty field (`focusError`); as alerts all of them would speak at once.
        <span id={`${id}error`} className="qv-input-error">
          {withPhone(error)}
        </span>
      )}
      {description && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup
        <div id={`${id}about`} className="qv-profile__hint" dangerouslySetInnerHTML={safeMarkup(description)} />
      )}
    </>
  );
  const className = `qv-profile__field${isWide ? " qv-profile__field--wide" : ""}`;
  if (isGroup) {
    return (
      <fieldset className={className} data-config-validator={name} aria-describedby={describedBy}>
        <legend className="qv-label">
          {label}
          {star}
        </legend>
        {control}
        {below}
      </fieldset>
    );
  }
  return (
    <div className={className} data-config-validator={name}>
      <label className="qv-label" htmlFor={id}>
        {label}
        {star}
      </label>
      {control}
      {below}
    </div>
  );
}
