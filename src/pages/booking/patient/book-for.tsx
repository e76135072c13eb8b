import { useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import { leaveForProfile } from "../kept-booking.ts";
import { selectPatient } from "./choose-patient.ts";
import { PersonChoice } from "./person-choice.tsx";

/** For whom a patient books. */
export function BookForSection() {
  const people = useAvailabilities((state) => state.usersList);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  const select = useStoreAction(selectPatient);
  const leave = useStoreAction(leaveForProfile);
  return <PersonChoice people={people} chosen={userid} onChoose={select} onAdd={() => leave("profile/family/new")} />;
}
