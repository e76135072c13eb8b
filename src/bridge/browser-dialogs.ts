import "./browser-dialogs.css";
import { showModalInView } from "../utilities/visible-area.ts";
import type { Dialogs } from "./bridge.ts";

interface ConfirmOptions {
  message: string;
  title?: string;
  buttons: string[];
}

let elementCount = 0;

function createTextElement(tagName: string, className: string, text: string): HTMLElement {
  const element = document.createElement(tagName);
  element.className = className;
  element.textContent = text;
  elementCount += 1;
  element.id = `device-dialog-${elementCount}`;
  return element;
}

/** Shows a dialog above the page that replaces the phone's own dialogs. */
function showDialog({ message, title, buttons }: ConfirmOptions): Promise<number> {
  const dialog = document.createElement("dialog");
  dialog.className = "device-dialog";
  dialog.setAttribute("role", "alertdialog");

  const text = createTextElement("p", "device-dialog__message", message);
  const heading = title ? createTextElement("h2", "device-dialog__title", title) : undefined;
  dialog.setAttribute("aria-labelledby", (heading ?? text).id);
  if (heading) dialog.setAttribute("aria-describedby", text.id);

  const buttonRow = document.createElement("div");
  buttonRow.className = "device-dialog__buttons";
  if (heading) dialog.append(heading);
  dialog.append(text, buttonRow);

  return new Promise((resolve) => {
    let pressedButton = 0;
    buttons.forEach((label, index) => {
      const button = createTextElement("button", "device-dialog__button", label);
      button.setAttribute("type", "button");
      button.addEventListener("click", () => {
        pressedButton = index + 1;
        dialog.close();
      });
      buttonRow.append(button);
    });
    dialog.addEventListener("close", () => {
      dialog.remove();
      resolve(pressedButton);
    });
    document.body.append(dialog);
    showModalInView(dialog);
  });
}

export const browserDialogs: Dialogs = {
  alert: async ({ message, title, button }) => {
    await showDialog({ message, title, buttons: [button] });
  },
  confirm: showDialog,
};
