import { createContext, useContext } from "react";
import { useKiv, useMobileLayout } from "../../../kit/index.ts";

const MobileForm = createContext(false);

/** Asked once for the page, since each question makes the browser lay the page out. */
export const MobileFormProvider = MobileForm.Provider;

/** Whether to draw the phone form. */
export const useMobileForm = (): boolean => useContext(MobileForm);

/** Follows the window's width; the phone app always has the phone form. */
export function useWindowForm(): boolean {
  const KIV = useKiv();
  useMobileLayout();
  return KIV.config.isMobile();
}
