/*
 * Supplies generated doctor reviews and fixed certification scores. The reviews are computed from
 * the doctor's id for each request, so the same id gives the same texts and ratings, while the
 * dates move along with the clinic's clock.
 */
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { toInteger, toText } from "../kernel/fields.ts";
import { ok } from "../kernel/responses.ts";
import { DAY_SECONDS } from "../kernel/time.ts";

const reviewTexts: [name: string, percent: number, words: string][] = [
  ["Giorgio", 100, "Took the time to explain everything."],
  ["Lucia", 80, "Kind and precise. I waited ten minutes."],
  ["Stefan", 100, "I felt in good hands from the first minute."],
  ["Paola", 60, "Good visit, but the room was hard to find."],
  ["Emma", 100, "Answered all my questions."],
  ["Rocco", 80, ""],
];

export const reviewEndpoints: Endpoint[] = [
  fn(
    "GET",
    "search_reviews_data",
    "anyone",
    { accepts: "resourceid selectedTime status limit page" },
    ({ clinic, data }) => {
      // The number of reviews depends on the last digit of the doctor's id. Some doctors have none, so that the app is
      // tested with lists of different lengths.
      const doctor = toInteger(data.resourceid);
      // Id 7 gives 35 % 23 = 12 reviews, and id 10 gives none.
      const doctorReviews = Array.from({ length: ((doctor % 10) * 5) % 23 }, (_, position) => {
        // Starts at a different text for neighbouring ids and wraps around: id 7 begins at index 1
        // of the six.
        const [login_fname, avg_choices, reviewText] = reviewTexts[(position + doctor) % reviewTexts.length] ?? [
          "",
          0,
          "",
        ];
        // Newest first: the reviews are 2, 8, 14 and more days old.
        return {
          review: {
            login_fname,
            reviews_response_submitted_date: clinic.date(clinic.wallSeconds() - (position * 6 + 2) * DAY_SECONDS),
          },
          first_answer: { text: reviewText, avg_choices: "" },
          second_answer: { text: reviewText, avg_choices },
        };
      });
      const limit = toInteger(data.limit) || 10;
      // Page 2 with the default limit of 10 starts at index 10, so 12 reviews leave two for it.
      const first = limit * (Math.max(toInteger(toText(data.page)), 1) - 1);
      return ok(doctorReviews.slice(first, first + limit));
    },
  ),

  rest("GET", "haldencertifications/_scores", "unchecked", {}, ({ clinic }) =>
    ok({
      url: `http://${clinic.host}/demo/embed.html`,
      stars: 4.5,
      certificate_value: 91,
      total_opinion_count: 1284,
    }),
  ),
];
