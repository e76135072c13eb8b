import type { Kiv } from "../core/kiv.ts";
import { safeMarkup } from "../kit/markup.ts";
import { View } from "../screen/index.ts";
import question from "./question.hbs";
import "./dialogs/dialog-frame.hbs";

interface Answer<Action extends string> {
  action: Action;
  /** Text. */
  label: string;
  look?: "primary" | "secondary" | "danger";
}

class Question extends View {
  override template = question;

  constructor(
    private readonly message: string,
    private readonly answers: readonly Answer<string>[],
  ) {
    super();
  }

  override data() {
    const last = this.answers.length - 1;
    const answers = this.answers.map((answer, position) => ({
      look: position === last ? "primary" : "secondary",
      ...answer,
    }));
    return { message: safeMarkup(this.message).__html, answers };
  }

  override events() {
    return {
      "click [data-action]": (_: Event, { dataset }: HTMLElement) => void this.trigger("answer", dataset.action),
    };
  }
}

/**
 * Asks in a dialog and resolves with the chosen action; with nothing when the person closes it without one, or leaves the
 * page. The message may hold markup. The last answer is the one that leads on.
 */
export function askQuestion<Action extends string>(
  KIV: Kiv,
  message: string,
  answers: readonly Answer<Action>[],
): Promise<Action | undefined> {
  return new Promise((resolve) => {
    const view = new Question(message, answers);
    view.on("answer", (action: Action) => {
      resolve(action);
      KIV.execute("KIV:dialog:destroy");
    });
    view.on("destroy", () => resolve(undefined));
    KIV.execute("KIV:dialog:show", view);
  });
}
