import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { requireAppointment } from "./reservations.ts";

/** Licence number of the demo doctor. Most prescription services receive it as their token. */
const DOCTOR_LICENCE_NUMBER = "MX-301-7788";
const createPrescriptionFileName = (prescription: string) => `prescription-${prescription}.txt`;

const requireDoctorAppointment = (call: SignedInCall) => {
  const appointment = requireAppointment({ ...call, path: { id: toText(call.data.resid) } });
  if (appointment.resourceid !== call.path.resourceid) throw refusal("This is another doctor's appointment.");
  return appointment;
};

/**
 * Endpoints for prescriptions that doctors write with an external service, and for the patient's record in another
 * system. The prescription service "nexodata" receives the URL of a page as its token, the others the doctor's licence
 * number.
 */
export const prescriptionEndpoints: Endpoint[] = [
  rest("POST", "resources/:resourceid/prescriptions/_token", "backOffice", { accepts: "resid" }, (call) => {
    const { clinic, data } = call;
    if (clinic.settings.defaultPrescriptionProvider !== "nexodata") return ok({ token: DOCTOR_LICENCE_NUMBER });
    if (!toText(data.resid)) throw refusal("This service needs to know the appointment.");
    return ok({ token: `http://${clinic.host}/demo/prescription?for=${requireDoctorAppointment(call).resid}` });
  }),

  rest("POST", "resources/:resourceid/prescriptions/:id/_upload", "backOffice", { accepts: "resid token" }, (call) => {
    const id = call.path.id ?? "";
    const content = `data:text/plain;base64,${Buffer.from(`Prescription ${id}`).toString("base64")}`;
    requireDoctorAppointment(call).documents.push({
      downloadid: call.clinic.newId(),
      filename: createPrescriptionFileName(id),
      type: "",
      content,
      custom_field: "",
    });
    return ok();
  }),

  rest("DELETE", "resources/:resourceid/prescriptions/:id", "backOffice", { accepts: "resid token" }, (call) => {
    const { documents } = requireDoctorAppointment(call);
    const position = documents.findIndex(({ filename }) => filename === createPrescriptionFileName(call.path.id ?? ""));
    if (position < 0) throw refusal("This prescription was never stored.", "VELQUIN_DOWNLOAD_NOT_FOUND");
    documents.splice(position, 1);
    return ok();
  }),

  rest("POST", "resources/:resourceid/ehr/_getredirectionurl", "backOffice", { accepts: "memberid" }, ({ clinic }) =>
    ok({ redirection_url: `http://${clinic.host}/demo/outside-record` }),
  ),
];
