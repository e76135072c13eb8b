import { createContext, useContext } from "react";
import type { PatientsApp } from "./patients-app.ts";

const PatientsContext = createContext<PatientsApp | null>(null);

export const PatientsProvider = PatientsContext.Provider;

export function usePatientsApp(): PatientsApp {
  const app = useContext(PatientsContext);
  if (!app) throw new Error("The patients' page is not there");
  return app;
}
