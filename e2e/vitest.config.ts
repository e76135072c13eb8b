import { defineConfig } from "vitest/config";
import type { Reporter } from "vitest/node";

/**
 * Reports tests that failed first and succeeded when they were repeated. They do not fail the run, but need to be
 * fixed.
 */
const flakyTestReporter: Reporter = {
  onTestRunEnd(modules) {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    for (const test of tests.filter((test) => test.diagnostic()?.flaky)) {
      console.error(`UNSTEADY, to be mended: ${test.module.relativeModuleId} > ${test.fullName}`);
    }
  },
};

/**
 * Matches errors of tests that have already failed: their page is closed while they are still waiting for one of its
 * events. These errors are ignored, because otherwise they would fail the run even if the retry succeeds.
 */
const LEFTOVER_WAIT_ERROR = /Target page, context or browser has been closed|waitFor\w+: Timeout \d+ms exceeded/;

export default defineConfig({
  test: {
    reporters: ["default", flakyTestReporter],
    onUnhandledError: ({ message }) => !LEFTOVER_WAIT_ERROR.test(message),
    environment: "node",
    include: ["e2e/**/*.test.ts"],
    // Replaces the value "test", which Vitest would set. The server of the component gallery passes this variable on to
    // its pages, whose libraries must not behave as in a unit test.
    env: { NODE_ENV: "development" },
    // This limit is long, so that it does not end a long test whose steps are only slow. Each step has its own time
    // limit.
    testTimeout: 180_000,
    hookTimeout: 60_000,
    // The same time limit as `STEP_TIMEOUT_MS` in `setup.ts`.
    expect: { poll: { timeout: 20_000 } },
  },
});
