import { expect, test } from "vitest";
import { Activities } from "../../../records/catalogue.ts";
import { findActivities, groupByTypology, parseActivityQuery } from "./find-activities.ts";

const entry = (activityid: number, typologyTitle: string, activityTitle: string, isSynonym = 0) => ({
  activityid,
  id: isSynonym ? `${activityid}s` : activityid,
  typologyTitle,
  activityTitle,
  isActivityWebTitle: isSynonym,
});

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
  findActivities(list, parseActivityQuery(text)).map(({ activity, synonyms }) => [
    activity.get("activityid"),
    ...synonyms,
  ]);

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
])('the text "%s" finds %j', (text, expected) => {
  expect(found(text)).toEqual(expected);
});

test("groups the found services", () => {
  const groups = groupByTypology(findActivities(list, parseActivityQuery("check")));
  expect([...groups.keys()]).toEqual(["Heart", "Skin"]);
});
