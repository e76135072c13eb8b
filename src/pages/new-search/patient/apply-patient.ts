import type { Flag } from "../../../core/platform-data.ts";
import { setSelectedUser } from "../../../kit/clinic/patient-search.ts";
import { getPrescriptionSearch } from "../../../records/prescription-search.ts";
import { t } from "../../../translations/translator.ts";
import { isLocationCriterion } from "../criteria/criterion-helpers.ts";
import type { Search } from "../store/create-search.ts";
import { clearPreviousSelection } from "../store/fetch-lists.ts";
import { navigateToSearchQuery, updateSearchObjectFromCriteria } from "../store/search-route.ts";
import { clearCart, clearSelection } from "../store/selection-updates.ts";
import {
  type ClinicPatient,
  formatPatientAddress,
  getPatientPreselection,
  type PatientPreselectionSettings,
} from "./patient-preselection.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivPrefilterFavoriteLocation: Flag;
  }
}

function getPatientPreselectionSettings({ KIV: { config }, settings }: Search): PatientPreselectionSettings {
  return {
    usesLastInsurance: config.isSettingOn("preSelectLastBookedInsurance"),
    usesLastLocation: config.isSettingOn("kivPrefilterFavoriteLocation"),
    searchesProvinces: config.isSettingOn("activateProvincesResearch"),
    searchesRegions: config.isSettingOn("activateRegionsResearch"),
    usesClinicSystem: config.isSettingOn("forceKivPatientSearchOnLegacy"),
    usesAddress: settings.offersAddress,
  };
}

/** Passes the patient's address to the search, whose address field will use it once. */
export function applyPatientAddress(search: Search, patient: ClinicPatient): void {
  search.selectedPatientAddress =
    formatPatientAddress(patient, getPatientPreselectionSettings(search)) ?? search.selectedPatientAddress;
}

/**
 * Restarts the search for this patient, or without a patient, because every list may differ. Keeps the other
 * selections.
 */
export function updatePatientData(search: Search, patient?: ClinicPatient): void {
  const { KIV, searchObject, dispatch, getState } = search;
  try {
    // Clears the previous patient's insurance and location if their lists have not loaded yet. Otherwise the app would
    // select them for the next patient.
    for (const { name } of getState().criteria) {
      if (name === "insurances" || isLocationCriterion(name)) dispatch({ type: "CLEAR_PREV_SELECTION", name });
    }
    const fields = {
      ...searchObject.toJSON(),
      ...getPatientPreselection(patient, getPatientPreselectionSettings(search)),
    };
    searchObject.resetAndLoad(fields, { ...KIV.querystring, ...getState().originalQuery.forceQuerystring });
    navigateToSearchQuery(search, true);
  } catch (error) {
    KIV.log(error);
    KIV.execute("KIV:alert", { type: "danger", msg: t("Something went wrong.") });
  }
}

/** Removes the patient from the search and clears everything that was selected for that patient. */
export function resetSelectedUser(search: Search): void {
  const { KIV, searchObject } = search;
  const code = searchObject.get("prescription_code") || getPrescriptionSearch(KIV)?.prescription_code;
  const userid = searchObject.get("userid");
  // Saves whose prescription this is. If the next patient books, the booking page leaves the prescription out and shows
  // a notice.
  if (code && userid) KIV.localStorage.set("prescriptionPatient", { code, userid });
  search.store.dispatch(setSelectedUser(null));
  clearCart(search);
  for (const criterion of search.getState().criteria) {
    clearSelection(search, criterion);
    clearPreviousSelection(search, criterion.name);
  }
  updateSearchObjectFromCriteria(search);
  updatePatientData(search);
}
