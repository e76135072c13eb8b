import type { Kiv } from "../core/kiv.ts";
import { View } from "../framework/index.ts";
import { sanitizeHtml } from "../kit/sanitize-html.ts";
import choiceDialogTemplate from "./choice-dialog.hbs";
import "./dialogs/dialog-frame.hbs";

interface AnswerButton<Action extends string> {
  action: Action;
  /** Plain text. */
  label: string;
  look?: "primary" | "secondary" | "danger";
}

class ChoiceDialogView extends View {
  override template = choiceDialogTemplate;

  constructor(
    private readonly message: string,
    private readonly answers: readonly AnswerButton<string>[],
  ) {
    super();
  }

  override data() {
    const lastIndex = this.answers.length - 1;
    const answers = this.answers.map((answer, index) => ({
      look: index === lastIndex ? "primary" : "secondary",
      ...answer,
    }));
    return { message: sanitizeHtml(this.message).__html, answers };
  }

  override events() {
    return {
      "click [data-action]": (_: Event, { dataset }: HTMLElement) => void this.trigger("answer", dataset.action),
    };
  }
}

/**
 * Shows a question with a button for each answer. Resolves with the chosen action, or undefined if the dialog closes
 * without an answer. The message may contain HTML. The last answer is the primary button, unless its `look` says
 * otherwise.
 */
export function showChoiceDialog<Action extends string>(
  KIV: Kiv,
  message: string,
  answers: readonly AnswerButton<Action>[],
): Promise<Action | undefined> {
  return new Promise((resolve) => {
    const view = new ChoiceDialogView(message, answers);
    view.on("answer", (action: Action) => {
      resolve(action);
      KIV.execute("KIV:dialog:destroy");
    });
    view.on("destroy", () => resolve(undefined));
    KIV.execute("KIV:dialog:show", view);
  });
}
