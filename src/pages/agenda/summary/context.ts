import { createContext, useContext } from "react";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import type { SummaryOperations } from "./operations.ts";
import { useSummary } from "./store.ts";

export const OperationsContext = createContext<SummaryOperations | undefined>(undefined);

export function useOperations(): SummaryOperations {
  const operations = useContext(OperationsContext);
  if (!operations) throw new Error("There is no appointment around this component");
  return operations;
}

export const useReservation = (): ReservationFields => useSummary(({ reservation }) => reservation.data);
