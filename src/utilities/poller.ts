export interface PollerOptions<PolledValue> {
  pollingFunction: (this: unknown) => Promise<PolledValue> | PolledValue;
  /** Returns true if the response is the expected one. The polling then stops. */
  stopFunction: (response: PolledValue) => boolean;
  /** Milliseconds between two calls of `pollingFunction`. */
  timeout?: number;
  maxExecutionTime?: number;
  /** Whether the polling stops when the user opens another page. */
  stopOnWindowsChange?: boolean;
}

export interface Poller<PolledValue> {
  /**
   * Starts the polling and returns the accepted response. Rejects if `pollingFunction` fails, or with `{ type:
   * "maxExecutionTime" }` if no response was accepted in time.
   */
  run(context?: unknown): Promise<PolledValue>;
  halt(): void;
}

const assertFunction = (value: unknown, name: string) => {
  if (typeof value !== "function") throw new TypeError(`The "${name}" parameter has to be a function.`);
};

/**
 * Waits for a slow operation of the platform. Calls `pollingFunction` at each interval until `stopFunction` accepts the
 * response, or `maxExecutionTime` is over.
 */
export function Pollinger<PolledValue>(options: PollerOptions<PolledValue>): Poller<PolledValue> {
  const { pollingFunction, stopFunction, stopOnWindowsChange = false } = options;
  assertFunction(pollingFunction, "pollingFunction");
  assertFunction(stopFunction, "stopFunction");
  let interval: ReturnType<typeof setInterval> | undefined;
  const halt = () => clearInterval(interval);
  let resolveResult: (response: PolledValue) => void = () => {};
  let rejectResult: (failure: unknown) => void = () => {};
  const result = new Promise<PolledValue>((resolve, reject) => {
    resolveResult = resolve;
    rejectResult = reject;
  });

  // Adds the listener a moment later, because the page that starts the polling may still be changing its own route.
  if (stopOnWindowsChange) setTimeout(() => window.addEventListener("hashchange", halt));

  return {
    run(context) {
      const check = async () => {
        try {
          const response = await pollingFunction.call(context);
          if (!stopFunction(response)) return;
          halt();
          resolveResult(response);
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
