import { defineConfig } from "vitest/config";
import { handlebarsTemplates } from "./build/handlebars-templates.ts";

export default defineConfig({
  plugins: [handlebarsTemplates()],
  test: {
    environment: "jsdom",
    setupFiles: ["src/kit/test-setup.ts"],
    environmentOptions: { jsdom: { url: "http://localhost/kiv/index.php" } },
    include: ["src/**/*.test.{ts,tsx}", "platform/**/*.test.ts", "build/**/*.test.ts"],
    // A clinic's zone never is the machine's: dates must hold in a zone with clock changes of its own.
    env: { TZ: "Europe/Rome" },
    // Ends a test that hangs. A busy machine is many times slower, and no fault of the test.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    restoreMocks: true,
    unstubGlobals: true,
  },
});
