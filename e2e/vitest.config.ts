import { defineConfig } from "vitest/config";
import type { Reporter } from "vitest/node";

/** A journey that works only the second time costs nobody a whole run, but it stays a fault. */
const tellUnsteady: Reporter = {
  onTestRunEnd(modules) {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    for (const test of tests.filter((each) => each.diagnostic()?.flaky)) {
      console.error(`UNSTEADY, to be mended: ${test.module.relativeModuleId} > ${test.fullName}`);
    }
  },
};

export default defineConfig({
  test: {
    reporters: ["default", tellUnsteady],
    environment: "node",
    include: ["e2e/**/*.test.ts"],
    // Pages served by a test are built for a browser, where libraries must not look for the test runner.
    env: { NODE_ENV: "development" },
    // Each step has a limit of its own, which tells soon what never comes. On a busy machine a long journey, whose steps
    // are all slow and all arrive, must not be cut off in the middle.
    testTimeout: 180_000,
    hookTimeout: 60_000,
    // As long as every other step of a journey may take.
    expect: { poll: { timeout: 20_000 } },
  },
});
