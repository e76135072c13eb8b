import { createContext, type ReactNode, useContext, useLayoutEffect, useMemo, useSyncExternalStore } from "react";
import { adaptTheme } from "./adapt-theme.ts";
import { createCustomProperties } from "./custom-properties.ts";
import { type UiTheme, uiTheme } from "./theme.ts";

const ThemeContext = createContext<UiTheme>(uiTheme);

export const useUiTheme = (): UiTheme => useContext(ThemeContext);

/** Provides the theme to the components below it, and sets its values as CSS custom properties. */
export function UiThemeProvider({ theme = uiTheme, children }: { theme?: UiTheme; children?: ReactNode }) {
  const adaptedTheme = useMemo(() => adaptTheme(theme), [theme]);
  const properties = useMemo(() => createCustomProperties(adaptedTheme), [adaptedTheme]);
  // Sets them on the root element, because dialogs and popovers are rendered outside of this component.
  useLayoutEffect(() => {
    for (const [name, value] of Object.entries(properties)) document.documentElement.style.setProperty(name, value);
  }, [properties]);
  return <ThemeContext value={adaptedTheme}>{children}</ThemeContext>;
}

/** Whether the window is narrow. Components are rendered again when that changes. */
export const useMobileLayout = (): boolean => useMediaQuery(`(max-width: ${useUiTheme().layout.mobileView})`);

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
