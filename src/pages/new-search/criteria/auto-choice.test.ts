/*
 * Checks the answers that criteria get by themselves when their lists arrive, with one table each
 * for single entries, areas and pairs. The rows set an earlier answer against a list and name the
 * expected id, covering answers that are restored, replaced by the only option, or left open.
 */
import { expect, test } from "vitest";
import { build, itemOf, settingsFor } from "../testing.ts";
import { chooseAreas, chooseEntry, choosePair } from "./auto-choice.ts";
import { localizationItem, noSelectionItem, subdataNoSelectionItem } from "./items.ts";
import type { SearchSettings } from "./settings.ts";
import type { Criterion, CriterionName, Item, PreviousSelection } from "./types.ts";

const criterion = (name: CriterionName, prevSelection: PreviousSelection | null = null): Criterion => {
  const locationName = name === "provinces_areas" ? name : "areas";
  const found = build({ locationName }).criteria.find((one) => one.name === name) as Criterion;
  // A null wish keeps whatever earlier answer the built criterion has, so null here means "not set
  // by this case".
  return { ...found, prevSelection: prevSelection ?? found.prevSelection };
};
const [any, near, all] = [noSelectionItem("Any"), localizationItem("Near"), subdataNoSelectionItem("All")];
const [one, two] = [itemOf("1"), itemOf("2")];

test.each<[string, CriterionName, PreviousSelection | null, Item[], string | undefined]>([
  ["the only insurance", "insurances", null, [any, one], "1"],
  ["nothing of two", "insurances", null, [any, one, two], undefined],
  ["the earlier answer", "insurances", { id: "2" }, [any, one, two], "2"],
  ["the only one when the earlier answer has gone", "insurances", { id: "9" }, [any, one], "1"],
  ["a day that is not in the list", "dates", { start_date: "01/02/2027" }, [one], "01/02/2027"],
  [
    "a time of day",
    "times",
    { minTime: "780" },
    [
      { ...one, minTime: 420 },
      { ...two, minTime: 780 },
    ],
    "2",
  ],
])("takes %s", (_, name, wanted, data, id) => {
  // The day is taken from the wish even though the list lacks it. The time is matched by number,
  // so the text "780" finds the entry with 780. Insurance 9 is gone, and once "Any" is left out of
  // the count, entry 1 is the only one left.
  expect(chooseEntry(criterion(name, wanted), data, null, settingsFor())?.id).toBe(id);
});

test.each<[string, PreviousSelection | null, Item[], string]>([
  ["the only place", null, [near, any, one], "1"],
  ["no position by itself", null, [near], ""],
  ["those that are still there", { type: "CART", values: [{ id: "2" }, { id: "9" }] }, [any, one, two], "2"],
  ["the position again", { type: "SIMPLE", values: [near] }, [near, one], near.id],
])("takes %s", (_, wanted, data, ids) => {
  // Several places join into one string of ids, and no choice gives "". Of the wanted places 2 and
  // 9 only 2 is still listed, so the result is "2", not an empty choice.
  expect(
    chooseAreas(criterion("areas", wanted), data)
      .map(({ id }) => id)
      .join(),
  ).toBe(ids);
});

/**
 * The entry for the whole province comes first, because choosePair reads the first child as the
 * whole and counts only the rest as places. Province vr with one place therefore has two children
 * but a single possible answer.
 */
const province = (id: string, ...places: Item[]): Item => ({ id, title: id, subData: [all, ...places] });

// With choosesWholeGroup, one province is enough for an answer even if it has two places. Two
// provinces still leave a choice, so the setting alone does not decide. A wished position is no
// pair and comes back as a copy.
test.each<[string, PreviousSelection | null, Item[], Partial<SearchSettings>, string | undefined]>([
  ["the only place of the only province", null, [near, any, province("vr", one)], {}, "vr 1"],
  ["nothing of two places", null, [any, province("vr", one, two)], {}, undefined],
  [
    "a whole province, where places are not chosen",
    null,
    [any, province("vr", one, two)],
    { choosesWholeGroup: true },
    `vr ${all.id}`,
  ],
  [
    "nothing of two provinces",
    null,
    [province("vr", one), province("pd", two)],
    { choosesWholeGroup: true },
    undefined,
  ],
  [
    "the earlier answer",
    { item: { id: "pd" }, subItem: { id: "2" } },
    [province("vr", one), province("pd", two, one)],
    {},
    "pd 2",
  ],
  ["the position again", near, [near, province("vr", one)], {}, near.id],
])("takes %s", (_, wanted, data, settings, found) => {
  const choice = choosePair(criterion("provinces_areas", wanted), data, settingsFor(settings));
  // A pair is written as group and child, such as "vr 1", and a position as its id alone. A
  // missing choice stays undefined.
  const id = choice && ("subItem" in choice ? `${choice.item.id} ${choice.subItem.id}` : choice.id);
  expect(id).toBe(found);
});
