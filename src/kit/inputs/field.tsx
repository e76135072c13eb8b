import { createContext, type ReactNode, useContext, useId, useState } from "react";
import { UiText } from "../display/text.tsx";

/** Ids of the title and description that a form field puts around its input. */
export const FieldContext = createContext<{ labelId?: string; descriptionId?: string }>({});

interface FieldOptions {
  /** Names the input where no form field with a title stands around it. */
  label?: string;
  placeholder?: string;
  error?: ReactNode;
  isRequired?: boolean;
}

/**
 * Ties an input to its title, description and error. `attributes` belong on the focusable element; `errorLine` is drawn
 * after it, and is read out when it appears.
 */
export function useField({ label, placeholder, error, isRequired }: FieldOptions) {
  const { labelId, descriptionId } = useContext(FieldContext);
  const errorId = useId();
  const described = [error && errorId, descriptionId].filter(Boolean).join(" ");
  const attributes = {
    "aria-label": label ?? (labelId ? undefined : placeholder),
    "aria-labelledby": label ? undefined : labelId,
    "aria-describedby": described || undefined,
    "aria-invalid": error ? true : undefined,
    "aria-required": isRequired || undefined,
  };
  return { attributes, errorLine: error ? <FieldError id={errorId}>{error}</FieldError> : null };
}

export const FieldError = ({ id, children }: { id?: string; children: ReactNode }) => (
  <div id={id} role="alert">
    <UiText color="danger">{children}</UiText>
  </div>
);

/** The text that an input shows: the caller's, each time the caller changes it, and what the user typed since. */
export function useFollowedValue<Value>(value: Value): [Value, (value: Value) => void] {
  const [shown, show] = useState(value);
  const [followed, follow] = useState(value);
  if (followed !== value) {
    follow(value);
    show(value);
  }
  return [followed === value ? shown : value, show];
}
