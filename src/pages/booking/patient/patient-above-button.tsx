import type { ReactNode } from "react";
import { useKiv } from "../../../kit/index.ts";
import type { BookableUser } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";

export const PATIENT_ABOVE_BUTTON_ELEMENT_ID = "qv-booked-patient";

/**
 * Writes the element's height into a CSS variable, because the page has to end above the bar that contains the element.
 * Returns a function that stops this.
 */
export function syncCssHeight(element: HTMLElement | null) {
  if (!element || typeof ResizeObserver === "undefined") return undefined;
  const { style } = document.documentElement;
  const observer = new ResizeObserver(() => style.setProperty("--booked-patient-height", `${element.offsetHeight}px`));
  observer.observe(element);
  return () => {
    observer.disconnect();
    style.removeProperty("--booked-patient-height");
  };
}

interface PatientAboveButtonProps {
  people: readonly BookableUser[];
  chosenUserid: unknown;
  /** A warning that is shown below the patient's name. */
  children?: ReactNode;
}

/**
 * Shows the chosen patient's name above the book button, because the button's bar may cover the question "Who is the
 * appointment for?". Signed-in users without family members see no name.
 */
export function PatientAboveButton({ people, chosenUserid, children }: PatientAboveButtonProps) {
  const KIV = useKiv();
  const person = people.find(({ id }) => String(id) === String(chosenUserid));
  const isObvious =
    people.length === 1 && String(chosenUserid) === String(KIV.getLoggedUserId()) && !KIV.isOneTimeUser();
  return (
    <div ref={syncCssHeight} id={PATIENT_ABOVE_BUTTON_ELEMENT_ID} className="qv-booked-patient">
      {person && !isObvious && (
        <div>
          {t("Kiv Booked For")} <strong>{person.name}</strong>
        </div>
      )}
      {children}
    </div>
  );
}
