import type { Endpoint } from "../kernel/endpoint.ts";
import { paymentEndpoints } from "../providers/payment-endpoints.ts";
import { agendaEndpoints } from "./agenda.ts";
import { appointmentDocumentEndpoints } from "./appointment-documents.ts";
import { appointmentMessageEndpoints } from "./appointment-messages.ts";
import { availabilityEndpoints } from "./availabilities.ts";
import { bookingEndpoints } from "./booking.ts";
import { bundleAndPrescriptionEndpoints } from "./bundles-and-prescriptions.ts";
import { catalogueEndpoints } from "./catalogue-lists.ts";
import { couponEndpoints } from "./coupons.ts";
import { duplicateCheckEndpoints } from "./duplicates.ts";
import { fileAndPageEndpoints } from "./files-and-pages.ts";
import { healthAccessEndpoints } from "./health-access.ts";
import { sharedFileEndpoints } from "./health-files.ts";
import { healthRecordEndpoints } from "./health-record.ts";
import { healthShareEndpoints } from "./health-shares.ts";
import { homeAndContactEndpoints } from "./home-and-contact.ts";
import { insurancePolicyEndpoints } from "./insurance-policies.ts";
import { messageEndpoints } from "./messages.ts";
import { observationEndpoints } from "./observations.ts";
import { passwordEndpoints } from "./passwords.ts";
import { prescriptionEndpoints } from "./prescriptions.ts";
import { requestToClinicEndpoints } from "./requests-to-clinic.ts";
import { reservationChangeEndpoints } from "./reservation-changes.ts";
import { reservationEndpoints } from "./reservations.ts";
import { resultEndpoints } from "./results.ts";
import { reviewEndpoints } from "./reviews.ts";
import { searchPreviewEndpoints } from "./search-preview.ts";
import { sessionEndpoints } from "./sessions.ts";
import { appStartEndpoints } from "./start.ts";
import { talkToDoctorEndpoints } from "./talk-to-doctor.ts";
import { taxCodeEndpoints } from "./tax-code.ts";
import { tokenEndpoints } from "./tokens.ts";
import { userEndpoints } from "./users.ts";
import { verificationCodeEndpoints } from "./verification-codes.ts";
import { voiceEndpoints } from "./voice.ts";

/** All endpoints of the platform. To add some, create a file in this folder that exports them, and add them here. */
export const endpoints: Endpoint[] = [
  ...appStartEndpoints,
  ...sessionEndpoints,
  ...verificationCodeEndpoints,
  ...passwordEndpoints,
  ...userEndpoints,
  ...duplicateCheckEndpoints,
  ...taxCodeEndpoints,
  ...healthAccessEndpoints,
  ...healthRecordEndpoints,
  ...healthShareEndpoints,
  ...sharedFileEndpoints,
  ...tokenEndpoints,
  ...catalogueEndpoints,
  ...bundleAndPrescriptionEndpoints,
  ...searchPreviewEndpoints,
  ...reviewEndpoints,
  ...messageEndpoints,
  ...resultEndpoints,
  ...talkToDoctorEndpoints,
  ...homeAndContactEndpoints,
  ...reservationEndpoints,
  ...availabilityEndpoints,
  ...bookingEndpoints,
  ...couponEndpoints,
  ...insurancePolicyEndpoints,
  ...requestToClinicEndpoints,
  ...agendaEndpoints,
  ...reservationChangeEndpoints,
  ...appointmentDocumentEndpoints,
  ...observationEndpoints,
  ...prescriptionEndpoints,
  ...appointmentMessageEndpoints,
  ...fileAndPageEndpoints,
  ...paymentEndpoints,
  ...voiceEndpoints,
];
