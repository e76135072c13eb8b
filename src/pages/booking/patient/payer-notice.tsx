/*
 * Shows a warning when the insurance of a booking may not suit the person booked for.
 * TimePayerNotice gathers the slot, the person and whether an insurance was chosen from the store,
 * then hands them to PayerNotice, which loads the check on demand and displays the text it
 * resolves to.
 */
import { useEffect, useState } from "react";
import { UiNotice, useKiv } from "../../../kit/index.ts";
import type { ChosenPayer } from "../../../visit/payer-doubt.ts";
import { type BookableUser, isPayerChosen, useAvailabilities } from "../../../visit/store/index.ts";
import { readVisit } from "../../../visit/visit.ts";
import { isPaidByPrescription } from "../rules.ts";

interface PayerNoticeProps extends ChosenPayer {
  person: BookableUser | null | undefined;
}

/** The insurance may not be that of the person who is booked for. */
export function PayerNotice({ person, insuranceid, title, isChosen }: PayerNoticeProps) {
  const KIV = useKiv();
  const [doubt, setDoubt] = useState("");
  useEffect(() => {
    // Belongs to this run of the effect. The cleanup sets it to false, so a slow answer for an
    // earlier person cannot overwrite the newer one.
    let isCurrent = true;
    // Removes the previous person's warning at once, since the next answer arrives asynchronously.
    setDoubt("");
    import("../../../visit/payer-doubt.ts")
      .then(({ payerDoubt }) => payerDoubt(KIV, person, { insuranceid, title, isChosen }))
      .then((text) => isCurrent && setDoubt(text), KIV.log);
    return () => {
      isCurrent = false;
    };
  }, [KIV, person, insuranceid, title, isChosen]);
  return doubt ? (
    <UiNotice type="warning" customClass="qv-patient-notice">
      {doubt}
    </UiNotice>
  ) : null;
}

/** Whether the time was found for an insurance that somebody has named. */
export function useIsPayerChosen(): boolean {
  const KIV = useKiv();
  const isNamed = useAvailabilities(isPayerChosen);
  // Falls back to the saved visit when the store's criteria name no insurance; a missing "time"
  // entry counts as false.
  return isNamed || Boolean(readVisit(KIV, "time")?.isPayerChosen);
}

/** The same for a chosen time. */
export function TimePayerNotice() {
  const KIV = useKiv();
  const [slot] = useAvailabilities((state) => state.selectedAvailabilities);
  const isChosen = useIsPayerChosen();
  const person = useAvailabilities(({ usersList, bookingData: { userid } }) =>
    usersList.find(({ id }) => String(id) === String(userid)),
  );
  const isPrescribed = useAvailabilities((state) => isPaidByPrescription(KIV, state));
  // This return has to come after all the hooks above, which must run in every render.
  if (!slot || isPrescribed) return null;
  const payer = { insuranceid: slot.insuranceid, title: slot.insurance_title ?? "", isChosen };
  return <PayerNotice person={person} {...payer} />;
}
