import { createContext, useContext } from "react";
import { assertApp } from "../core/assert-app.ts";
import type { Kiv } from "../core/kiv.ts";

export const KivContext = createContext<Kiv | undefined>(undefined);

export const KivProvider = KivContext.Provider;

/** Returns the application object. Works in all components that `createKitView` renders. */
export function useKiv(): Kiv {
  const KIV = useContext(KivContext);
  assertApp(KIV);
  return KIV;
}
