import type { Endpoint } from "../kernel/endpoint.ts";
import { payments } from "../providers/payment-endpoints.ts";
import { agenda } from "./agenda.ts";
import { appointmentDocumentEndpoints } from "./appointment-documents.ts";
import { appointmentMessageEndpoints } from "./appointment-messages.ts";
import { availabilities } from "./availabilities.ts";
import { booking } from "./booking.ts";
import { bundleAndPrescriptionEndpoints } from "./bundles-and-prescriptions.ts";
import { catalogueEndpoints } from "./catalogue-lists.ts";
import { coupons } from "./coupons.ts";
import { duplicates } from "./duplicates.ts";
import { fileAndPageEndpoints } from "./files-and-pages.ts";
import { healthAccessEndpoints } from "./health-access.ts";
import { sharedFileEndpoints } from "./health-files.ts";
import { healthRecordEndpoints } from "./health-record.ts";
import { healthShareEndpoints } from "./health-shares.ts";
import { homeAndContactEndpoints } from "./home-and-contact.ts";
import { insurancePolicyEndpoints } from "./insurance-policies.ts";
import { messageEndpoints } from "./messages.ts";
import { observations } from "./observations.ts";
import { passwordEndpoints } from "./passwords.ts";
import { prescriptions } from "./prescriptions.ts";
import { requestToClinicEndpoints } from "./requests-to-clinic.ts";
import { reservationChangeEndpoints } from "./reservation-changes.ts";
import { reservations } from "./reservations.ts";
import { results } from "./results.ts";
import { reviewEndpoints } from "./reviews.ts";
import { searchPreviewEndpoints } from "./search-preview.ts";
import { sessions } from "./sessions.ts";
import { start } from "./start.ts";
import { talkToDoctor } from "./talk-to-doctor.ts";
import { taxCodeEndpoints } from "./tax-code.ts";
import { tokens } from "./tokens.ts";
import { users } from "./users.ts";
import { verificationCodeEndpoints } from "./verification-codes.ts";
import { voice } from "./voice.ts";

/** All endpoints of the platform. To add some, create a file in this folder that exports them, and add them here. */
export const endpoints: Endpoint[] = [
  ...start,
  ...sessions,
  ...verificationCodeEndpoints,
  ...passwordEndpoints,
  ...users,
  ...duplicates,
  ...taxCodeEndpoints,
  ...healthAccessEndpoints,
  ...healthRecordEndpoints,
  ...healthShareEndpoints,
  ...sharedFileEndpoints,
  ...tokens,
  ...catalogueEndpoints,
  ...bundleAndPrescriptionEndpoints,
  ...searchPreviewEndpoints,
  ...reviewEndpoints,
  ...messageEndpoints,
  ...results,
  ...talkToDoctor,
  ...homeAndContactEndpoints,
  ...reservations,
  ...availabilities,
  ...booking,
  ...coupons,
  ...insurancePolicyEndpoints,
  ...requestToClinicEndpoints,
  ...agenda,
  ...reservationChangeEndpoints,
  ...appointmentDocumentEndpoints,
  ...observations,
  ...prescriptions,
  ...appointmentMessageEndpoints,
  ...fileAndPageEndpoints,
  ...payments,
  ...voice,
];
