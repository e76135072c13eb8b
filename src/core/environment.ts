import { requireApp } from "./app-argument.ts";
import type { Kiv } from "./kiv.ts";

/** The spelling is the platform's; hosting pages compare with it. */
export const DEVELOPMENT = "developement";
export const PRODUCTION = "production";

export function weAreOnDevelopment(KIV: Kiv): boolean {
  requireApp(KIV);
  return KIV.environment === DEVELOPMENT;
}

export function weAreOnProduction(KIV: Kiv): boolean {
  requireApp(KIV);
  return KIV.environment === PRODUCTION;
}

export function log(KIV: Kiv, message: unknown): void {
  if (!weAreOnDevelopment(KIV)) return;
  console.log(message);
  console.trace?.();
}
