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

/** Like `FadeTransition`, but also sets the class `fade-anim300`, for which the app has no styles. */
export const FadeTransition300 = ({ className = "", ...props }: FadeTransitionProps) => (
  <FadeTransition {...props} className={`fade-anim300 ${className}`} />
);
