/*
 * Draws a person's picture, alone or in a row beside a title and a text.
 */
import { UiFlexBox } from "./flex-box.tsx";
import { UiText } from "./text.tsx";
import "./display.css";

/** Shows a person's picture. Without alternative text, because the name is shown beside it. */
export const UiAvatar = ({ src }: { src: string }) => <img className="ui-avatar" src={src} alt="" />;

interface UiAvatarTextProps {
  imgSrc?: string;
  title?: string;
  text?: string;
  e2eid?: string;
}

/**
 * An empty or absent `imgSrc` leaves the picture out, since an empty string is falsy and React
 * renders nothing for it. The elements for title and text are rendered even if both are empty.
 */
export const UiAvatarText = ({ imgSrc = "", title = "", text = "", e2eid }: UiAvatarTextProps) => (
  <UiFlexBox direction="row" verticalAlign="center" horizontalAlign="start" width="100%">
    {imgSrc && <UiAvatar src={imgSrc} />}
    <div className="ui-avatar-text" data-e2eid={e2eid}>
      <UiText size="medium" weight="medium">
        {title}
      </UiText>
      <UiText size="medium" color="text_light">
        {text}
      </UiText>
    </div>
  </UiFlexBox>
);
