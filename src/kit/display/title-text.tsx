import { UiFlexBox } from "./flex-box.tsx";
import { UiText } from "./text.tsx";
import "./title-text.css";

/** A text of the clinic under its title; it may hold markup, and keeps its line breaks. */
export const UiTitleText = ({ title = "", text = "" }: { title?: string; text?: string }) => (
  <UiFlexBox gap="micro">
    <UiText size="medium" weight="semiBold">
      {title}
    </UiText>
    <div className="ui-title-text">
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      {text && <UiText size="medium" color="text_light" dangerouslySetInnerHTML={text} />}
    </div>
  </UiFlexBox>
);
