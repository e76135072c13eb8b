import { createContext, useContext } from "react";
import { useIsMobilePage, useIsNarrowWindow, useKiv } from "../../../kit/index.ts";

const IsMobileListContext = createContext(false);

/** Provides the layout to the whole page. It is measured only once, because each measurement slows the browser down. */
export const IsMobileListProvider = IsMobileListContext.Provider;

export const useIsMobileList = (): boolean => useContext(IsMobileListContext);

/**
 * True if the window is too narrow for the columns of a week, even if the rest of the page keeps the desktop layout.
 */
export function useDetectMobileList(): boolean {
  const { config } = useKiv();
  const isNarrow = useIsNarrowWindow();
  return useIsMobilePage() || (config.isLayoutLocked && isNarrow);
}
