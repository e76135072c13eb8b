import type { SearchEntity } from "./page-state.ts";

export const questionNames = [
  "Insurance",
  "Province",
  "TypologyActivity",
  "Area",
  "AreaLocalization",
  "Resource",
  "Date",
  "Time",
] as const;

export type QuestionName = (typeof questionNames)[number];

export type Wanted = "off" | "optional" | "compulsory";

/** What a clinic's settings say about its search. */
export interface SearchPlan {
  /** What the search begins with, below the insurance and the province. */
  entity: SearchEntity;
  insurances: Wanted;
  province: boolean;
  areas: Wanted;
  /** Patients may name a place of their own in place of one of the clinic's. */
  nearBy: boolean;
  resources: Wanted;
  dates: boolean;
  times: boolean;
}

export interface Question {
  name: QuestionName;
  isCompulsory: boolean;
  /** It is asked once these have an answer. */
  after: readonly QuestionName[];
  /** Their answers narrow its list. */
  follows: readonly QuestionName[];
  /** It may be answered before or after these, so that each narrows the other. */
  beside: readonly QuestionName[];
  /** Whoever answers these anew is asked this one anew, too. */
  anewWith: readonly QuestionName[];
}

type Row = Partial<Omit<Question, "isCompulsory" | "follows">> & { name: QuestionName; wanted: Wanted };

/** The table of questions, in their order; `after` counts where the clinic wants an answer. */
function rowsOf({ entity, insurances, province, areas, nearBy, resources, dates, times }: SearchPlan): Row[] {
  const insurance: Row = { name: "Insurance", wanted: insurances };
  const inProvince: Row = { name: "Province", wanted: province ? "compulsory" : "off", after: ["Insurance"] };
  const isByProvince = province && entity !== "resource";
  const entry: Omit<Row, "name"> = { wanted: "compulsory", after: ["Insurance", "Province"] };
  // Not every service can be had with every insurance; where a province is named, it is looked for there.
  const service = (...anewWith: QuestionName[]): Row => ({
    name: "TypologyActivity",
    wanted: "compulsory",
    anewWith: isByProvince ? anewWith : ["Insurance", ...anewWith],
  });
  const area: Row = { name: "Area", wanted: areas, after: ["TypologyActivity"] };
  const resource: Row = { name: "Resource", wanted: resources, after: ["TypologyActivity"] };
  const date: Row = { name: "Date", wanted: dates ? "optional" : "off", after: ["TypologyActivity"] };
  const time: Row = { name: "Time", wanted: times ? "optional" : "off" };
  switch (entity) {
    case "activity":
      return [
        insurance,
        inProvince,
        { ...service(), ...entry },
        { ...area, beside: ["Resource"] },
        { ...area, name: "AreaLocalization", wanted: nearBy ? areas : "off" },
        { ...resource, beside: ["Area"] },
        date,
        { ...time, after: ["TypologyActivity", resources === "off" ? "Area" : "Resource"] },
      ];
    case "area":
      return [
        insurance,
        inProvince,
        { ...entry, name: "Area" },
        { ...service("Area"), after: ["Area"] },
        resource,
        date,
        { ...time, after: ["TypologyActivity", "Resource"] },
      ];
    case "resource":
      return [
        insurance,
        { ...entry, name: "Resource" },
        { ...service("Resource"), after: ["Resource"] },
        area,
        date,
        { ...time, after: ["TypologyActivity", "Area"] },
      ];
  }
}

/** The questions of a clinic's search, in their order. */
export function questionsOf(plan: SearchPlan): Question[] {
  const rows = rowsOf(plan).filter(({ wanted }) => wanted !== "off");
  const asked = (names: readonly QuestionName[] = [], isNeeded = false) =>
    names.filter((name) => rows.some((row) => row.name === name && (!isNeeded || row.wanted === "compulsory")));
  return rows.map(({ name, wanted, after, beside = [], anewWith }, position) => {
    const earlier = rows.slice(0, position).map((row) => row.name);
    return {
      name,
      isCompulsory: wanted === "compulsory",
      after: asked(after, true),
      // The calendar offers every day, and no list depends on it.
      follows: name === "Date" ? [] : earlier.filter((other) => other !== "Date" && !beside.includes(other)),
      beside: asked(beside),
      anewWith: asked(anewWith),
    };
  });
}

export interface Answer {
  isGiven: boolean;
  /** The page gave it, since the list left no choice. */
  isFilledIn?: boolean;
  /** It came with the page's address, or holds for all of several appointments: nobody can change it here. */
  isFixed?: boolean;
  /** What it leaves without meaning, such as the place of a video visit. */
  settles?: readonly QuestionName[];
}

/** What the questions that are on the page know of each other. */
export type Answers = Partial<Record<QuestionName, Answer>>;

/** Whether an earlier answer has left the question without meaning; what led to an answer stays. */
export function isSettled(questions: readonly Question[], name: QuestionName, answers: Answers): boolean {
  if (answers[name]?.isFixed) return false;
  const position = questions.findIndex((question) => question.name === name);
  return questions.slice(0, position).some((earlier) => answers[earlier.name]?.settles?.includes(name));
}

/** An answer that a link has given counts once its own question can be asked. */
export function isAsked(questions: readonly Question[], { name, after }: Question, answers: Answers): boolean {
  const isDone = (earlier: Question) =>
    isSettled(questions, earlier.name, answers) ||
    (answers[earlier.name]?.isGiven !== false && isAsked(questions, earlier, answers));
  return !isSettled(questions, name, answers) && questions.filter((one) => after.includes(one.name)).every(isDone);
}

/**
 * The questions whose answers do not narrow a list: those that come after it, so that it can always be answered anew. As
 * long as it has to be answered first, what a link or an earlier visit asks for there counts.
 */
export function leftOut(questions: readonly Question[], question: Question, answers: Answers): QuestionName[] {
  const { name, isCompulsory, beside } = question;
  const isOpen = isCompulsory && !answers[name]?.isGiven;
  return questions
    .filter((other) => {
      // An answer that the page has filled in would leave no choice here either.
      if (beside.includes(other.name)) return answers[other.name]?.isFilledIn;
      return other.name === name || (!isOpen && !answers[other.name]?.isFixed && other.follows.includes(name));
    })
    .map((other) => other.name);
}
