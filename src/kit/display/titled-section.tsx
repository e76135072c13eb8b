/*
 * Puts a title above a content area, in a column with the full width and height.
 */
import type { ReactNode } from "react";
import { UiFlexBox } from "./flex-box.tsx";
import { UiText } from "./text.tsx";
import "./display.css";

interface UiTitledSectionProps {
  title?: string;
  children?: ReactNode;
  e2eid?: string;
}

/**
 * `e2eid` marks the text of the title, not the section. An empty `title` stays empty, because
 * defaults replace only undefined.
 */
export const UiTitledSection = ({ title = "Insurance", children, e2eid }: UiTitledSectionProps) => (
  <UiFlexBox width="100%" height="100%">
    <div className="ui-titled-section__title">
      <UiText size="large" weight="semiBold" e2eid={e2eid}>
        {title}
      </UiText>
    </div>
    <div className="ui-titled-section__content">{children}</div>
  </UiFlexBox>
);
