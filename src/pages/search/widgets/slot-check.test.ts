/*
 * Checks when `shouldCheckSlots` asks for free slots. The first row is the plain case, and each
 * later row changes one input: the settings, the selected insurance or the selected service.
 */
import { expect, test } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { shouldCheckSlots } from "./slot-check.ts";

/**
 * The selected item exists even without fields, so the checks for request-only items run instead
 * of being skipped.
 */
const createWidget = (fields: Record<string, unknown> = {}) => ({
  collection: { selected: { get: (name: string) => fields[name] } },
});
const notices = { insurance: [{ description: "We call you back." }] };
const requestableServiceFields = { isHidden: "1", showDescription: "1", description: "We call you back." };

test.each([
  ["free slots for a service that can be booked", {}, {}, {}, true],
  ["nothing if the clinic has turned this off", { checkAvailabilityType: "2" }, {}, {}, false],
  ["nothing for an insurance that accepts only deferred requests", {}, { app_request_enable: "1", notices }, {}, false],
  ["nothing for a service that can only be requested", {}, {}, requestableServiceFields, false],
])("before staff select a location or doctor, checks %s", (_, settings, insurance, service, expected) => {
  // A setting that the row leaves out reads as undefined, which must count as "check the slots".
  const KIV = fakeKiv({
    isAdminLoggedIn: () => true,
    querystring: {},
    config: { getInstanceConfig: (name: string) => Reflect.get(settings, name) },
    widgets: { Insurance: createWidget(insurance), TypologyActivity: createWidget(service) },
  });
  expect(shouldCheckSlots(KIV)).toBe(expected);
});
