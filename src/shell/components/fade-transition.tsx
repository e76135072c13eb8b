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

/** Fades in content that the user has waited for. */
export const FadeTransition300 = ({ className = "", ...props }: FadeTransitionProps) => (
  <FadeTransition {...props} className={`fade-anim300 ${className}`} />
);
