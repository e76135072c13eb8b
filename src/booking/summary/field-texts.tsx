import type { ReactNode } from "react";
import { t } from "../../core/translator.ts";
import { FieldError } from "../../kit/field.tsx";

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
    {isRequired && "\u00a0*"}
  </h3>
);

export const MandatoryError = ({ id }: { id?: string }) => <FieldError id={id}>{t("Kiv Field Mandatory")}</FieldError>;
