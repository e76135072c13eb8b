import { createContext, type ReactNode, useContext, useId, useState } from "react";
import { UiText } from "../display/text.tsx";

/** Element ids of the title and description that a form field shows around its input. */
export const FieldContext = createContext<{ labelId?: string; descriptionId?: string }>({});

interface FieldOptions {
  /** Accessible name, if the input is not inside a form field with a title. */
  label?: string;
  placeholder?: string;
  error?: ReactNode;
  isRequired?: boolean;
}

/**
 * Connects an input with its title, description and error for screen readers. Set `attributes` on the focusable
 * element, and render `errorLine` after it.
 */
export function useField({ label, placeholder, error, isRequired }: FieldOptions) {
  const { labelId, descriptionId } = useContext(FieldContext);
  const errorId = useId();
  const descriptionIds = [error && errorId, descriptionId].filter(Boolean).join(" ");
  const attributes = {
    "aria-label": label ?? (labelId ? undefined : placeholder),
    "aria-labelledby": label ? undefined : labelId,
    "aria-describedby": descriptionIds || undefined,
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

/** State with the caller's value, which the user can change. A new value from the caller replaces it. */
export function useSyncedState<Value>(value: Value): [Value, (value: Value) => void] {
  const [currentValue, setCurrentValue] = useState(value);
  const [previousValue, setPreviousValue] = useState(value);
  if (previousValue !== value) {
    setPreviousValue(value);
    setCurrentValue(value);
  }
  return [previousValue === value ? currentValue : value, setCurrentValue];
}
