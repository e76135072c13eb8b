import { defineConfig } from "vitest/config";
import { compileHandlebarsTemplates } from "./build/handlebars-templates.ts";

/** Tests that replace `location` or need Node's own streams and server classes, which a `vmForks` context lacks. */
const testsInOwnProcess = [
  "platform/**/*.test.ts",
  "build/**/*.test.ts",
  "src/core/config/config.test.ts",
  "src/core/start/start.test.ts",
  "src/health-record/viewer/partial-download.test.ts",
];

export default defineConfig({
  plugins: [compileHandlebarsTemplates()],
  test: {
    environment: "jsdom",
    setupFiles: ["src/kit/test-setup.ts"],
    environmentOptions: { jsdom: { url: "http://localhost/kiv/index.php" } },
    projects: [
      // Test files share processes and loaded libraries, which takes a third of the time.
      {
        extends: true,
        test: { name: "app", pool: "vmForks", include: ["src/**/*.test.{ts,tsx}"], exclude: testsInOwnProcess },
      },
      { extends: true, test: { name: "own process", include: testsInOwnProcess } },
    ],
    // Uses a time zone with daylight saving time, so that tests find wrong dates on every machine.
    env: { TZ: "Europe/Rome" },
    // Ends a test that hangs. The limit is high, because a busy machine can be many times slower.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    restoreMocks: true,
    unstubGlobals: true,
  },
});
