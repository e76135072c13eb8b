/*
 * Hands the page's shared state object to components below the provider; the hook throws outside
 * it, because the context defaults to null.
 */
import { createContext, useContext } from "react";
import type { PatientsApp } from "./patients-app.ts";

const PatientsAppContext = createContext<PatientsApp | null>(null);

export const PatientsAppProvider = PatientsAppContext.Provider;

export function usePatientsApp(): PatientsApp {
  const app = useContext(PatientsAppContext);
  if (!app) throw new Error("The patients' page is not there");
  return app;
}
