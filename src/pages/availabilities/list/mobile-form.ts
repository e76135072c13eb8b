import { createContext, useContext } from "react";
import { useKiv, useMobileLayout, useWindowForm } from "../../../kit/index.ts";

const MobileForm = createContext(false);

/** Asked once for the page, since each question makes the browser lay the page out. */
export const MobileFormProvider = MobileForm.Provider;

/** Whether to draw the phone form. */
export const useMobileForm = (): boolean => useContext(MobileForm);

/** A week's columns need a wide window, also where a page in use keeps the desktop's layout. */
export function useTimesForm(): boolean {
  const { config } = useKiv();
  const isNarrow = useMobileLayout();
  return useWindowForm() || (config.keepsLayout && isNarrow);
}
