/*
 * Renders an anchor around any content; it sets no `href`, so its click behaviour comes from
 * `getClickableProps`.
 */
import type { ReactNode, Ref } from "react";
import { UiIcon } from "../display/icon.tsx";
import { getClickableProps } from "../element-props.ts";
import "../display/display.css";

interface UiArrowLinkProps {
  ref?: Ref<HTMLAnchorElement>;
  children: ReactNode;
  onClick?: () => void;
  /**
   * Adds the chevron only. `onClick` is passed on whether or not this is set.
   */
  arrow?: boolean;
}

export const UiArrowLink = ({ ref, children, onClick, arrow }: UiArrowLinkProps) => (
  <a ref={ref} className="ui-arrow-link" {...getClickableProps(onClick, "link")}>
    <span className="ui-arrow-link__content">{children}</span>
    {arrow && <UiIcon name="ChevronRightSolid" color="primary" size="medium" />}
  </a>
);
