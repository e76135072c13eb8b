import { type ReactNode, useId } from "react";
import { UiFlexBox } from "../display/flex-box.tsx";
import { UiText } from "../display/text.tsx";
import { FieldContext } from "./field.tsx";

interface UiFormFieldProps {
  title?: string;
  /** May hold markup. */
  description?: string;
  isRequired?: boolean;
  children?: ReactNode;
}

/** Title and description around an input, which takes its name from them. */
export function UiFormField({ title, description, isRequired, children }: UiFormFieldProps) {
  const id = useId();
  const names = { labelId: title ? `${id}title` : undefined, descriptionId: description ? `${id}about` : undefined };
  return (
    <FieldContext value={names}>
      <UiFlexBox gap="small">
        <div id={names.labelId}>
          <FieldTitle isRequired={isRequired}>{title}</FieldTitle>
        </div>
        {children}
        {description && (
          <div id={names.descriptionId}>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
            <UiText size="medium" color="text_light" dangerouslySetInnerHTML={description} />
          </div>
        )}
      </UiFlexBox>
    </FieldContext>
  );
}

export const FieldTitle = ({ isRequired, children }: { isRequired?: boolean; children?: ReactNode }) => (
  <UiText size="medium" weight="semiBold">
    {children}
    {isRequired && <span className="qv-star">{"\u00a0*"}</span>}
  </UiText>
);
