import { UiFlexBox } from "./flex-box.tsx";
import { UiText } from "./text.tsx";
import "./title-text.css";

/** A clinic's text below its title. It may contain HTML, and line breaks are kept. */
export const UiTitleText = ({ title = "", text = "" }: { title?: string; text?: string }) => (
  <UiFlexBox gap="micro">
    <UiText size="medium" weight="semiBold">
      {title}
    </UiText>
    <div className="ui-title-text">
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      {text && <UiText size="medium" color="text_light" isClinicText dangerouslySetInnerHTML={text} />}
    </div>
  </UiFlexBox>
);
