import { type ReactNode, useEffect, useState } from "react";
import { UiFlexBox } from "../../kit/index.ts";
import { countDown } from "../timeouts/clock.ts";
import "./screen-card.css";

interface ScreenCardProps {
  title?: string;
  children?: ReactNode;
}

/** One step on the way into the app, in the place and look of the sign-in form. */
export const ScreenCard = ({ title, children }: ScreenCardProps) => (
  <section className="qv-card qv-card--narrow qv-screen-card">
    <UiFlexBox gap="standard">
      {title && <h1 className="qv-card__title qv-screen-card__title">{title}</h1>}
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
