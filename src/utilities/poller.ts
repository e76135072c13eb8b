export interface PollerOptions<Answer> {
  pollingFunction: (this: unknown) => Promise<Answer> | Answer;
  /** True accepts the answer and ends the polling. */
  stopFunction: (answer: Answer) => boolean;
  /** Milliseconds between two checks. */
  timeout?: number;
  maxExecutionTime?: number;
  /** Ends the checks when the person moves on to another page. */
  stopOnWindowsChange?: boolean;
}

export interface Poller<Answer> {
  /** Rejects with `{ type: "maxExecutionTime" }` when no answer was accepted in time. */
  run(context?: unknown): Promise<Answer>;
  halt(): void;
}

const requireFunction = (value: unknown, name: string) => {
  if (typeof value !== "function") throw new TypeError(`The "${name}" parameter has to be a function.`);
};

/** Waits for work of the platform: asks again and again until an answer is accepted or the time is up. */
export function Pollinger<Answer>(options: PollerOptions<Answer>): Poller<Answer> {
  const { pollingFunction, stopFunction, stopOnWindowsChange = false } = options;
  requireFunction(pollingFunction, "pollingFunction");
  requireFunction(stopFunction, "stopFunction");
  let interval: ReturnType<typeof setInterval> | undefined;
  const halt = () => clearInterval(interval);
  let accept: (answer: Answer) => void = () => {};
  let refuse: (failure: unknown) => void = () => {};
  const outcome = new Promise<Answer>((resolve, reject) => {
    accept = resolve;
    refuse = reject;
  });

  // The page that starts a poller may still be writing its own route.
  if (stopOnWindowsChange) setTimeout(() => window.addEventListener("hashchange", halt));

  return {
    run(context) {
      const check = async () => {
        try {
          const answer = await pollingFunction.call(context);
          if (!stopFunction(answer)) return;
          halt();
          accept(answer);
        } catch (failure) {
          refuse(failure);
        }
      };
      interval = setInterval(check, options.timeout || 5000);
      setTimeout(() => {
        halt();
        window.removeEventListener("hashchange", halt);
        refuse({ type: "maxExecutionTime" });
      }, options.maxExecutionTime || 120_000);
      return outcome;
    },
    halt,
  };
}
