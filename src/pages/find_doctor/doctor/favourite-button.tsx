/*
 * Toggles a doctor as favourite through the shared change tracker. A click sends the request, a
 * spinner replaces the heart meanwhile, and the heart changes once the tracker reports the
 * outcome.
 */
import { faHeart as faEmptyHeart } from "@fortawesome/free-regular-svg-icons";
import { faHeart } from "@fortawesome/free-solid-svg-icons";
import { useState } from "react";
import { notifyIfFailed, submitChange } from "../../../core/page/change-tracker.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import type { Doctor } from "../doctors.ts";
import { favouriteChange } from "./favourite-change.ts";

/**
 * Button that adds the doctor to the user's favourites or removes the doctor. If the request fails, the button keeps
 * its old state.
 */
export function FavouriteButton({ doctor }: { doctor: Doctor }) {
  const KIV = useKiv();
  // The doctor's field supplies the starting value only; afterwards this state decides what is
  // shown.
  const [isFavourite, setFavourite] = useState(Boolean(doctor.favorite));
  const [isSending, setSending] = useState(false);

  const toggleFavourite = async () => {
    // The button is not disabled while sending, so this check is what ignores a second click.
    if (isSending) return;
    setSending(true);
    const { resourceName = "" } = doctor;
    const resourceid = doctor.resourceid ?? "";
    const user = KIV.getLoggedUser();
    // Fixed before the request, so that sending and the outcome refer to the same target.
    const shouldBeFavourite = !isFavourite;
    await submitChange(KIV, favouriteChange, {
      subject: `favourite:${resourceid}`,
      subjectName: resourceName,
      data: { resourceid, shouldBeFavourite },
      show: notifyIfFailed,
      send: (requestContext) =>
        shouldBeFavourite
          ? user.setFavorite(resourceid, resourceName, requestContext)
          : user.unsetFavorite(resourceid, requestContext),
      // Anything but "made" restores the opposite of the target, which is the old state: when
      // removing a favourite, the target is false, so a failure sets true again.
      onOutcomeKnown: ({ state }) => setFavourite(state === "made" ? shouldBeFavourite : !shouldBeFavourite),
    });
    setSending(false);
  };

  // The label stays the same in both states; aria-pressed tells assistive technology which one
  // applies.
  return (
    <button
      type="button"
      className="qv-doctor__round"
      aria-pressed={isFavourite}
      aria-busy={isSending || undefined}
      aria-label={t("Find Doctor Favourite")}
      title={t("Find Doctor Favourite")}
      onClick={() => void toggleFavourite()}
    >
      {isSending ? (
        <UiIcon name="SpinnerThirdSolid" size="large" rotate />
      ) : (
        <UiIcon name={isFavourite ? faHeart : faEmptyHeart} size="large" />
      )}
    </button>
  );
}
