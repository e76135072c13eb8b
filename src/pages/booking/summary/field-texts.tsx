import type { ReactNode } from "react";
import { t } from "../../../phrases/translator.ts";
import type { BookingField } from "../../../visit/store/index.ts";

/** Heading of a field; the star stands for an answer that the booking needs. */
export const FieldTitle = ({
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

/** What to tell beside a marked field. An answer that is there was refused by the platform. */
export function errorOf({ error, data }: BookingField, missing = "Kiv Field Mandatory"): string | undefined {
  if (!error) return undefined;
  const isMissing = data === false || String(data ?? "").trim() === "";
  return t(isMissing ? missing : "Kiv Field Refused");
}
