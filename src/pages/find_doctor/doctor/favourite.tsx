import { faHeart as faEmptyHeart } from "@fortawesome/free-regular-svg-icons";
import { faHeart } from "@fortawesome/free-solid-svg-icons";
import { useState } from "react";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { Doctor } from "../doctors.ts";

/** Marks the doctor as a favourite, or takes the mark away. A refusal leaves it as it was. */
export function Favourite({ doctor }: { doctor: Doctor }) {
  const KIV = useKiv();
  const [isFavourite, setFavourite] = useState(Boolean(doctor.favorite));
  const [isSending, setSending] = useState(false);

  const change = async () => {
    if (isSending) return;
    setSending(true);
    const { resourceid, resourceName = "" } = doctor;
    const user = KIV.getLoggedUser();
    const outcome = awaitOutcome(KIV, { about: resourceName });
    try {
      await (isFavourite
        ? user.unsetFavorite(resourceid ?? "", outcome)
        : user.setFavorite(resourceid ?? "", resourceName, outcome));
      setFavourite(!isFavourite);
    } catch (refusal) {
      KIV.log(refusal);
      // Of an exception or a lost connection the person has been told already.
      const { result, msg } = (refusal ?? {}) as Partial<ResponseEnvelope>;
      if (result && !(refusal instanceof Error))
        outcome.tell({ type: "danger", msg: msg || t("Something Went Wrong") });
    }
    setSending(false);
  };

  return (
    <button
      type="button"
      className="qv-doctor__round"
      aria-pressed={isFavourite}
      aria-busy={isSending || undefined}
      aria-label={t("Find Doctor Favourite")}
      title={t("Find Doctor Favourite")}
      onClick={() => void change()}
    >
      {isSending ? (
        <UiIcon name="SpinnerThirdSolid" size="large" rotate />
      ) : (
        <UiIcon name={isFavourite ? faHeart : faEmptyHeart} size="large" />
      )}
    </button>
  );
}
