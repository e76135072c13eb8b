import { useCallback, useEffect, useRef, useState } from "react";
import type { Id } from "../../../core/platform-data.ts";
import { UiRating, UiSpinner, useKiv } from "../../../kit/index.ts";
import { REVIEWS_PER_PAGE, type Review } from "../../../records/reviews.ts";
import { t } from "../../../translations/translator.ts";
import { convertMeasureOrder } from "../../../utilities/numbers.ts";

interface ReviewsProps {
  resourceid: Id;
  onNoReviews: () => void;
}

/** Shows patients' reviews of the doctor. Loads the next page of reviews when the user scrolls to the end. */
export function Reviews({ resourceid, onNoReviews }: ReviewsProps) {
  const KIV = useKiv();
  const [reviews, setReviews] = useState<Review[]>([]);
  const [isLoading, setLoading] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [isComplete, setComplete] = useState(false);
  const paging = useRef({ next: 1, isFetching: false });

  const loadNextPage = useCallback(async () => {
    const current = paging.current;
    if (current.isFetching) return;
    current.isFetching = true;
    setLoading(true);
    setFailed(false);
    try {
      const page = await KIV.request("resource:review", resourceid, current.next);
      if (page.length === 0 && current.next === 1) onNoReviews();
      current.next += 1;
      setComplete(page.length < REVIEWS_PER_PAGE);
      setReviews((previousReviews) => [...previousReviews, ...page]);
    } catch (failure) {
      // Shows a retry button. If some reviews are already shown, scrolling to the end again also loads the next page.
      KIV.log(failure);
      setFailed(true);
    }
    current.isFetching = false;
    setLoading(false);
  }, [KIV, resourceid, onNoReviews]);

  useEffect(() => void loadNextPage(), [loadNextPage]);

  const [endElement, setEndElement] = useState<HTMLElement | null>(null);
  // Creates a new observer after each page. If the end of the list is still visible, the old observer would not report
  // it again.
  useEffect(() => {
    if (!endElement || reviews.length === 0) return;
    const observer = new IntersectionObserver(([endEntry]) => endEntry?.isIntersecting && void loadNextPage());
    observer.observe(endElement);
    return () => observer.disconnect();
  }, [endElement, reviews.length, loadNextPage]);

  return (
    <>
      <ul className="qv-reviews">
        {reviews.map(({ name, date, text, avg_rating }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: new reviews are only added at the end
          <li key={index}>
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
          <button type="button" className="qv-button" onClick={() => void loadNextPage()}>
            {t("Retry")}
          </button>
        </div>
      )}
      {!isComplete && <div ref={setEndElement} className="ui-entries__end" />}
    </>
  );
}
