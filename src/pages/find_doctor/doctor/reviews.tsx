import { useCallback, useEffect, useRef, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import { UiRating, UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { REVIEWS_A_PAGE, type Review } from "../../../records/reviews.ts";
import { convertMeasureOrder } from "../../../utilities/numbers.ts";

interface ReviewsProps {
  resourceid: Id;
  /** The doctor has none. */
  onNone: () => void;
}

/** What patients wrote, ten at a time as the end of the list comes into sight. */
export function Reviews({ resourceid, onNone }: ReviewsProps) {
  const KIV = useKiv();
  const [reviews, setReviews] = useState<Review[]>([]);
  const [isLoading, setLoading] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [isWhole, setWhole] = useState(false);
  const paging = useRef({ next: 1, isAsking: false });

  const askForMore = useCallback(async () => {
    const current = paging.current;
    if (current.isAsking) return;
    current.isAsking = true;
    setLoading(true);
    setFailed(false);
    try {
      const page = await KIV.request("resource:review", resourceid, current.next);
      if (page.length === 0 && current.next === 1) onNone();
      current.next += 1;
      setWhole(page.length < REVIEWS_A_PAGE);
      setReviews((before) => [...before, ...page]);
    } catch (failure) {
      // Whoever scrolls to the end once more asks for the same page, too.
      KIV.log(failure);
      setFailed(true);
    }
    current.isAsking = false;
    setLoading(false);
  }, [KIV, resourceid, onNone]);

  useEffect(() => void askForMore(), [askForMore]);

  const [end, setEnd] = useState<HTMLElement | null>(null);
  // Watched anew with each page, since the end may still be in sight.
  useEffect(() => {
    if (!end || reviews.length === 0) return;
    const watcher = new IntersectionObserver(([mark]) => mark?.isIntersecting && void askForMore());
    watcher.observe(end);
    return () => watcher.disconnect();
  }, [end, reviews.length, askForMore]);

  return (
    <>
      <ul className="qv-reviews">
        {reviews.map(({ name, date, text, avg_rating }, position) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: reviews are only ever added at the end
          <li key={position}>
            <UiRating value={convertMeasureOrder(Number(avg_rating) || 0, 100, 5)} size="medium" />
            {text && <p>{text}</p>}
            <p className="qv-reviews__writer">
              {name} - {date}
            </p>
          </li>
        ))}
      </ul>
      {isLoading && <UiSpinner />}
      {hasFailed && (
        <div className="qv-stack" role="status">
          <p>{t("Find Doctor Reviews Failed")}</p>
          <button type="button" className="qv-button" onClick={() => void askForMore()}>
            {t("Retry")}
          </button>
        </div>
      )}
      {!isWhole && <div ref={setEnd} className="ui-entries__end" />}
    </>
  );
}
