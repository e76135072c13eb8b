import type { ReactNode } from "react";
import type { BookingField } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";

export const FieldHeading = ({
  id,
  isRequired,
  children,
}: {
  id?: string;
  isRequired?: boolean;
  children: ReactNode;
}) => (
  <h3 id={id} className="qv-summary__label">
    {children}
    {isRequired && <span className="qv-star">{"\u00a0*"}</span>}
  </h3>
);

/** Returns the error text of a field. If the field has a value, the platform has refused that value. */
export function getErrorText({ error, data }: BookingField, missingKey = "Kiv Field Mandatory"): string | undefined {
  if (!error) return undefined;
  const isEmptyValue = data === false || String(data ?? "").trim() === "";
  return t(isEmptyValue ? missingKey : "Kiv Field Refused");
}
