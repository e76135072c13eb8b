/*
 * Gives the short check-in messages one shared text style.
 */
import { UiText } from "../../../kit/index.ts";

export const CheckinHint = ({ children }: { children: string }) => (
  <UiText size="medium" color="text_light">
    {children}
  </UiText>
);
