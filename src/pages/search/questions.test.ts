/*
 * Checks which questions a clinic's search asks, in which order, and whose answers stay out when a
 * list is narrowed. A test builds a plan from its settings, turns it into questions and gives them
 * answers written in a short notation. The names that come out are then compared as one string, so
 * their order counts too. Besides the tables of single cases, one test walks through combinations
 * of settings and answers the questions one after another, as a patient would.
 */
import { expect, test } from "vitest";
import {
  type Answers,
  isAsked,
  leftOut,
  type Question,
  type QuestionName,
  questionNames,
  questionsOf,
  type SearchPlan,
} from "./questions.ts";

/**
 * With these defaults the service comes first and is compulsory, while insurance, place and doctor
 * are optional. Province and nearBy are off, so their questions are missing until a test turns
 * them on.
 */
const plan = (more: Partial<SearchPlan> = {}): SearchPlan => ({
  entity: "activity",
  insurances: "optional",
  province: false,
  areas: "optional",
  nearBy: false,
  resources: "optional",
  dates: true,
  times: true,
  ...more,
});

const asked = (questions: Question[], answers: Answers) =>
  questions.filter((question) => isAsked(questions, question, answers)).map(({ name }) => name);

/** Answers in short: `+` the patient's own, `~` filled in by the page, `=` fixed; the others are open. */
function answersOf(questions: Question[], given: string): Answers {
  // "+TypologyActivity ~Resource" becomes TypologyActivity with "+" and Resource with "~". An
  // empty text leaves one entry with an empty name, which matches no question.
  const marks = new Map(given.split(" ").map((one) => [one.slice(1), one[0]]));
  // An open question needs an entry with isGiven false. isAsked takes a missing entry for a
  // question that holds nothing up, so the later questions would be asked too early.
  return Object.fromEntries(
    questions.map(({ name }) => [
      name,
      { isGiven: marks.has(name), isFilledIn: marks.get(name) === "~", isFixed: marks.get(name) === "=" },
    ]),
  );
}

// The columns are the kind of search, the settings, the answers given and the questions then
// asked. An optional question never holds back a later one: Time waits for the doctor only in the
// last row, where resources are compulsory.
test.each<[string, Partial<SearchPlan>, string, string]>([
  ["by service", {}, "", "Insurance TypologyActivity"],
  ["by service", {}, "+TypologyActivity", "Insurance TypologyActivity Area Resource Date Time"],
  ["with an insurance first", { insurances: "compulsory" }, "", "Insurance"],
  [
    "with an insurance first, after a link with a service",
    { insurances: "compulsory" },
    "+TypologyActivity",
    "Insurance",
  ],
  ["by province", { province: true }, "", "Insurance Province"],
  ["by province", { province: true }, "+Province", "Insurance Province TypologyActivity"],
  ["by province, without places", { province: true, areas: "off" }, "+Province", "Insurance Province TypologyActivity"],
  ["by place", { entity: "area" }, "", "Insurance Area"],
  ["by place in a province", { entity: "area", province: true }, "+Province", "Insurance Province Area"],
  ["by doctor", { entity: "resource", province: true }, "", "Insurance Resource"],
  ["by doctor", { entity: "resource" }, "+Resource", "Insurance Resource TypologyActivity"],
  [
    "whose hours are the doctor's",
    { resources: "compulsory" },
    "+TypologyActivity",
    "Insurance TypologyActivity Area Resource Date",
  ],
])("a search %s asks, after %j %j: %s", (_, settings, given, expected) => {
  const questions = questionsOf(plan(settings));
  expect(asked(questions, answersOf(questions, given)).join(" ")).toBe(expected);
});

const wanted = ["off", "optional", "compulsory"] as const;
const yesOrNo = [true, false];
/**
 * The lists multiply to 3 × 3 × 3 × 3 × 2 × 2 = 324 plans. Dates and times stay on in all of them.
 */
const everyPlan = (["activity", "area", "resource"] as const).flatMap((entity) =>
  wanted.flatMap((insurances) =>
    wanted.flatMap((areas) =>
      wanted.flatMap((resources) =>
        yesOrNo.flatMap((province) =>
          yesOrNo.map((nearBy) => plan({ entity, insurances, areas, resources, province, nearBy })),
        ),
      ),
    ),
  ),
);

test("in no clinic does an answer take away the question that led to it, or leave the search without a way on", () => {
  for (const one of everyPlan) {
    const questions = questionsOf(one);
    // The service that leaves nothing else to ask, and the one after which everything is asked.
    for (const settles of [questionNames, []]) {
      // Starts with everything open. The loop then answers only what is asked at that moment, and
      // led collects those names in order.
      const answers: Answers = answersOf(questions, "");
      const led: QuestionName[] = [];
      for (const { name } of questions) {
        if (!asked(questions, answers).includes(name)) continue;
        // Only the service can settle other questions here. Even if it names all of them,
        // isSettled looks at earlier answers alone, so questions before the service, and the
        // service itself, stay.
        answers[name] = { isGiven: true, settles: name === "TypologyActivity" ? settles : [] };
        led.push(name);
        expect(asked(questions, answers), JSON.stringify(one)).toEqual(expect.arrayContaining(led));
      }
      expect(led, JSON.stringify(one)).toContain("TypologyActivity");
      // If nothing is settled, no question may be skipped on the way.
      if (settles.length === 0) expect(led).toEqual(questions.map(({ name }) => name));
    }
  }
});

// The columns are what is left out, the settings, the question whose list is loaded, the answers
// given and the expected names. The question itself is in each result, because its own answer must
// not narrow its list.
test.each<[string, Partial<SearchPlan>, QuestionName, string, string]>([
  ["what was chosen after it", {}, "TypologyActivity", "+TypologyActivity +Resource", "TypologyActivity Area Resource"],
  ["nothing as long as a link's wish waits", {}, "TypologyActivity", "+Resource", "TypologyActivity"],
  ["nothing chosen in either order", {}, "Area", "+TypologyActivity +Resource", "Area"],
  ["what the page has filled in beside it", {}, "Area", "+TypologyActivity ~Resource", "Area Resource"],
  ["nothing that is fixed", {}, "TypologyActivity", "+TypologyActivity =Area", "TypologyActivity Resource"],
  ["the service", { entity: "resource" }, "Resource", "+Resource +TypologyActivity", "Resource TypologyActivity Area"],
  ["all but itself", {}, "Insurance", "+TypologyActivity", "Insurance TypologyActivity Area Resource"],
  ["the service", { province: true }, "Province", "+Province", "Province TypologyActivity Area Resource"],
  ["not the province", { province: true }, "Area", "+Province +TypologyActivity +Area", "Area"],
])("a list leaves out %s %j: %s with %j", (_, settings, name, given, expected) => {
  // Time follows the questions before it, so it would turn up in many of the expected lists;
  // without it they stay short. Date needs no such care, since it follows nothing.
  const questions = questionsOf(plan({ times: false, ...settings }));
  const question = questions.find((one) => one.name === name) as Question;
  expect(leftOut(questions, question, answersOf(questions, given)).join(" ")).toBe(expected);
});
