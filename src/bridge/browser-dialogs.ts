/*
 * Builds the modal dialogs that replace the phone's native alert and confirm. Both go through one
 * function, which assembles the element, shows it and resolves with the button number once it
 * closes; alert drops that number.
 */
import "./browser-dialogs.css";
import { showModalInVisibleArea } from "../utilities/visible-area.ts";
import type { Dialogs } from "./bridge.ts";

interface BrowserDialogOptions {
  message: string;
  title?: string;
  buttons: string[];
}

/**
 * Shared by all dialogs, so that ids stay distinct and the aria attributes point to the right
 * element even if two dialogs are open.
 */
let lastElementNumber = 0;

function createTextElementWithId(tagName: string, className: string, text: string): HTMLElement {
  const element = document.createElement(tagName);
  element.className = className;
  element.textContent = text;
  lastElementNumber += 1;
  element.id = `device-dialog-${lastElementNumber}`;
  return element;
}

/**
 * Shows a dialog that replaces the phone's native dialogs. Returns the number of the pressed button, from 1, or 0 if
 * the dialog was closed without a button.
 */
function showDialog({ message, title, buttons }: BrowserDialogOptions): Promise<number> {
  const dialog = document.createElement("dialog");
  dialog.className = "device-dialog";
  dialog.setAttribute("role", "alertdialog");

  const text = createTextElementWithId("p", "device-dialog__message", message);
  const heading = title ? createTextElementWithId("h2", "device-dialog__title", title) : undefined;
  // Without a title, the message itself names the dialog and no description is set.
  dialog.setAttribute("aria-labelledby", (heading ?? text).id);
  if (heading) dialog.setAttribute("aria-describedby", text.id);

  const buttonRow = document.createElement("div");
  buttonRow.className = "device-dialog__buttons";
  if (heading) dialog.append(heading);
  dialog.append(text, buttonRow);

  return new Promise((resolve) => {
    // Stays 0 if the dialog closes without a button. Pressing the third of three buttons gives 3.
    let pressedButton = 0;
    buttons.forEach((label, index) => {
      const button = createTextElementWithId("button", "device-dialog__button", label);
      button.setAttribute("type", "button");
      button.addEventListener("click", () => {
        pressedButton = index + 1;
        dialog.close();
      });
      buttonRow.append(button);
    });
    // Button presses end here too, through `close()`, so removal and result are handled in one
    // place.
    dialog.addEventListener("close", () => {
      dialog.remove();
      resolve(pressedButton);
    });
    document.body.append(dialog);
    showModalInVisibleArea(dialog);
  });
}

export const browserDialogs: Dialogs = {
  alert: async ({ message, title, button }) => {
    await showDialog({ message, title, buttons: [button] });
  },
  confirm: showDialog,
};
