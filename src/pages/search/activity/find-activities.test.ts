/*
 * Runs typed texts through parsing, matching and grouping against one small in-memory catalogue,
 * and checks which service ids come back, in which order and with which synonyms.
 */
import { expect, test } from "vitest";
import { Activities } from "../../../records/catalogue.ts";
import { findActivities, groupByServiceGroup, parseActivityQuery } from "./find-activities.ts";

/**
 * A synonym shares the `activityid` of its service, which is how the search joins them; only `id`
 * differs, such as "9s" beside 9.
 */
const createActivity = (activityid: number, typologyTitle: string, activityTitle: string, isSynonym = 0) => ({
  activityid,
  id: isSynonym ? `${activityid}s` : activityid,
  typologyTitle,
  activityTitle,
  isActivityWebTitle: isSynonym,
});

/**
 * Service 9 stands before 4, so results in the order 4, 9 prove the sort by number. Record 70 has
 * no main record, so "another name" must find nothing.
 */
const activities = new Activities([
  createActivity(30, "Skin", "Mole check (full)"),
  createActivity(9, "Heart", "Visit with ECG"),
  createActivity(9, "Heart", "Cardiac check", 1),
  createActivity(4, "Heart", "Stress test"),
  createActivity(4, "Heart", "Treadmill", 1),
  createActivity(80, "Pediatría", "Hearing"),
  createActivity(70, "Skin", "Another name without the service", 1),
]);

const findIdsAndSynonyms = (text: string) =>
  findActivities(activities, parseActivityQuery(text)).map(({ activity, synonyms }) => [
    activity.get("activityid"),
    ...synonyms,
  ]);

// "heart" matches only the group title, so synonyms stay out; "heart: tread" has a service part,
// so "Treadmill" is listed.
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
])('the text "%s" finds the ids and synonyms %j', (text, expected) => {
  expect(findIdsAndSynonyms(text)).toEqual(expected);
});

test("groups the found services by category", () => {
  const groups = groupByServiceGroup(findActivities(activities, parseActivityQuery("check")));
  expect([...groups.keys()]).toEqual(["Heart", "Skin"]);
});
