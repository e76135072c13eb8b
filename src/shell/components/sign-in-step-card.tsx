import { type ReactNode, useEffect, useState } from "react";
import { UiFlexBox } from "../../kit/index.ts";
import { startCountdown } from "../timeouts/timers.ts";
import "./screen-card.css";

interface SignInStepCardProps {
  title?: string;
  children?: ReactNode;
}

/** A card for a step before or after the sign-in, such as a new password. It looks like the sign-in form. */
export const SignInStepCard = ({ title, children }: SignInStepCardProps) => (
  <section className="qv-card qv-card--narrow qv-screen-card">
    <UiFlexBox gap="standard">
      {title && <h1 className="qv-card__title qv-screen-card__title">{title}</h1>}
      {children}
    </UiFlexBox>
  </section>
);

/** Returns the whole seconds until `end` (ms), and keeps them up to date. */
export function useSecondsLeft(end: number): number {
  const [secondsLeft, setSecondsLeft] = useState(() => Math.max(0, Math.round((end - Date.now()) / 1000)));
  useEffect(() => startCountdown(end, setSecondsLeft), [end]);
  return secondsLeft;
}
