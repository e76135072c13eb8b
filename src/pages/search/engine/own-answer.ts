import type { Kiv } from "../../../core/kiv.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import type { Answer, Question, VisitFields } from "../../../visit/answers.ts";
import { noteAnswer, readVisit } from "../../../visit/visit.ts";
import type { QuestionName } from "../questions.ts";
import type { Base } from "./base.ts";

/** What the visit calls the questions. The service has no name here: it is asked anew. */
const questionOf: Partial<Record<QuestionName, Question>> = {
  Insurance: "insurance",
  Area: "place",
  AreaLocalization: "place",
  Resource: "doctor",
  Date: "day",
  Time: "hours",
};

/**
 * What the person has answered to one question of the page. It outlasts the other answers: where they do not allow it, the
 * page goes on without it, and takes it again as soon as it can be had.
 *
 * | its question | the page searches with | the person's own |
 * |---|---|---|
 * | has it in its list | it | it |
 * | has a single other entry, or hours that come near | that one | it |
 * | has several others, or is not asked | nothing | it |
 * | is answered anew | the new answer | the new answer |
 */
export class OwnAnswer {
  constructor(
    private readonly KIV: Kiv,
    private readonly widget: Base,
  ) {}

  private get question(): Question | undefined {
    return this.widget.isPreFilteredWidget() ? undefined : questionOf[this.widget.name];
  }

  private get known(): Answer | undefined {
    return this.question && readVisit(this.KIV, "answers")?.[this.question];
  }

  /** The page goes on with another answer, or with none. */
  get isReplaced(): boolean {
    return Boolean(this.known?.isFilledIn);
  }

  get fields(): VisitFields {
    return this.known?.own ?? {};
  }

  give(fields: VisitFields): void {
    this.note("give", fields);
  }

  replace(fields: VisitFields = {}, own: VisitFields = this.searched(this.widget.targetFilters)): void {
    if (!this.isReplaced) this.give(own);
    this.note("fillIn", fields);
  }

  takeAgain(): void {
    const { KIV, question, isReplaced } = this;
    if (question && isReplaced) noteAnswer(KIV, { type: "open", question });
  }

  private searched = (names: Base["targetFilters"]): VisitFields => pickKeys(this.KIV.searchObject?.attributes, names);

  /** A link's province is part of the answer where, also once a place in it is chosen. */
  private note(type: "give" | "fillIn", fields: VisitFields): void {
    const { KIV, question } = this;
    const region = question === "place" ? this.searched(["province", "region"]) : {};
    if (question) noteAnswer(KIV, { type, question, fields: { ...region, ...fields } });
  }
}
