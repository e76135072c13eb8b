import { expect, test } from "vitest";
import { newerMembers } from "../build/newer-features.ts";
import { hook, journeys } from "./journey.ts";

const run = journeys();

/** What scripts lean on most. The tests' own tools need some of the rest. */
const owners =
  /^(Array|Object|Promise|Map|Set|String|RegExp|\w+Array|URL|URLSearchParams|AbortSignal|Response|Element|HTML\w*Element)$/;

test("an appointment opens, with a dialog and its receipt, where the browser has no more than the oldest ones", async () => {
  const page = await run.open("#reservations/print/7008");
  await page.context().addInitScript(
    (members) => {
      const world = window as unknown as Record<string, (object & { prototype?: object }) | undefined>;
      for (const { owner, name, isStatic } of members) {
        const object = world[owner];
        if (object) Reflect.deleteProperty(object, name);
        if (object?.prototype && !isStatic) Reflect.deleteProperty(object.prototype, name);
      }
    },
    newerMembers.filter(({ owner }) => owners.test(owner)),
  );
  await page.reload();
  expect(await page.evaluate(() => "canParse" in URL || "toSorted" in Array.prototype)).toBe(false);
  await run.signIn(page);
  await hook(page, "reservation-print-page").waitFor();
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  const saving = page.waitForEvent("download");
  await hook(page, "reservation-receipt").click();
  await saving;
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  await page.getByRole("dialog").waitFor();
});
