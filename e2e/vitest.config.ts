import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    environment: "node",
    include: ["e2e/**/*.test.ts"],
    // Pages served by a test are built for a browser, where libraries must not look for the test runner.
    env: { NODE_ENV: "development" },
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // As long as every other step of a journey may take.
    expect: { poll: { timeout: 20_000 } },
  },
});
