/*
 * Loads a doctor's reviews page by page and flattens each one, together with up to two survey
 * answers, into a single `Review`.
 */
import type { Kiv } from "../core/kiv.ts";
import { getResponseItems, type Id } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";

/** A patient's review of a doctor. */
export interface Review {
  name: string;
  date: string;
  text?: string;
  /** In percent. */
  avg_rating?: number | string;
}

interface SurveyAnswer {
  text?: string;
  avg_choices?: number | string;
}

interface PlatformReview {
  review: { login_fname?: string | null; reviews_response_submitted_date: string };
  first_answer?: SurveyAnswer | null;
  second_answer?: SurveyAnswer | null;
}

export const REVIEWS_PER_PAGE = 10;

function convertToReview({ review, first_answer, second_answer }: PlatformReview): Review {
  const entry = {
    name: String(review.login_fname ?? "").toUpperCase(),
    date: review.reviews_response_submitted_date,
  };
  // The second answer is preferred, and the first is used only if the second has no rating. With
  // ratings 80 and 60 for the first and second, the review shows 60.
  const ratedAnswer = [second_answer, first_answer].find((answer) => !empty(answer?.avg_choices));
  // Without a rating the review keeps just its name and date: the text of an unrated answer is
  // dropped.
  return ratedAnswer ? { ...entry, text: ratedAnswer.text || "", avg_rating: ratedAnswer.avg_choices } : entry;
}

/**
 * Fetches one page of a doctor's reviews. Rejects after an error. No message is shown, because reviews are not
 * essential.
 */
export async function fetchDoctorReviews(KIV: Kiv, resourceid: Id, page: number): Promise<Review[]> {
  const response = await KIV.ajax<PlatformReview[]>({
    fetch_fn: "search_reviews_data",
    ajax: {
      data: { resourceid, selectedTime: "all_time_without_today", status: 1, limit: REVIEWS_PER_PAGE, page },
      options: { method: "GET" },
    },
    background: true,
  });
  // `?.` makes a missing response reject too, instead of causing a TypeError.
  return response?.result === "OK" ? getResponseItems(response.return).map(convertToReview) : Promise.reject(response);
}
