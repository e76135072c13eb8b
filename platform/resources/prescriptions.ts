import { ok, refusal } from "../kernel/answers.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { namedAppointment } from "./reservations.ts";

/** What the clinic tells each prescription service about the doctor. */
const LICENCE = "MX-301-7788";
const fileName = (prescription: string) => `prescription-${prescription}.txt`;

const ownPatientOf = (call: SignedInCall) => {
  const visit = namedAppointment({ ...call, path: { id: text(call.data.resid) } });
  if (visit.resourceid !== call.path.resourceid) throw refusal("This is another doctor's appointment.");
  return visit;
};

/** The demo has no service but the one that the clinic's settings name; each takes the token that it understands. */
export const prescriptions: Endpoint[] = [
  rest("POST", "resources/:resourceid/prescriptions/_token", "backOffice", { accepts: "resid" }, (call) => {
    const { clinic, data } = call;
    if (clinic.settings.defaultPrescriptionProvider !== "nexodata") return ok({ token: LICENCE });
    if (!text(data.resid)) throw refusal("This service needs to know the appointment.");
    return ok({ token: `http://${clinic.host}/demo/prescription?for=${ownPatientOf(call).resid}` });
  }),

  rest("POST", "resources/:resourceid/prescriptions/:id/_upload", "backOffice", { accepts: "resid token" }, (call) => {
    const id = call.path.id ?? "";
    const content = `data:text/plain;base64,${Buffer.from(`Prescription ${id}`).toString("base64")}`;
    ownPatientOf(call).documents.push({
      downloadid: call.clinic.newId(),
      filename: fileName(id),
      type: "",
      content,
      custom_field: "",
    });
    return ok();
  }),

  rest("DELETE", "resources/:resourceid/prescriptions/:id", "backOffice", { accepts: "resid token" }, (call) => {
    const { documents } = ownPatientOf(call);
    const position = documents.findIndex(({ filename }) => filename === fileName(call.path.id ?? ""));
    if (position < 0) throw refusal("This prescription was never stored.", "VELQUIN_DOWNLOAD_NOT_FOUND");
    documents.splice(position, 1);
    return ok();
  }),

  rest("POST", "resources/:resourceid/ehr/_getredirectionurl", "backOffice", { accepts: "memberid" }, ({ clinic }) =>
    ok({ redirection_url: `http://${clinic.host}/demo/outside-record` }),
  ),
];
