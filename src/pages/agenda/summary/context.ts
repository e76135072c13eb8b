/*
 * Hands the components of an appointment page their operations through a React context, which
 * throws if no provider stands above them, and the reservation's fields through a selector on the
 * summary store.
 */
import { createContext, useContext } from "react";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { useSummaryState } from "./store.ts";
import type { SummaryOperations } from "./summary-operations.ts";

export const SummaryOperationsContext = createContext<SummaryOperations | undefined>(undefined);

export function useSummaryOperations(): SummaryOperations {
  const operations = useContext(SummaryOperationsContext);
  if (!operations) throw new Error("There is no appointment around this component");
  return operations;
}

export const useReservation = (): ReservationFields => useSummaryState(({ reservation }) => reservation.data);
