import type { ReactNode } from "react";
import type { UiHeight } from "../theme/theme.ts";
import { useUiTheme } from "../theme/theme-context.tsx";
import "./input.css";

interface InputState {
  size?: UiHeight;
  error?: ReactNode;
  disabled?: boolean;
}

/** Returns the theme's styles for a text input (`field`) and for the box around it (`box`). */
export function useInputStyles({ size = "normal", error, disabled }: InputState = {}) {
  const { container, base } = useUiTheme().input;
  // The font size is set in the CSS file, because phones need a larger one.
  const { fontSize: _, ...fieldStyle } = base.standard;
  return {
    box: { ...container.standard[size], ...(error && container.error), ...(disabled && container.disabled) },
    field: {
      ...fieldStyle,
      ...(error && base.error),
      ...(disabled && base.disabled),
      // No vertical padding, because it would cut off the text of small inputs. The box sets the height.
      paddingTop: 0,
      paddingBottom: 0,
    },
  };
}
