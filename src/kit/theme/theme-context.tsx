import { createContext, type ReactNode, useContext, useLayoutEffect, useMemo, useSyncExternalStore } from "react";
import { adaptThemeToApp } from "./adapt-theme-to-app.ts";
import { createCustomProperties } from "./custom-properties.ts";
import { type UiTheme, uiTheme } from "./theme.ts";

const ThemeContext = createContext<UiTheme>(uiTheme);

export const useUiTheme = (): UiTheme => useContext(ThemeContext);

/** Provides the theme to the components below it, and sets its values as CSS custom properties. */
export function UiThemeProvider({ theme = uiTheme, children }: { theme?: UiTheme; children?: ReactNode }) {
  const adaptedTheme = useMemo(() => adaptThemeToApp(theme), [theme]);
  const properties = useMemo(() => createCustomProperties(adaptedTheme), [adaptedTheme]);
  // Sets the properties on the root element, because dialogs and popovers are rendered outside of this component.
  useLayoutEffect(() => {
    for (const [name, value] of Object.entries(properties)) document.documentElement.style.setProperty(name, value);
  }, [properties]);
  return <ThemeContext value={adaptedTheme}>{children}</ThemeContext>;
}

/** Returns whether the window is narrow, and renders the component again when that changes. */
export const useIsNarrowWindow = (): boolean => useMediaQuery(`(max-width: ${useUiTheme().layout.mobileView})`);

export function useMediaQuery(condition: string): boolean {
  const query = useMemo(() => window.matchMedia?.(condition), [condition]);
  return useSyncExternalStore(
    (onChange) => {
      query?.addEventListener("change", onChange);
      return () => query?.removeEventListener("change", onChange);
    },
    () => query?.matches ?? false,
  );
}
