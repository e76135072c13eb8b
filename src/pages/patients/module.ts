import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type CustomButton, getCustomButtonToken, openCustomButton } from "../../records/custom-buttons.ts";
import type { Reservation, Reservations } from "../../records/reservation.ts";
import { ReservationFilter, type ReservationQuery } from "../../records/reservation-filter.ts";
import type { SubApp } from "../../screen/index.ts";
import { coverPage } from "../../shell/cover-page.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { ConsoleStore } from "./store.ts";

/** What both consoles and the print page share while the page runs. */
export interface PatientsApp extends SubApp {
  title: string;
  /** What the list on the device was asked for. */
  searchObject: ReservationFilter;
  reservations: Reservations;
  lastReservationAdded: Reservation | null;
  lastReservationModified: Reservation | null;
  store?: ConsoleStore;
  /** The latest request for the list; answers to earlier ones may belong to another patient. */
  listRequest?: symbol;
  listQuery?: ReservationQuery;
  /** The filter that the list answers to, as text: the current one may name the next patient already. */
  listFilter?: string;
  loadSearchObject(query: ReservationQuery): ReservationFilter;
  openReservationCustomButton(resid: Id, button: CustomButton): Promise<void>;
}

function takeHandedOver(KIV: Kiv, key: "last_reservation_added" | "last_reservation_modified"): Reservation | null {
  const fields = KIV.localStorage.take(key);
  return empty(fields) || !fields ? null : KIV.request("reservation:entity:new").set(fields);
}

export function createPatientsApp(KIV: Kiv): PatientsApp {
  const fresh = () => ({
    searchObject: new ReservationFilter(),
    reservations: KIV.request("reservation:entities:new"),
    lastReservationAdded: null,
    lastReservationModified: null,
    store: undefined,
    listRequest: undefined,
    listQuery: undefined,
    listFilter: undefined,
  });

  const app: PatientsApp = {
    name: "PatientsApp",
    page: "patients",
    title: "Menu patients",
    ...fresh(),
    onStart() {
      Object.assign(app, fresh(), {
        lastReservationAdded: takeHandedOver(KIV, "last_reservation_added"),
        lastReservationModified: takeHandedOver(KIV, "last_reservation_modified"),
      });
    },
    onStop() {
      app.reservations.reset();
      Object.assign(app, fresh());
    },
    loadSearchObject(query) {
      app.searchObject.formatDefaultParams(KIV, query);
      return app.searchObject.load(query);
    },
    async openReservationCustomButton(resid, button) {
      if (empty(KIV.config.getInstanceConfig(button))) return;
      await openCustomButton(KIV, button, () =>
        coverPage(KIV, () => getCustomButtonToken(KIV, button, resid).catch(() => undefined)),
      );
    },
  };
  return app;
}
