import { beforeAll } from "vitest";
import { lateParts } from "./late-part.ts";

// The test page lacks this browser function, which dialogs and lists ask for as soon as they open.
globalThis.CSS ??= { escape: (text: string) => text.replace(/[^\w-]/g, "\\$&") } as typeof CSS;

// Tests see a control as people do who have been on the page for a while.
beforeAll(async () => {
  await Promise.all([...lateParts].map((part) => part.load()));
});
