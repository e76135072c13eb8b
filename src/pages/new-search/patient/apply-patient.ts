import type { Flag } from "../../../core/envelope.ts";
import { setSelectedUser } from "../../../kit/clinic/patient-search.ts";
import { t } from "../../../phrases/translator.ts";
import { prescriptionSearch } from "../../../records/prescription-search.ts";
import { isLocation } from "../criteria/keys.ts";
import { clear, emptyCart } from "../store/answers.ts";
import { forgetWishes } from "../store/fetching.ts";
import { navigateToSearchQuery, updateSearchObjectFromCriteria } from "../store/route.ts";
import type { Search } from "../store/search.ts";
import { type ClinicPatient, type PatientSettings, patientAddress, patientSearchFields } from "./patient-fields.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivPrefilterFavoriteLocation: Flag;
  }
}

function readSettings({ KIV: { config }, settings }: Search): PatientSettings {
  return {
    takesInsurance: config.isSettingOn("preSelectLastBookedInsurance"),
    takesPlace: config.isSettingOn("kivPrefilterFavoriteLocation"),
    searchesProvinces: config.isSettingOn("activateProvincesResearch"),
    searchesRegions: config.isSettingOn("activateRegionsResearch"),
    usesClinicSystem: config.isSettingOn("forceKivPatientSearchOnLegacy"),
    usesAddress: settings.offersAddress,
  };
}

/** The address field of the places takes the patient's address, once. */
export function applyPatientAddress(search: Search, patient: ClinicPatient): void {
  search.selectedPatientAddress = patientAddress(patient, readSettings(search)) ?? search.selectedPatientAddress;
}

/** Begins the search anew for this patient, or for nobody: every list may differ. What was answered else stays. */
export function updatePatientData(search: Search, patient?: ClinicPatient): void {
  const { KIV, searchObject, dispatch, getState } = search;
  try {
    // Insurance and place are the new patient's, also where the lists have not come yet.
    for (const { name } of getState().criteria) {
      if (name === "insurances" || isLocation(name)) dispatch({ type: "CLEAR_PREV_SELECTION", name });
    }
    const fields = { ...searchObject.toJSON(), ...patientSearchFields(patient, readSettings(search)) };
    searchObject.resetAndLoad(fields, { ...KIV.querystring, ...getState().originalQuery.forceQuerystring });
    navigateToSearchQuery(search, true);
  } catch (error) {
    KIV.log(error);
    KIV.execute("KIV:alert", { type: "danger", msg: t("Something went wrong.") });
  }
}

/** The search is about nobody any more, and what was answered for that patient is open again. */
export function resetSelectedUser(search: Search): void {
  const { KIV, searchObject } = search;
  const code = searchObject.get("prescription_code") || prescriptionSearch(KIV)?.prescription_code;
  const userid = searchObject.get("userid");
  // The booking leaves it out for the next one, and says so.
  if (code && userid) KIV.localStorage.set("prescriptionUsedFor", { code, userid });
  search.store.dispatch(setSelectedUser(null));
  emptyCart(search);
  for (const criterion of search.getState().criteria) {
    clear(search, criterion);
    forgetWishes(search, criterion.name);
  }
  updateSearchObjectFromCriteria(search);
  updatePatientData(search);
}
