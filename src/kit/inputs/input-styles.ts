import type { ReactNode } from "react";
import type { UiHeight } from "../theme/theme.ts";
import { useUiTheme } from "../theme/theme-context.tsx";
import "./input.css";

interface InputState {
  size?: UiHeight;
  error?: ReactNode;
  disabled?: boolean;
}

/** The theme's styles for an input to type into and for the box around it. */
export function useInputStyles({ size = "normal", error, disabled }: InputState = {}) {
  const { container, base } = useUiTheme().input;
  // The sheet sets the letters' size, as phones need greater ones.
  const { fontSize: _, ...field } = base.standard;
  return {
    box: { ...container.standard[size], ...(error && container.error), ...(disabled && container.disabled) },
    field: {
      ...field,
      ...(error && base.error),
      ...(disabled && base.disabled),
      // The box gives the height; an inner spacing above and below would cut the letters of small inputs.
      paddingTop: 0,
      paddingBottom: 0,
    },
  };
}
