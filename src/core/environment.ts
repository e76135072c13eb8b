import { assertApp } from "./assert-app.ts";
import type { Kiv } from "./kiv.ts";

/** Misspelt by the platform. Pages around the app compare with this value. */
export const DEVELOPMENT = "developement";
export const PRODUCTION = "production";

export function weAreOnDevelopment(KIV: Kiv): boolean {
  assertApp(KIV);
  return KIV.environment === DEVELOPMENT;
}

export function weAreOnProduction(KIV: Kiv): boolean {
  assertApp(KIV);
  return KIV.environment === PRODUCTION;
}

export function log(KIV: Kiv, message: unknown): void {
  if (!weAreOnDevelopment(KIV)) return;
  console.log(message);
  console.trace?.();
}
