import { createContext, useContext } from "react";

const MobileForm = createContext(false);

/** Asked once for the page, since each question makes the browser lay the page out. */
export const MobileFormProvider = MobileForm.Provider;

/** Whether to draw the phone form. */
export const useMobileForm = (): boolean => useContext(MobileForm);
