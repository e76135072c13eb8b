import type { ReactNode } from "react";

interface FadeTransitionProps {
  /** What is not `in` is not there. */
  in: boolean;
  className?: string;
  children?: ReactNode;
}

/** Fades in what comes into the page. */
export const FadeTransition = ({ in: isIn, className = "", children }: FadeTransitionProps) =>
  isIn && <div className={`fade-anim ${className}`}>{children}</div>;

/** For what is waited for. */
export const FadeTransition300 = ({ className = "", ...props }: FadeTransitionProps) => (
  <FadeTransition {...props} className={`fade-anim300 ${className}`} />
);
