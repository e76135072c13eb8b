import { isOn } from "../../../../core/envelope.ts";
import { toIsoDate } from "../../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../../core/kiv.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { loadConfiguredScript } from "../../../../services/provider-script.ts";
import { accentColor } from "../../../../utilities/accent-color.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import type { PrescriptionAccess } from "../settings.ts";
import { openPanel, panelContent } from "./panel.ts";

declare global {
  interface Window {
    EPrescriptionWidget?: { createWidget(options: ReturnType<typeof osiguOptions>): void };
  }
}

const WIDGET = "osigu_widget";

/** The sandbox has an access of its own; a clinic's own access counts only when it is complete. */
function accessOf(KIV: Kiv, { use_sandbox, apikey_frontend, apisecret_frontend }: PrescriptionAccess) {
  const scripts = KIV.config.getInstanceConfig("prescriptionScripts");
  const standard = isOn(use_sandbox) ? scripts?.["osigu-sandbox"] : scripts?.osigu;
  const isOwn = !isOn(use_sandbox) && !empty(apikey_frontend) && !empty(apisecret_frontend);
  return isOwn
    ? { clientId: apikey_frontend, clientSecret: apisecret_frontend }
    : { clientId: standard?.clientId, clientSecret: standard?.clientSecret };
}

export function osiguOptions(KIV: Kiv, medicalLicenseNumber: string, patient: ReservationFields) {
  const { fname, lname, lname2, idnumber, gender, phone, email, birthday } = patient;
  const mayPass = KIV.config.isSettingOn("patientContactDataVisibility");
  const contact = (value?: string | null) => (mayPass && value && !empty(value) ? value : "");
  const born = contact(birthday);
  return {
    containerId: WIDGET,
    primaryColor: accentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")),
    errorColor: "#ee6f6f",
    ...accessOf(KIV, KIV.config.getInstanceConfig("prescriptionSoftwares")?.osigu ?? {}),
    locale: "es",
    doctor: { medicalLicenseNumber, countryCode: "MX" },
    patient: {
      givenNames: fname,
      surnames: `${lname}${empty(lname2) ? "" : ` ${lname2}`}`,
      identityDocumentCode: idnumber,
      phoneNumber: contact(phone).replace("+52", "").replace("+39", ""),
      emailAddress: contact(email),
      sex: gender === "F" ? "FEMALE" : "MALE",
      dateOfBirth: born && toIsoDate(KIV, born),
    },
    enabledFeatures: ["diagnoses"],
  };
}

export async function openOsigu(
  KIV: Kiv,
  licence: string,
  patient: ReservationFields,
  isWanted: () => boolean,
): Promise<void> {
  const { use_sandbox } = KIV.config.getInstanceConfig("prescriptionSoftwares")?.osigu ?? {};
  const scripts = KIV.config.getInstanceConfig("prescriptionScripts");
  const script = await loadConfiguredScript(KIV, isOn(use_sandbox) ? scripts?.["osigu-sandbox"] : scripts?.osigu);
  // The page may have been left while the script was on its way.
  if (!isWanted()) return script.remove();
  const close = openPanel(KIV, "osigu_widget_container", patient, [panelContent(KIV, "div", WIDGET)], () =>
    script.remove(),
  );
  try {
    if (!window.EPrescriptionWidget) throw new Error("The prescription script brought no widget");
    window.EPrescriptionWidget.createWidget(osiguOptions(KIV, licence, patient));
  } catch (failure) {
    close();
    throw failure;
  }
}
