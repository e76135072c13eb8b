import { useEffect, useState } from "react";
import { UiNotice, useKiv } from "../../../kit/index.ts";
import { fetchSignedInUser } from "../../../records/user-requests.ts";
import { type Availability, getSlots } from "../../../scheduling/slot.ts";
import { getSearchAnswers, isRescheduling, useAvailabilities } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** True if this slot can be booked only with a stored payment card. A slot that is paid online needs no stored card. */
const needsStoredCard = ({ payment_method_required, payment_required }: Availability) =>
  !empty(payment_method_required) && empty(payment_required);

/**
 * Warns one-time users, who cannot store a card, about slots that need one. Not shown when an appointment is
 * rescheduled.
 */
export function PaymentCardWarning() {
  const KIV = useKiv();
  const isNeeded = useAvailabilities(
    (state) => !isRescheduling(state) && getSearchAnswers(state).flatMap(getSlots).some(needsStoredCard),
  );
  const [isCardMissing, setCardMissing] = useState(false);
  useEffect(() => {
    if (!isNeeded) return;
    // Fetches the user's record, because the session of a one-time user contains only the fields of the registration form.
    fetchSignedInUser(KIV).then(
      (userFields) =>
        setCardMissing(
          userFields !== undefined &&
            empty(userFields.user_payment) &&
            empty(userFields.user_payment_info?.payment_method),
        ),
      KIV.log,
    );
  }, [KIV, isNeeded]);
  return isNeeded && isCardMissing && <UiNotice type="warning">{t("Kiv Card Needed")}</UiNotice>;
}
