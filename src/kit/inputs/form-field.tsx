/*
 * Stacks a title, an input and a description, and hands the ids of both texts down through a
 * context. An input inside reads them there, so the caller does not have to wire up ids.
 */
import { type ReactNode, useId } from "react";
import { UiFlexBox } from "../display/flex-box.tsx";
import { UiText } from "../display/text.tsx";
import { FieldContext } from "./use-field.tsx";

interface UiFormFieldProps {
  title?: string;
  /** May contain HTML. */
  description?: string;
  /**
   * Only draws the star. It is not part of the context, so the input needs its own `isRequired`.
   */
  isRequired?: boolean;
  children?: ReactNode;
}

/** Adds a title and a description, which screen readers connect with the input. */
export function UiFormField({ title, description, isRequired, children }: UiFormFieldProps) {
  const id = useId();
  // An id exists only together with its text, so an input never refers to a missing title or
  // description.
  const fieldIds = { labelId: title ? `${id}title` : undefined, descriptionId: description ? `${id}about` : undefined };
  return (
    <FieldContext value={fieldIds}>
      <UiFlexBox gap="small">
        <div id={fieldIds.labelId}>
          <FormFieldTitle isRequired={isRequired}>{title}</FormFieldTitle>
        </div>
        {children}
        {description && (
          <div id={fieldIds.descriptionId}>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
            <UiText size="medium" color="text_light" isClinicText dangerouslySetInnerHTML={description} />
          </div>
        )}
      </UiFlexBox>
    </FieldContext>
  );
}

/**
 * The non-breaking space keeps the star on the same line as the title's last word.
 */
export const FormFieldTitle = ({ isRequired, children }: { isRequired?: boolean; children?: ReactNode }) => (
  <UiText size="medium" weight="semiBold">
    {children}
    {isRequired && <span className="qv-star">{"\u00a0*"}</span>}
  </UiText>
);
