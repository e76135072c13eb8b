import type { Kiv } from "../kiv.ts";

interface Answer {
  /** Of its button. */
  id: string;
  text: string;
  give(): void;
}

interface Question {
  header: string;
  body: string;
  /** The likelier one comes last. */
  answers: [Answer, Answer];
  /** For answers that need a line each. */
  isWide?: boolean;
}

/** Whoever closes the question has given no answer, and stays where they are. */
export function askQuestion(KIV: Kiv, { header, body, answers, isWide = false }: Question): void {
  const looks = ["secondary", "primary"];
  const buttons = answers.map(
    ({ id, text }, place) =>
      `<button type="button" class="qv-button qv-button--${looks[place]}${isWide ? " qv-button--wide" : ""}" id="${id}">${text}</button>`,
  );
  const closeAnd = (give: () => void) => () => {
    KIV.execute("KIV:dialog:destroy");
    give();
  };
  KIV.execute("KIV:dialog:show", {
    values: { header, body, footer: `<div class="qv-flexend-container">${buttons.join("")}</div>` },
    events: Object.fromEntries(answers.map(({ id, give }) => [`click #${id}`, closeAnd(give)])),
  });
}
