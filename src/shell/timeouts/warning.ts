import { showModalInView } from "../../utilities/seen-part.ts";
import { drawPlainWarning, showPlainWarning } from "./plain-warning.ts";
import { type ShowWarning, warningLabel } from "./warning-content.ts";

const PATIENCE = 2000;
const LOOK_AGAIN = 250;

/** The dialog's code, which a page without components has not loaded yet. */
export const loadDialog = (): Promise<ShowWarning> => import("./timeout-dialog.tsx").then((code) => code.showWarning);

/** Covers the page until somebody answers. At a kiosk nothing shines through: it may be the next person who answers. */
export const showDialog: ShowWarning = (KIV, warning) => {
  let close: (() => void) | undefined;
  let isClosed = false;
  const { classList } = document.documentElement;
  classList.toggle("qv-kiosk-asks", Boolean(KIV.isKioskKiv()));
  const show = (how: ShowWarning) => {
    if (!isClosed) close ??= how(KIV, warning);
  };
  // The browser draws its own modal dialogs above everything else, so only another one of them is seen over them.
  const isCovered = document.querySelector("dialog[open]") !== null;
  const late = setTimeout(() => show(showPlainWarning), isCovered ? 0 : PATIENCE);
  if (!isCovered) {
    loadDialog().then(show, () => show(showPlainWarning));
  }
  return () => {
    isClosed = true;
    classList.remove("qv-kiosk-asks");
    clearTimeout(late);
    close?.();
  };
};

const TEXT_FIELDS =
  "textarea, iframe, input:not([type=checkbox], [type=radio], [type=file], [type=submit], [type=button])";

const typedField = () => {
  const { activeElement } = document;
  return activeElement?.matches(TEXT_FIELDS) ? activeElement : undefined;
};

/**
 * Whoever is typing keeps the focus: the letters would be lost otherwise, and a blank would answer. So the warning stands
 * beside the page until the field is left.
 */
export const showWarning: ShowWarning = (KIV, warning) => {
  const field = typedField();
  if (!field) return showDialog(KIV, warning);
  const notice = drawPlainWarning(KIV, warning);
  const { dialog } = notice;
  dialog.classList.add("qv-dialog--beside");
  // A press takes the focus as little; and it is none beside the open window, which it would close.
  dialog.addEventListener("mousedown", (event) => event.preventDefault());
  dialog.dataset.reactAriaTopLayer = "true";
  const said = Object.assign(document.createElement("span"), { className: "qv-visually-hidden" });
  said.setAttribute("role", "alert");
  dialog.append(said);
  // What stands outside an open window can be reached neither by keyboard nor by a screen reader.
  (field.closest("dialog[open], .ui-dialog__overlay") ?? document.body).append(dialog);
  showModalInView(dialog, () => {
    dialog.open = true;
    const [{ bottom, right }, place] = [field.getBoundingClientRect(), dialog.getBoundingClientRect()];
    dialog.classList.toggle("qv-dialog--above", bottom > place.top && right > place.left);
    said.textContent = warningLabel(KIV, warning);
  });

  let { close } = notice;
  const timer = setInterval(() => {
    if (dialog.isConnected && (typedField() || dialog.contains(document.activeElement))) return;
    clearInterval(timer);
    close();
    close = showDialog(KIV, warning);
  }, LOOK_AGAIN);
  return () => {
    clearInterval(timer);
    close();
  };
};
