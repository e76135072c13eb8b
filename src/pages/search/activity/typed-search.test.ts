/*
 * Checks the path from a typed text to the found services and their groups, using a shared list in
 * which some services have a second name.
 */
import { expect, test } from "vitest";
import { Activities } from "../../../records/catalogue.ts";
import { byTypology, findActivities, readTyped } from "./typed-search.ts";

const entry = (activityid: number, typologyTitle: string, activityTitle: string, otherName = 0) => ({
  activityid,
  id: otherName ? `${activityid}s` : activityid,
  typologyTitle,
  activityTitle,
  isActivityWebTitle: otherName,
});

/**
 * The accent in "Pediatría" lets the cases below check that "pediatria" and "pèdiatria" both reach
 * service 80.
 */
const list = new Activities([
  entry(30, "Skin", "Mole check (full)"),
  entry(9, "Heart", "Visit with ECG"),
  entry(9, "Heart", "Cardiac check", 1),
  entry(4, "Heart", "Stress test"),
  entry(4, "Heart", "Treadmill", 1),
  entry(80, "Pediatría", "Hearing"),
  entry(70, "Skin", "Another name without the service", 1),
]);

const found = (text: string) =>
  findActivities(list, readTyped(text)).map(({ activity, otherNames }) => [activity.get("activityid"), ...otherNames]);

// Each expected row is an id followed by the other names that matched, so [30] means that only the
// service's own title did. "(full" and ".*" check that typed punctuation is not read as a pattern.
test.each([
  ["check", [[9, "Cardiac check"], [30]]],
  ["heart", [[4], [9]]],
  ["HEART:", [[4], [9]]],
  ["heart: ecg visit", [[9]]],
  ["ecg visit", [[9]]],
  ["pediatria", [[80]]],
  ["pèdiatria: hearing", [[80]]],
  ["heart: tread", [[4, "Treadmill"]]],
  ["(full", [[30]]],
  ["another name", []],
  [".*", []],
])("%s finds %j", (text, expected) => {
  expect(found(text)).toEqual(expected);
});

test("services come in groups", () => {
  // The matches arrive sorted as 9, 30, so "Heart" comes before "Skin" although the list starts
  // with a "Skin" entry.
  const groups = byTypology(findActivities(list, readTyped("check")));
  expect([...groups.keys()]).toEqual(["Heart", "Skin"]);
});
