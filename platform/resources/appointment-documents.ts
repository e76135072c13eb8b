/*
 * Manages the files attached to an appointment, which live in the appointment's own `documents`
 * array. Files added by staff also go to the patient's health record under the same id, and a
 * deletion removes the file from both places. Opening a file works differently: a token leads to
 * an id, which is tried as a health file, then as an appointment document and finally as a result.
 */
import { catalogue } from "../demo/catalogue.ts";
import { addFileToHealthRecord, removeFileFromHealthRecord } from "../demo/health-records.ts";
import { mayUseBackOffice } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, service } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { appointments } from "./appointments-store.ts";
import { createExpiredLinkResponse, createHealthDownloadResponse } from "./health-files.ts";
import { requireAppointment } from "./reservations.ts";
import { createResultFile } from "./results.ts";
import { findToken, tokenReasons } from "./tokens-store.ts";
import { parseUploadedFile } from "./uploads.ts";

/**
 * Goes through the clinic's appointments one by one, because documents have no index of their own.
 * The caller gets the whole appointment and must pick the document from it again.
 */
const findAppointmentByDocument = (clinic: Clinic, downloadid: string) =>
  [...appointments(clinic).values()].find((appointment) =>
    appointment.documents.some((document) => document.downloadid === downloadid),
  );

/** Returns the id of the patient whose appointment contains the document, or undefined if no appointment does. */
export const findAppointmentDocumentOwnerId = (clinic: Clinic, downloadid: string): string | undefined =>
  findAppointmentByDocument(clinic, downloadid)?.userid;

/**
 * Endpoints that list, add and delete the files of an appointment. The last one opens any document by its token,
 * including health documents and results.
 */
export const appointmentDocumentEndpoints: Endpoint[] = [
  rest("GET", "reservations/:id/downloads", "signedIn", { convention: "appointmentDocuments" }, (call) =>
    ok({ results: requireAppointment(call).documents.map(({ content: _, ...document }) => document) }),
  ),

  rest("POST", "reservations/:id/downloads", "signedIn", { accepts: "filename content type custom_field" }, (call) => {
    const { clinic, person } = call;
    const appointment = requireAppointment(call);
    const document = { downloadid: clinic.newId(), ...parseUploadedFile(call.data) };
    // Changes the appointment's array in place; nothing here writes the appointment back to the
    // store.
    appointment.documents.push(document);
    const { activities, typologies } = catalogue(clinic);
    const activity = activities.find(({ activityid }) => activityid === appointment.activityid);
    const typology = typologies.find(({ typologyid }) => typologyid === activity?.typologyid);
    // A file from a person without back-office rights stays only with the appointment. For staff,
    // the titles of the service type and the service go along, as empty texts if the catalogue
    // does not have them.
    if (mayUseBackOffice(person)) {
      addFileToHealthRecord(
        clinic,
        appointment,
        [typology?.typologyTitle ?? "", activity?.activityTitle ?? ""],
        document,
      );
    }
    return ok();
  }),

  rest(
    "DELETE",
    "reservations/:id/downloads/:downloadid",
    "signedIn",
    { convention: "appointmentDocuments" },
    (call) => {
      const { documents } = requireAppointment(call);
      const position = documents.findIndex(({ downloadid }) => downloadid === call.path.downloadid);
      // This check must come before `splice`, because a position of -1 would remove the last
      // document instead.
      if (position < 0) throw refusal("This document is no longer there.");
      documents.splice(position, 1);
      removeFileFromHealthRecord(call.clinic, call.path.downloadid ?? "");
      return ok();
    },
  ),

  service(
    "GET",
    "token.php/download/document",
    "unchecked",
    { accepts: "token mobile readonly action_performed" },
    ({ clinic, data }) => {
      const token = findToken(clinic, toText(data.token), tokenReasons.documentContent);
      const id = token?.entity_id ?? "";
      // The order decides which source answers: `createResultFile` is asked only if neither the
      // health files nor the appointments have the id.
      const healthFileResponse = createHealthDownloadResponse(clinic, id, data);
      if (healthFileResponse) return healthFileResponse;
      const documents = findAppointmentByDocument(clinic, id)?.documents;
      const document = documents?.find(({ downloadid }) => downloadid === id) ?? createResultFile(id);
      if (!document) return createExpiredLinkResponse();
      // Splits a data URL at its first comma. "data:application/pdf;base64,JVBE" gives the type
      // "application/pdf" and the body "JVBE"; parameters after the semicolon are dropped. Content
      // that does not match gives the default type and an empty body.
      const [, type = "application/octet-stream", body = ""] =
        /^data:([^;,]*)[^,]*,(.*)$/s.exec(document.content) ?? [];
      // Header values cannot carry every character, so the file name is percent-encoded as UTF-8.
      return new Response(Buffer.from(body, "base64"), {
        headers: {
          "content-type": type,
          "content-disposition": `inline; filename*=UTF-8''${encodeURIComponent(document.filename)}`,
        },
      });
    },
  ),
];
