import { faHeart as faEmptyHeart } from "@fortawesome/free-regular-svg-icons";
import { faHeart } from "@fortawesome/free-solid-svg-icons";
import { useState } from "react";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { Doctor } from "../doctors.ts";

/** Marks the doctor as a favourite, or takes the mark away. A failure leaves it as it was. */
export function Favourite({ doctor }: { doctor: Doctor }) {
  const KIV = useKiv();
  const [isFavourite, setFavourite] = useState(Boolean(doctor.favorite));
  const [isSending, setSending] = useState(false);

  const change = async () => {
    if (isSending) return;
    setSending(true);
    const { resourceid, resourceName = "" } = doctor;
    const user = KIV.getLoggedUser();
    try {
      await (isFavourite ? user.unsetFavorite(resourceid ?? "") : user.setFavorite(resourceid ?? "", resourceName));
      setFavourite(!isFavourite);
    } catch (refusal) {
      KIV.log(refusal);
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
