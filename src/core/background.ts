import type { Kiv } from "./kiv.ts";

/** Keeps cached data fresh while the app is open. */
export interface BackgroundModule {
  delay: number;
  intervalID: ReturnType<typeof setInterval> | undefined;
  start(): void;
  stop(): void;
  run(): void;
}

export declare function backgroundModule(KIV: Kiv): BackgroundModule;
