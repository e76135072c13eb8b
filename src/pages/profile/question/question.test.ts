/*
 * Checks that a hash change settles an open question with undefined and destroys its view.
 */
import { expect, test } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import type { View } from "../../../screen/index.ts";
import { askQuestion } from "./index.ts";

test("a question leaves with the page that asked it", async () => {
  const KIV = fakeKiv({});
  let shown: View | undefined;
  KIV.commands.setHandlers({
    "KIV:dialog:show": (view) => {
      shown = view as View;
    },
    "KIV:dialog:destroy": () => shown?.destroy(),
  });
  // Not awaited here: nobody presses the button, so the promise would stay pending before the hash
  // change.
  const answer = askQuestion(KIV, "Sure?", [{ action: "ok", label: "Yes" }]);
  window.dispatchEvent(new HashChangeEvent("hashchange"));
  expect(await answer).toBeUndefined();
  expect(shown?.isDestroyed).toBe(true);
});
