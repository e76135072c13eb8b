import { type ReactNode, useEffect, useState } from "react";
import { UiFlexBox } from "../../kit/index.ts";
import { countDown } from "../../shell/timeouts/clock.ts";

interface ScreenCardProps {
  title?: string;
  children?: ReactNode;
}

/** One step on the way in, in the place and look of the sign-in form. */
export const ScreenCard = ({ title, children }: ScreenCardProps) => (
  <section className="qv-card qv-card--narrow qv-sign-in">
    <UiFlexBox gap="standard">
      {title && <h1 className="qv-card__title qv-sign-in__title">{title}</h1>}
      {children}
    </UiFlexBox>
  </section>
);

/** Whole seconds until that moment (in ms), told anew as they go by. */
export function useSecondsLeft(end: number): number {
  const [left, setLeft] = useState(() => Math.max(0, Math.round((end - Date.now()) / 1000)));
  useEffect(() => countDown(end, setLeft), [end]);
  return left;
}
