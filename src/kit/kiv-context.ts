import { createContext, useContext } from "react";
import type { Kiv } from "../core/kiv.ts";
import { requireApp } from "../core/require-app.ts";

export const KivContext = createContext<Kiv | undefined>(undefined);

export const KivProvider = KivContext.Provider;

/** Returns the application object. Works in all components that `createKitView` renders. */
export function useKiv(): Kiv {
  const KIV = useContext(KivContext);
  requireApp(KIV);
  return KIV;
}
