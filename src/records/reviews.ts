import { type Id, itemsOf } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";

/** What a patient wrote about a doctor. */
export interface Review {
  name: string;
  date: string;
  text?: string;
  /** Percentage. */
  avg_rating?: number | string;
}

interface SurveyAnswer {
  text?: string;
  avg_choices?: number | string;
}

interface ReviewItem {
  review: { login_fname?: string | null; reviews_response_submitted_date: string };
  first_answer?: SurveyAnswer | null;
  second_answer?: SurveyAnswer | null;
}

export const REVIEWS_A_PAGE = 10;

function toReview({ review, first_answer, second_answer }: ReviewItem): Review {
  const entry = {
    name: String(review.login_fname ?? "").toUpperCase(),
    date: review.reviews_response_submitted_date,
  };
  const rated = [second_answer, first_answer].find((answer) => !empty(answer?.avg_choices));
  return rated ? { ...entry, text: rated.text || "", avg_rating: rated.avg_choices } : entry;
}

/** One page of a doctor's reviews. They are a supplement, so nobody is told of a failure; the caller is rejected. */
export async function resourceReviews(KIV: Kiv, resourceid: Id, page: number): Promise<Review[]> {
  const answer = await KIV.ajax<ReviewItem[]>({
    fetch_fn: "search_reviews_data",
    ajax: {
      data: { resourceid, selectedTime: "all_time_without_today", status: 1, limit: REVIEWS_A_PAGE, page },
      options: { method: "GET" },
    },
    background: true,
  });
  return answer?.result === "OK" ? itemsOf(answer.return).map(toReview) : Promise.reject(answer);
}
