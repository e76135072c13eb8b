/*
 * Checks how the platform's raw episodes become the sorted episodes that the pages display. Each
 * test passes partial episodes through `toSortedEpisodes` and then looks at the date, the order,
 * the title or the tags of the result. An episode gets its position in the arguments as id, so
 * expected orders can be read as indexes.
 */
import { expect, it } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { getEpisodeTitle, isListedUnderTag, toSortedEpisodes } from "./episodes.ts";

/**
 * Every setting reads as undefined, so the dates expected below hold for a clinic that has
 * configured nothing.
 */
const KIV = fakeKiv({ config: { getInstanceConfig: () => undefined } });
const createDisplayedEpisodes = (...episodes: Partial<EpisodeFields>[]) =>
  toSortedEpisodes(
    KIV,
    episodes.map((episode, index) => ({ episodeid: String(index), ...episode })),
  );

/**
 * The earliest date stands last and one date is null, so taking the first document, or failing to
 * leave out the null, would not give 03/02/2021.
 */
const documents = [
  { downloadid: "1", date: null },
  { downloadid: "2", date: "04/03/2021" },
  { downloadid: "3", date: "03/02/2021" },
];

it.each<[string, Partial<EpisodeFields>, string, string]>([
  ["its start", { start: "03/02/2021", end: "04/02/2021" }, "03/02/2021", "03 February Abbreviated 2021"],
  [
    "its end if it has no start",
    { start: "", end: "04/02/2021", created: "05/02/2021" },
    "04/02/2021",
    "04 February Abbreviated 2021",
  ],
  [
    "the date of its earliest document if it has neither start nor end",
    { downloads: documents, created: "01/01/2020" },
    "03/02/2021",
    "03 February Abbreviated 2021",
  ],
  [
    "the date of its creation if its documents have no dates",
    { downloads: [{ downloadid: "1" }], created: "01/01/2020" },
    "01/01/2020",
    "01 January Abbreviated 2020",
  ],
  [
    "its start in the platform's format, if the platform sends one",
    { start: "03/02/2021", start_day_month_year: "3 Feb 2021" },
    "03/02/2021",
    "3 Feb 2021",
  ],
  ["empty if the platform sends none", {}, "", ""],
])("the date of an episode is %s", (_, episode, start, text) => {
  expect(createDisplayedEpisodes(episode)[0]).toMatchObject({ start, start_day_month_year: text });
});

it("sorts episodes by date, the newest first, and those without a date last", () => {
  // Ids 0 and 3 share a date and keep their given order, while id 1 has none, which gives 2, 0, 3,
  // 1.
  const days = ["01/05/2020", "", "02/05/2021", "01/05/2020"];
  expect(createDisplayedEpisodes(...days.map((start) => ({ start }))).map(({ episodeid }) => episodeid)).toEqual([
    "2",
    "0",
    "3",
    "1",
  ]);
});

it("uses the service as title of an episode, otherwise its own title, and the doctor's name for emails", () => {
  const description = { title: "Visit", typologyTitle: "Cardiology", activityTitle: "ECG", resourceName: "Dr. Serra" };
  // None of the three has a date, so sorting leaves them in the given order and the destructured
  // names fit.
  const [episodeWithService, emailEpisode, episodeWithTitle] = createDisplayedEpisodes(
    { description },
    { description, category: "4" },
    { description: { title: "Visit", activityTitle: "ECG" } },
  );
  expect(
    [episodeWithService, emailEpisode, episodeWithTitle].map((episode) => episode && getEpisodeTitle(episode)),
  ).toEqual(["Cardiology: ECG", "Dr. Serra", "Visit"]);
});

it("lists an episode under its own tags, and an episode without tags under every tag", () => {
  const taggedEpisodes = createDisplayedEpisodes(
    { tags: "Heart, Skin" },
    { tags: "Skin" },
    { tags: null },
    { tags: "Heart__heart.png" },
  );
  // Tags are compared whole: "Heart__heart.png" does not count as "Heart". The episode with null
  // tags is listed because it has no tags at all.
  expect(taggedEpisodes.map((episode) => isListedUnderTag(episode, "Heart"))).toEqual([true, false, true, false]);
});
