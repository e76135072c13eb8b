import { expect, it } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { episodeTitle, hasTag, readEpisodes } from "./episodes.ts";

const KIV = fakeKiv({ config: { getInstanceConfig: () => undefined } });
const read = (...episodes: Partial<EpisodeFields>[]) =>
  readEpisodes(
    KIV,
    episodes.map((episode, at) => ({ episodeid: String(at), ...episode })),
  );

const documents = [
  { downloadid: "1", date: null },
  { downloadid: "2", date: "04/03/2021" },
  { downloadid: "3", date: "03/02/2021" },
];

it.each<[string, Partial<EpisodeFields>, string, string]>([
  ["its start", { start: "03/02/2021", end: "04/02/2021" }, "03/02/2021", "03 February Abbreviated 2021"],
  ["its end", { start: "", end: "04/02/2021", created: "05/02/2021" }, "04/02/2021", "04 February Abbreviated 2021"],
  ["its first document", { downloads: documents, created: "01/01/2020" }, "03/02/2021", "03 February Abbreviated 2021"],
  [
    "its creation",
    { downloads: [{ downloadid: "1" }], created: "01/01/2020" },
    "01/01/2020",
    "01 January Abbreviated 2020",
  ],
  ["the platform's own words", { start: "03/02/2021", start_day_month_year: "3 Feb 2021" }, "03/02/2021", "3 Feb 2021"],
  ["nothing", {}, "", ""],
])("dates an episode by %s", (_, episode, start, text) => {
  expect(read(episode)[0]).toMatchObject({ start, start_day_month_year: text });
});

it("shows the newest first, one day's in the order of the answer, and last what has no date", () => {
  const days = ["01/05/2020", "", "02/05/2021", "01/05/2020"];
  expect(read(...days.map((start) => ({ start }))).map(({ episodeid }) => episodeid)).toEqual(["2", "0", "3", "1"]);
});

it("names an episode by its service, its title or, for an e-mail, the doctor", () => {
  const description = { title: "Visit", typologyTitle: "Cardiology", activityTitle: "ECG", resourceName: "Dr. Serra" };
  const [service, mail, bare] = read(
    { description },
    { description, category: "4" },
    { description: { title: "Visit", activityTitle: "ECG" } },
  );
  expect([service, mail, bare].map((episode) => episode && episodeTitle(episode))).toEqual([
    "Cardiology: ECG",
    "Dr. Serra",
    "Visit",
  ]);
});

it("files under a tag what carries it, and what carries none", () => {
  const found = read({ tags: "Heart, Skin" }, { tags: "Skin" }, { tags: null }, { tags: "Heart__heart.png" });
  expect(found.map((episode) => hasTag(episode, "Heart"))).toEqual([true, false, true, false]);
});
