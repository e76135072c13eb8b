import { useEffect, useState } from "react";
import { UiNotice, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { lookUpOwner } from "../../../records/user-requests.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type Availability, slotsOf } from "../../../visit/slot.ts";
import { getSearchAnswers, isRescheduling, useAvailabilities } from "../../../visit/store/index.ts";

/** What can be paid online needs no card that the clinic keeps. */
const takesCard = ({ payment_method_required, payment_required }: Availability) =>
  !empty(payment_method_required) && empty(payment_required);

/** Whoever has no account, and can leave no card, must not choose a time that takes one, unless their visit is booked. */
export function CardNotice() {
  const KIV = useKiv();
  const isNeeded = useAvailabilities(
    (state) => !isRescheduling(state) && getSearchAnswers(state).flatMap(slotsOf).some(takesCard),
  );
  const [isBarred, setBarred] = useState(false);
  useEffect(() => {
    if (!isNeeded) return;
    // The session of somebody who comes once knows only what they have typed.
    lookUpOwner(KIV).then(
      (own) => setBarred(own !== undefined && empty(own.user_payment) && empty(own.user_payment_info?.payment_method)),
      KIV.log,
    );
  }, [KIV, isNeeded]);
  return isNeeded && isBarred && <UiNotice type="warning">{t("Kiv Card Needed")}</UiNotice>;
}
