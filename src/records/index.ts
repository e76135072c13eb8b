import type { Kiv } from "../core/kiv.ts";
import * as catalogue from "./catalogue.ts";
import { registerCatalogueRecords } from "./catalogue-requests.ts";
import { MultipleReservations, Reservation, Reservations, registerReservationRecords } from "./reservation.ts";
import { registerUserRecords, User, Users } from "./user.ts";

const entities = { ...catalogue, MultipleReservations, Reservation, Reservations, User, Users };

declare module "../core/kiv.ts" {
  interface AppMembers {
    /** The record types that all pages share. */
    Entities: typeof entities;
  }
}

/** Registers the record types that all pages share. Pages create and fetch records with `KIV.request`. */
export function registerSharedRecords(KIV: Kiv): void {
  KIV.Entities = entities;
  registerUserRecords(KIV);
  registerReservationRecords(KIV);
  registerCatalogueRecords(KIV);
}
