import { defineConfig } from "vitest/config";
import type { Reporter } from "vitest/node";

/** Reports tests that succeeded only when they were repeated. They do not fail the run, but need to be fixed. */
const flakyTestReporter: Reporter = {
  onTestRunEnd(modules) {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    for (const test of tests.filter((test) => test.diagnostic()?.flaky)) {
      console.error(`UNSTEADY, to be mended: ${test.module.relativeModuleId} > ${test.fullName}`);
    }
  },
};

export default defineConfig({
  test: {
    reporters: ["default", flakyTestReporter],
    environment: "node",
    include: ["e2e/**/*.test.ts"],
    // The pages run in a browser, so libraries must not behave as in a test.
    env: { NODE_ENV: "development" },
    // The steps have their own time limits. This one is long, so that it does not end a long test whose steps are only
    // slow.
    testTimeout: 180_000,
    hookTimeout: 60_000,
    // The same limit as for the other steps of a test.
    expect: { poll: { timeout: 20_000 } },
  },
});
