import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import type { SubApp } from "../../framework/index.ts";
import { type CustomButtonName, getCustomButtonToken, openCustomButtonUrl } from "../../records/custom-buttons.ts";
import type { Reservation, Reservations } from "../../records/reservation.ts";
import { ReservationFilter, type ReservationQuery } from "../../records/reservation-filter.ts";
import { runWithLoadingMask } from "../../shell/run-with-loading-mask.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { ConsoleStore } from "./store.ts";

/** State that both consoles and the print page share while the patients page is open. */
export interface PatientsApp extends SubApp {
  title: string;
  /** Filter of the list request. */
  searchObject: ReservationFilter;
  reservations: Reservations;
  lastReservationAdded: Reservation | null;
  lastReservationModified: Reservation | null;
  store?: ConsoleStore;
  /**
   * Identifies the latest list request. Responses to earlier requests are ignored, because they may belong to another
   * patient.
   */
  latestListRequest?: symbol;
  listQuery?: ReservationQuery;
  /** Filter (as JSON) of the latest list request. `searchObject` may already have the next patient's filter. */
  loadedListFilter?: string;
  loadSearchObject(query: ReservationQuery): ReservationFilter;
  openReservationCustomButton(resid: Id, button: CustomButtonName): Promise<void>;
}

function takeStoredReservation(
  KIV: Kiv,
  key: "last_reservation_added" | "last_reservation_modified",
): Reservation | null {
  const fields = KIV.localStorage.take(key);
  return empty(fields) || !fields ? null : KIV.request("reservation:entity:new").set(fields);
}

export function createPatientsApp(KIV: Kiv): PatientsApp {
  const createInitialState = () => ({
    searchObject: new ReservationFilter(),
    reservations: KIV.request("reservation:entities:new"),
    lastReservationAdded: null,
    lastReservationModified: null,
    store: undefined,
    latestListRequest: undefined,
    listQuery: undefined,
    loadedListFilter: undefined,
  });

  const app: PatientsApp = {
    name: "PatientsApp",
    page: "patients",
    title: "Menu patients",
    ...createInitialState(),
    onStart() {
      Object.assign(app, createInitialState(), {
        lastReservationAdded: takeStoredReservation(KIV, "last_reservation_added"),
        lastReservationModified: takeStoredReservation(KIV, "last_reservation_modified"),
      });
    },
    onStop() {
      app.reservations.reset();
      Object.assign(app, createInitialState());
    },
    loadSearchObject(query) {
      app.searchObject.formatDefaultParams(KIV, query);
      return app.searchObject.load(query);
    },
    async openReservationCustomButton(resid, button) {
      if (empty(KIV.config.getInstanceConfig(button))) return;
      await openCustomButtonUrl(KIV, button, () =>
        runWithLoadingMask(KIV, () => getCustomButtonToken(KIV, button, resid)).catch((error) => {
          // After an error without a reason, the user has already seen an alert.
          if (error) KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
          return undefined;
        }),
      );
    },
  };
  return app;
}
