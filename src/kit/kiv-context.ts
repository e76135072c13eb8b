import { createContext, useContext } from "react";
import { requireApp } from "../core/app-argument.ts";
import type { Kiv } from "../core/kiv.ts";

export const KivContext = createContext<Kiv | undefined>(undefined);

export const KivProvider = KivContext.Provider;

/** The application object, for the components of a page that `kitView` shows. */
export function useKiv(): Kiv {
  const KIV = useContext(KivContext);
  requireApp(KIV);
  return KIV;
}
