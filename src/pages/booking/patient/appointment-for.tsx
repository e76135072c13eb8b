import type { ReactNode } from "react";
import { useKiv } from "../../../kit/index.ts";
import type { BookableUser } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";

export const BOOKED_PATIENT = "qv-booked-patient";

/** Tells the style sheets how high the element is, because the page has to end above the bar that contains the element. */
export function watchHeight(element: HTMLElement | null) {
  if (!element || typeof ResizeObserver === "undefined") return undefined;
  const { style } = document.documentElement;
  const observer = new ResizeObserver(() => style.setProperty("--booked-patient-height", `${element.offsetHeight}px`));
  observer.observe(element);
  return () => {
    observer.disconnect();
    style.removeProperty("--booked-patient-height");
  };
}

interface AppointmentForProps {
  people: readonly BookableUser[];
  chosen: unknown;
  /** A warning about the chosen person. */
  children?: ReactNode;
}

/**
 * Names the chosen person above the button that books, because the button's bar may cover "Who is the appointment for?".
 * Users without relatives see no name.
 */
export function AppointmentFor({ people, chosen, children }: AppointmentForProps) {
  const KIV = useKiv();
  const person = people.find(({ id }) => String(id) === String(chosen));
  const isObvious = people.length === 1 && String(chosen) === String(KIV.getLoggedUserId()) && !KIV.isOneTimeUser();
  return (
    <div ref={watchHeight} id={BOOKED_PATIENT} className="qv-booked-patient">
      {person && !isObvious && (
        <div>
          {t("Kiv Booked For")} <strong>{person.name}</strong>
        </div>
      )}
      {children}
    </div>
  );
}
