import { createContext, type ReactNode, useContext, useLayoutEffect, useMemo, useSyncExternalStore } from "react";
import { customProperties } from "./custom-properties.ts";
import { type UiTheme, uiTheme } from "./theme.ts";
import { themeInUse } from "./theme-in-use.ts";

const ThemeContext = createContext<UiTheme>(uiTheme);

export const useUiTheme = (): UiTheme => useContext(ThemeContext);

/** Hands the theme to the components below it, and its values to the style sheets. */
export function UiThemeProvider({ theme = uiTheme, children }: { theme?: UiTheme; children?: ReactNode }) {
  const inUse = useMemo(() => themeInUse(theme), [theme]);
  const properties = useMemo(() => customProperties(inUse), [inUse]);
  // On the root element, because dialogs and popovers are drawn at the end of the page and not inside this tree.
  useLayoutEffect(() => {
    for (const [name, value] of Object.entries(properties)) document.documentElement.style.setProperty(name, value);
  }, [properties]);
  return <ThemeContext value={inUse}>{children}</ThemeContext>;
}

/** Whether the phone layout is in force; components that use it are drawn again when that changes. */
export const useMobileLayout = (): boolean => useWindowQuery(`(max-width: ${useUiTheme().layout.mobileView})`);

export function useWindowQuery(condition: string): boolean {
  const query = useMemo(() => window.matchMedia?.(condition), [condition]);
  return useSyncExternalStore(
    (changed) => {
      query?.addEventListener("change", changed);
      return () => query?.removeEventListener("change", changed);
    },
    () => query?.matches ?? false,
  );
}
