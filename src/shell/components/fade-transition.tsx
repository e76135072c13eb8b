import { type ReactNode, useRef } from "react";
import { CSSTransition } from "react-transition-group";

interface FadeTransitionProps {
  in?: boolean;
  /** Fades in also what is there from the start. */
  appear?: boolean;
  mountOnEnter?: boolean;
  unmountOnExit?: boolean;
  onEntered?: () => void;
  onExited?: () => void;
  className?: string;
  children?: ReactNode;
}

interface Timing {
  classNames: string;
  timeout: { enter: number; exit: number };
}

function Fade({ className, children, ...transition }: FadeTransitionProps & Timing) {
  const element = useRef<HTMLDivElement>(null);
  return (
    <CSSTransition {...transition} nodeRef={element}>
      <div ref={element} className={className}>
        {children}
      </div>
    </CSSTransition>
  );
}

export const FadeTransition = (props: FadeTransitionProps) => (
  <Fade {...props} classNames="fade-anim" timeout={{ enter: 500, exit: 300 }} />
);

export const FadeTransition300 = (props: FadeTransitionProps) => (
  <Fade {...props} classNames="fade-anim300" timeout={{ enter: 300, exit: 300 }} />
);
