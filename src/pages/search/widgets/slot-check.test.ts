import { expect, test } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { shouldCheckSlots } from "./slot-check.ts";

const createWidget = (fields: Record<string, unknown> = {}) => ({
  collection: { selected: { get: (name: string) => fields[name] } },
});
const notices = { insurance: [{ description: "We call you back." }] };
const requestOnlyFields = { isHidden: "1", showDescription: "1", description: "We call you back." };

test.each([
  ["a service that can be booked", {}, {}, {}, true],
  ["a clinic that has turned this check off", { checkAvailabilityType: "2" }, {}, {}, false],
  ["an insurance that accepts only deferred requests", {}, { app_request_enable: "1", notices }, {}, false],
  ["a service that can only be requested", {}, {}, requestOnlyFields, false],
])("checks free slots before staff select a location, or not, for %s", (_, settings, insurance, service, expected) => {
  const KIV = fakeKiv({
    isAdminLoggedIn: () => true,
    querystring: {},
    config: { getInstanceConfig: (name: string) => Reflect.get(settings, name) },
    widgets: { Insurance: createWidget(insurance), TypologyActivity: createWidget(service) },
  });
  expect(shouldCheckSlots(KIV)).toBe(expected);
});
