import "./patient.css";

export { AppointmentFor, BOOKED_PATIENT } from "./appointment-for.tsx";
export { BookForSection, RequestedFamilyMember } from "./book-for.tsx";
export { BookedPatient, OperatorPatientSection } from "./booked-patient.tsx";
export {
  AnnouncementsSection,
  CommunicationContactsSection,
  RequiredFieldsNote,
  WaitingListCheckbox,
} from "./booking-notices.tsx";
