import type { ReactNode } from "react";

interface FadeTransitionProps {
  /** Whether the children are rendered. */
  in: boolean;
  className?: string;
  children?: ReactNode;
}

/** Fades in its children when they are rendered. */
export const FadeTransition = ({ in: isIn, className = "", children }: FadeTransitionProps) =>
  isIn && <div className={`fade-anim ${className}`}>{children}</div>;

/** Fades in like `FadeTransition`. The additional class `fade-anim300` has no style of its own. */
export const FadeTransition300 = ({ className = "", ...props }: FadeTransitionProps) => (
  <FadeTransition {...props} className={`fade-anim300 ${className}`} />
);
