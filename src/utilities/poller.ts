export interface PollerOptions<Answer> {
  pollingFunction: (this: unknown) => Promise<Answer> | Answer;
  /** Returns true to accept the response and stop. */
  stopFunction: (answer: Answer) => boolean;
  /** Milliseconds between two checks. */
  timeout?: number;
  maxExecutionTime?: number;
  /** Stops when the user opens another page. */
  stopOnWindowsChange?: boolean;
}

export interface Poller<Answer> {
  /** Rejects with `{ type: "maxExecutionTime" }` if no response was accepted in time. */
  run(context?: unknown): Promise<Answer>;
  halt(): void;
}

const requireFunction = (value: unknown, name: string) => {
  if (typeof value !== "function") throw new TypeError(`The "${name}" parameter has to be a function.`);
};

/**
 * Waits for a slow operation of the platform: checks again and again until a response is accepted or the time is over.
 */
export function Pollinger<Answer>(options: PollerOptions<Answer>): Poller<Answer> {
  const { pollingFunction, stopFunction, stopOnWindowsChange = false } = options;
  requireFunction(pollingFunction, "pollingFunction");
  requireFunction(stopFunction, "stopFunction");
  let interval: ReturnType<typeof setInterval> | undefined;
  const halt = () => clearInterval(interval);
  let resolveResult: (answer: Answer) => void = () => {};
  let rejectResult: (failure: unknown) => void = () => {};
  const result = new Promise<Answer>((resolve, reject) => {
    resolveResult = resolve;
    rejectResult = reject;
  });

  // Waits a moment, because the page that starts the poller may still be changing its own route.
  if (stopOnWindowsChange) setTimeout(() => window.addEventListener("hashchange", halt));

  return {
    run(context) {
      const check = async () => {
        try {
          const answer = await pollingFunction.call(context);
          if (!stopFunction(answer)) return;
          halt();
          resolveResult(answer);
        } catch (failure) {
          rejectResult(failure);
        }
      };
      interval = setInterval(check, options.timeout || 5000);
      setTimeout(() => {
        halt();
        window.removeEventListener("hashchange", halt);
        rejectResult({ type: "maxExecutionTime" });
      }, options.maxExecutionTime || 120_000);
      return result;
    },
    halt,
  };
}
