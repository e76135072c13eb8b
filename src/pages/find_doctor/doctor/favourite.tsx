/*
 * Draws the heart button of a doctor and sends the user's choice through `makeChange`. The heart
 * doesn't change at the click: a spinner takes its place until the outcome is known, and only
 * `onKnown` sets the new value.
 */
import { faHeart as faEmptyHeart } from "@fortawesome/free-regular-svg-icons";
import { faHeart } from "@fortawesome/free-solid-svg-icons";
import { useState } from "react";
import { makeChange, tellFailure } from "../../../core/page/ledger.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { Doctor } from "../doctors.ts";
import { favourite } from "./favourite-change.ts";

/** Marks the doctor as a favourite, or takes the mark away. A refusal leaves it as it was. */
export function Favourite({ doctor }: { doctor: Doctor }) {
  const KIV = useKiv();
  const [isFavourite, setFavourite] = useState(Boolean(doctor.favorite));
  const [isSending, setSending] = useState(false);

  const change = async () => {
    // A second click during sending would start another change under the same `matter`, based on a
    // value that is about to be replaced.
    if (isSending) return;
    setSending(true);
    const { resourceName = "" } = doctor;
    const resourceid = doctor.resourceid ?? "";
    const user = KIV.getLoggedUser();
    // Fixed at the click, so that `send` and `onKnown` speak of the same wish.
    const isWanted = !isFavourite;
    await makeChange(KIV, favourite, {
      matter: `favourite:${resourceid}`,
      about: resourceName,
      data: { resourceid, isWanted },
      show: tellFailure,
      send: (outcome) =>
        isWanted ? user.setFavorite(resourceid, resourceName, outcome) : user.unsetFavorite(resourceid, outcome),
      // With an empty heart `isWanted` is true: "made" fills the heart, and another state sets
      // false, the value before the click.
      onKnown: ({ state }) => setFavourite(state === "made" ? isWanted : !isWanted),
    });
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
