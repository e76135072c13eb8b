/*
 * Loads the osigu script, opens a service panel and lets the script draw its prescription form
 * inside. The options for the form combine the clinic's credentials, its accent colour, the
 * doctor's licence number and the patient's data. The order matters: the script supplies the
 * global widget object, and the panel supplies the element that the form is drawn into. The script
 * element is removed again when the form is no longer needed or could not be created.
 */
import { toIsoDate } from "../../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../../core/kiv.ts";
import { isFlagOn } from "../../../../core/platform-data.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { loadConfiguredScript } from "../../../../services/external-script.ts";
import { parseAccentColor } from "../../../../utilities/accent-color.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import type { PrescriptionCredentials } from "../settings.ts";
import { createPanelContentElement, openServicePanel } from "./panel.ts";
import { getPrescriptionScript } from "./prescription-script.ts";

declare global {
  interface Window {
    /**
     * Derives the parameter type from createWidgetOptions, so a change to the options there
     * changes this declaration too.
     */
    EPrescriptionWidget?: { createWidget(options: ReturnType<typeof createWidgetOptions>): void };
  }
}

/**
 * Used both for the element placed in the panel and as containerId, which must match for the
 * widget to find its place.
 */
const WIDGET_ELEMENT_ID = "osigu_widget";

/**
 * Returns the clinic's own API key and secret if both are set, otherwise the default ones. For the sandbox, always
 * returns the sandbox's defaults.
 */
function getOsiguCredentials(KIV: Kiv, { use_sandbox, apikey_frontend, apisecret_frontend }: PrescriptionCredentials) {
  const defaultAccess = getPrescriptionScript(KIV, "osigu");
  // Key and secret are taken as a pair: a clinic that has set only the key gets both defaults,
  // never a mix of the two.
  const hasOwnAccess = !isFlagOn(use_sandbox) && !empty(apikey_frontend) && !empty(apisecret_frontend);
  return hasOwnAccess
    ? { clientId: apikey_frontend, clientSecret: apisecret_frontend }
    : { clientId: defaultAccess?.clientId, clientSecret: defaultAccess?.clientSecret };
}

export function createWidgetOptions(KIV: Kiv, medicalLicenseNumber: string, patient: ReservationFields) {
  const { fname, lname, lname2, idnumber, gender, phone, email, birthday } = patient;
  const areContactsVisible = KIV.config.isSettingOn("patientContactDataVisibility");
  // With the setting off, phone, email and birthday are all sent as empty strings, while names and
  // identity number are still sent.
  const getVisibleContact = (value?: string | null) => (areContactsVisible && value && !empty(value) ? value : "");
  const birthdayText = getVisibleContact(birthday);
  // The phone loses its country prefix, so "+525512345678" becomes "5512345678". An empty second
  // surname adds no trailing space, and a hidden birthday stays an empty string without being
  // parsed as a date.
  return {
    containerId: WIDGET_ELEMENT_ID,
    primaryColor: parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")),
    errorColor: "#ee6f6f",
    ...getOsiguCredentials(KIV, KIV.config.getInstanceConfig("prescriptionSoftwares")?.osigu ?? {}),
    locale: "es",
    doctor: { medicalLicenseNumber, countryCode: "MX" },
    patient: {
      givenNames: fname,
      surnames: `${lname}${empty(lname2) ? "" : ` ${lname2}`}`,
      identityDocumentCode: idnumber,
      phoneNumber: getVisibleContact(phone).replace("+52", "").replace("+39", ""),
      emailAddress: getVisibleContact(email),
      sex: gender === "F" ? "FEMALE" : "MALE",
      dateOfBirth: birthdayText && toIsoDate(KIV, birthdayText),
    },
    enabledFeatures: ["diagnoses"],
  };
}

export async function openOsigu(
  KIV: Kiv,
  licence: string,
  patient: ReservationFields,
  isStillNeeded: () => boolean,
): Promise<void> {
  const scriptElement = await loadConfiguredScript(KIV, getPrescriptionScript(KIV, "osigu"));
  // Removes the script if the doctor has left the page or signed out while the script was loading.
  if (!isStillNeeded()) return scriptElement.remove();
  const close = openServicePanel(
    KIV,
    "osigu_widget_container",
    patient,
    [createPanelContentElement(KIV, "div", WIDGET_ELEMENT_ID)],
    () => scriptElement.remove(),
  );
  try {
    if (!window.EPrescriptionWidget) throw new Error("The prescription script brought no widget");
    window.EPrescriptionWidget.createWidget(createWidgetOptions(KIV, licence, patient));
  } catch (error) {
    // Closes the panel so that no empty one stays open, then passes the error on for the caller to
    // report.
    close();
    throw error;
  }
}
