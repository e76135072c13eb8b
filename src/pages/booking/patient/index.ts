import "./patient.css";

export { BookForSection } from "./book-for.tsx";
export {
  AnnouncementsSection,
  CommunicationContactsSection,
  RequiredFieldsNote,
  WaitingListCheckbox,
} from "./notices.tsx";
export { OperatorPatientSection } from "./operator-patient.tsx";
