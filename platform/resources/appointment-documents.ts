import { catalogue } from "../demo/catalogue.ts";
import { addVisitFile, removeVisitFile } from "../demo/health-records.ts";
import { mayUseBackOffice } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, service } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { appointments } from "./appointments-store.ts";
import { closedLink, healthFile } from "./health-files.ts";
import { namedAppointment } from "./reservations.ts";
import { resultFile } from "./results.ts";
import { findToken, tokenReason } from "./tokens-store.ts";
import { readFile } from "./uploads.ts";

const withDocument = (clinic: Clinic, downloadid: string) =>
  [...appointments(clinic).values()].find((one) => one.documents.some((each) => each.downloadid === downloadid));

/** Whose appointment the document belongs to. */
export const documentOwner = (clinic: Clinic, downloadid: string): string | undefined =>
  withDocument(clinic, downloadid)?.userid;

/** Files that belong to an appointment. */
export const appointmentDocuments: Endpoint[] = [
  rest("GET", "reservations/:id/downloads", "signedIn", {}, (call) =>
    ok({ results: namedAppointment(call).documents.map(({ content: _, ...document }) => document) }),
  ),

  rest("POST", "reservations/:id/downloads", "signedIn", { accepts: "filename content type custom_field" }, (call) => {
    const { clinic, person } = call;
    const one = namedAppointment(call);
    const document = { downloadid: clinic.newId(), ...readFile(call.data) };
    one.documents.push(document);
    const { activities, typologies } = catalogue(clinic);
    const activity = activities.find(({ activityid }) => activityid === one.activityid);
    const typology = typologies.find(({ typologyid }) => typologyid === activity?.typologyid);
    if (mayUseBackOffice(person)) {
      addVisitFile(clinic, one, [typology?.typologyTitle ?? "", activity?.activityTitle ?? ""], document);
    }
    const { content: _, ...stored } = document;
    return ok(stored);
  }),

  rest("DELETE", "reservations/:id/downloads/:downloadid", "signedIn", {}, (call) => {
    const { documents } = namedAppointment(call);
    const position = documents.findIndex(({ downloadid }) => downloadid === call.path.downloadid);
    if (position < 0) throw refusal("This document is no longer there.");
    documents.splice(position, 1);
    removeVisitFile(call.clinic, call.path.downloadid ?? "");
    return ok();
  }),

  service(
    "GET",
    "token.php/download/document",
    "unchecked",
    { accepts: "token mobile readonly action_performed" },
    ({ clinic, data }) => {
      const token = findToken(clinic, text(data.token), tokenReason.documentContent);
      const id = token?.entity_id ?? "";
      const ofHealthRecord = healthFile(clinic, id, data);
      if (ofHealthRecord) return ofHealthRecord;
      const documents = withDocument(clinic, id)?.documents;
      const document = documents?.find(({ downloadid }) => downloadid === id) ?? resultFile(id);
      if (!document) return closedLink();
      const [, type = "application/octet-stream", body = ""] =
        /^data:([^;,]*)[^,]*,(.*)$/s.exec(document.content) ?? [];
      return new Response(Buffer.from(body, "base64"), {
        headers: {
          "content-type": type,
          "content-disposition": `inline; filename*=UTF-8''${encodeURIComponent(document.filename)}`,
        },
      });
    },
  ),
];
