import type { Endpoint } from "../kernel/endpoint.ts";
import { payments } from "../providers/pay.ts";
import { agenda } from "./agenda.ts";
import { appointmentDocuments } from "./appointment-documents.ts";
import { availabilities } from "./availabilities.ts";
import { booking } from "./booking.ts";
import { catalogueLists } from "./catalogue-lists.ts";
import { contactCodes } from "./contact-codes.ts";
import { coupons } from "./coupons.ts";
import { criteriaSearch } from "./criteria-search.ts";
import { duplicates } from "./duplicates.ts";
import { healthAccess } from "./health-access.ts";
import { healthFiles } from "./health-files.ts";
import { healthRecord } from "./health-record.ts";
import { healthShares } from "./health-shares.ts";
import { links } from "./links.ts";
import { messageLists } from "./messages.ts";
import { observations } from "./observations.ts";
import { passwords } from "./passwords.ts";
import { patientServices } from "./patient-services.ts";
import { insurancePolicies } from "./policies.ts";
import { prescriptions } from "./prescriptions.ts";
import { requestsToClinic } from "./requests-to-clinic.ts";
import { reservationChanges } from "./reservation-changes.ts";
import { reservations } from "./reservations.ts";
import { results } from "./results.ts";
import { reviews } from "./reviews.ts";
import { searchChecks } from "./search-checks.ts";
import { sessions } from "./sessions.ts";
import { start } from "./start.ts";
import { talkToDoctor } from "./talk-to-doctor.ts";
import { taxCode } from "./tax-code.ts";
import { tokens } from "./tokens.ts";
import { users } from "./users.ts";
import { visitMessages } from "./visit-messages.ts";
import { voice } from "./voice.ts";

/** Everything that the platform answers. A new resource is a file that exports its endpoints, and a line here. */
export const endpoints: Endpoint[] = [
  ...start,
  ...sessions,
  ...contactCodes,
  ...passwords,
  ...users,
  ...duplicates,
  ...taxCode,
  ...healthAccess,
  ...healthRecord,
  ...healthShares,
  ...healthFiles,
  ...tokens,
  ...catalogueLists,
  ...criteriaSearch,
  ...searchChecks,
  ...reviews,
  ...messageLists,
  ...results,
  ...talkToDoctor,
  ...patientServices,
  ...reservations,
  ...availabilities,
  ...booking,
  ...coupons,
  ...insurancePolicies,
  ...requestsToClinic,
  ...agenda,
  ...reservationChanges,
  ...appointmentDocuments,
  ...observations,
  ...prescriptions,
  ...visitMessages,
  ...links,
  ...payments,
  ...voice,
];
