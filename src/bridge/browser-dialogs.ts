import "./browser-dialogs.css";
import { showModalInView } from "../utilities/seen-part.ts";
import type { Dialogs } from "./bridge.ts";

interface Question {
  message: string;
  title?: string;
  buttons: string[];
}

let drawn = 0;

function block(tagName: string, className: string, text: string): HTMLElement {
  const element = document.createElement(tagName);
  element.className = className;
  element.textContent = text;
  drawn += 1;
  element.id = `device-dialog-${drawn}`;
  return element;
}

/** Draws what a phone would show as a dialog of its own, above everything else on the page. */
function ask({ message, title, buttons }: Question): Promise<number> {
  const dialog = document.createElement("dialog");
  dialog.className = "device-dialog";
  dialog.setAttribute("role", "alertdialog");

  const text = block("p", "device-dialog__message", message);
  const heading = title ? block("h2", "device-dialog__title", title) : undefined;
  dialog.setAttribute("aria-labelledby", (heading ?? text).id);
  if (heading) dialog.setAttribute("aria-describedby", text.id);

  const row = document.createElement("div");
  row.className = "device-dialog__buttons";
  if (heading) dialog.append(heading);
  dialog.append(text, row);

  return new Promise((resolve) => {
    let pressed = 0;
    buttons.forEach((label, index) => {
      const button = block("button", "device-dialog__button", label);
      button.setAttribute("type", "button");
      button.addEventListener("click", () => {
        pressed = index + 1;
        dialog.close();
      });
      row.append(button);
    });
    dialog.addEventListener("close", () => {
      dialog.remove();
      resolve(pressed);
    });
    document.body.append(dialog);
    showModalInView(dialog);
  });
}

export const browserDialogs: Dialogs = {
  alert: async ({ message, title, button }) => {
    await ask({ message, title, buttons: [button] });
  },
  confirm: ask,
};
