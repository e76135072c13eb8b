/*
 * Tests the page helpers of `KIV.TM` through a fake application object, against a real DOM that is
 * rebuilt before each test. Effects outside the app's own page are read from `parentMessages`,
 * which collects what would be sent to the parent page: frame heights as numbers, and scroll
 * requests as script text. Several helpers load code or send messages later, so their tests wait
 * for the result before they check it. Layout values such as heights and positions are supplied by
 * the tests, which makes the expected numbers exact.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { reportFrameHeightChanges } from "../core/navigation/frame-height.ts";
import { createCommonViews } from "./common-views.ts";
import { focusInvalidField } from "./focus-invalid-field.ts";
import { fakeKivWithPageHelpers } from "./testing.ts";

const returnTrue = () => true;

beforeEach(() => {
  document.body.innerHTML = `
    <div id="loading-region" class="qv-hide"></div>
    <div id="main-region"><form><input name="city" value="Turin"></form></div>`;
  // Replaced by a mock so that a test can check the position without scrolling anything.
  window.scrollTo = vi.fn();
});

test("a loading mask hides the page and then shows it unchanged", async () => {
  const { createRegions } = await import("../core/page/regions.ts");
  const { KIV } = fakeKivWithPageHelpers();
  // Gives the object real regions, because the loading masks act on the elements in the document.
  Object.assign(KIV, createRegions(KIV));
  const isCovered = () => document.querySelector("#main-region")?.classList.contains("qv-hide");

  KIV.TM.blockLoading();
  expect(isCovered()).toBe(false); // The code of the loading masks has not been loaded yet.

  // From here on the mask code is available, so the same call that did nothing above now covers
  // the page.
  KIV.Common = { Views: createCommonViews(KIV) };
  KIV.TM.blockLoading();
  // Masks are not counted: after two calls, a single unblockLoading must show the page again.
  KIV.TM.blockLoading();
  expect(isCovered()).toBe(true);
  expect(document.querySelector("#loading-region .qv-spinner")).not.toBeNull();
  KIV.TM.unblockLoading();
  expect(isCovered()).toBe(false);
  expect(document.querySelector("#loading-region")?.className).toBe("qv-hide");
  expect(document.querySelector<HTMLInputElement>("[name=city]")?.value).toBe("Turin");

  // With true as the second argument the page's content is not kept: the region is empty after the
  // mask has gone, while the input above survived with its value.
  KIV.TM.blockLoading({}, true);
  KIV.TM.unblockLoading({});
  expect(document.querySelector("#main-region")?.innerHTML).toBe("");
});

test("the parent page gets the app's height, and an open list keeps the larger height", () => {
  // Fixes the height of the page, from which the expected messages are calculated.
  vi.spyOn(document.body, "offsetHeight", "get").mockReturnValue(1000);
  const { KIV, parentMessages } = fakeKivWithPageHelpers();
  KIV.TM.hide(".nothing");
  KIV.TM.oldResizeThisFrame();
  KIV.TM.oldResizeThisFrame(300, true);
  KIV.TM.oldResizeThisFrame();
  KIV.TM.oldResizeThisFrame(-300, false, true);
  // An open list of 300 gives 1000 + 300 = 1300, and the last call gives 1000 - 300 = 700. The
  // plain call between them sends nothing, so the frame does not shrink while the list is open.
  expect(parentMessages.map(({ value }) => value)).toEqual([1000, 1002, 1300, 700]);

  // In the new launcher no height is sent even inside an iframe, and scrolling acts on the app's
  // own window.
  const launcher = fakeKivWithPageHelpers({ config: { isNewLauncher: returnTrue, isInIFrame: returnTrue } });
  launcher.KIV.TM.show("#main-region");
  launcher.KIV.TM.oldResizeThisFrame();
  launcher.KIV.TM.scrollTo(0, 50);
  expect(launcher.parentMessages).toEqual([]);
  expect(window.scrollTo).toHaveBeenCalledWith(0, 50);
});

test("the height includes an open list that extends beyond the page, even if the page changes", async () => {
  const { KIV, parentMessages } = fakeKivWithPageHelpers();
  vi.spyOn(document.body, "offsetHeight", "get").mockReturnValue(1000);
  // Records the observers on which observe is called, while the real method still runs, so that
  // the test can disconnect the observer at its end.
  const { contexts } = vi.spyOn(MutationObserver.prototype, "observe").mock;
  // This class never reports a size, so none of the heights below come from a resize.
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
    },
  );
  reportFrameHeightChanges(KIV);
  // Stops the observer after this test, because it would also react to the pages of the following tests.
  onTestFinished(() => (contexts[0] as MutationObserver | undefined)?.disconnect());
  // Imitates the event of a list that opens or closes; the height is how far the list extends
  // beyond the page.
  const dispatchListChange = (action: string, height = 300) =>
    document.body.dispatchEvent(new CustomEvent("hotdog-change", { detail: { action, height } }));
  dispatchListChange("opened");
  await vi.waitFor(() => expect(parentMessages.map(({ value }) => value)).toEqual([1300]));
  // Changes the page while the list is open. The wait leaves time for a wrong message without the
  // list's height, which the next check would find between 1300 and 1400.
  document.body.append(document.createElement("p"));
  await new Promise((resolve) => setTimeout(resolve, 150));
  // A selection in the first list opens another list.
  dispatchListChange("closed");
  // Closing and opening happen in the same task, so the frame must go straight from 1300 to 1000 +
  // 400 = 1400 without shrinking in between.
  dispatchListChange("opened", 400);
  await vi.waitFor(() => expect(parentMessages.map(({ value }) => value)).toEqual([1300, 1400]));
  dispatchListChange("closed");
  await vi.waitFor(() => expect(parentMessages.map(({ value }) => value)).toEqual([1300, 1400, 1002]));
});

// Each row has a description, the input and the expected scroll position. The page is already
// scrolled by 30, so below an 80px header the target is 500 + 30 - 80 = 450, and inside the iframe
// it is 350.7 + 220 + 30 = 600.7, expected as 600. In the fourth row the result equals the current
// position of 30, so nothing moves.
test.each([
  ["to the position of the iframe", { y: 0, nodeTop: 420 }, 420],
  ["to the top if the page does not provide the iframe's position", { y: 0 }, 0],
  ["below the clinic's fixed header", { y: 0, nodeTop: 420, offset: "80px", frameTop: 500 }, 450],
  ["nowhere while the visitor has not used the app yet", { y: 0, nodeTop: 30, offset: "80px", frameTop: 500 }, 30],
  ["to the top if there is no fixed header", { y: 0, offset: "0", frameTop: 500 }, 0],
  ["to a position inside the iframe", { y: 350.7, smooth: true, frameTop: 220 }, { top: 600, behavior: "smooth" }],
  ["to the position of the iframe if the offset is not a number", { y: 0, nodeTop: 7, offset: "alert(1)" }, 7],
])(
  "in an iframe, the parent page scrolls %s",
  async (_name, { y, smooth, nodeTop, offset, frameTop = 0 }: ScrollCase, expectedScroll) => {
    const { KIV, parentMessages } = fakeKivWithPageHelpers({
      config: { isInIFrame: returnTrue },
      settings: { kivScrollTopOffset: offset },
    });
    KIV.TM.scrollTo(0, y, smooth);
    // The message is not sent synchronously, so the test waits for it.
    await vi.waitFor(() => expect(parentMessages).toHaveLength(1));
    const frame = { style: {}, getBoundingClientRect: () => ({ top: frameTop }) };
    const page = { scrollTo: vi.fn(), pageYOffset: 30 };
    // The message contains the source of a script for the parent page. Compiling it with these
    // parameter names makes the script see the test's objects instead of the real window and
    // document.
    const runScript = new Function("resp", "window", "document", "getNodePosition", String(parentMessages[0]?.value));
    runScript(
      parentMessages[0]?.resp,
      page,
      { getElementById: () => frame },
      nodeTop === undefined ? undefined : () => [nodeTop],
    );
    // Smooth scrolling passes one options object, and other scrolling passes the two coordinates.
    expect(page.scrollTo).toHaveBeenCalledWith(...(smooth ? [expectedScroll] : [0, expectedScroll]));
  },
);

/**
 * Input of one scroll test. An undefined nodeTop means that the parent page has no getNodePosition
 * function, and frameTop is measured from the top of the visible area, as getBoundingClientRect
 * does.
 */
interface ScrollCase {
  y: number;
  smooth?: boolean;
  nodeTop?: number;
  offset?: string;
  frameTop?: number;
}

test("form errors are shown next to their field, read by screen readers, and can be removed", () => {
  const { KIV } = fakeKivWithPageHelpers();
  document.body.innerHTML = `<form><div><input name="email" required data-validation-error="Needed"></div></form>`;
  const [form, input] = [document.forms[0] as HTMLFormElement, document.querySelector("input") as HTMLInputElement];
  // The message contains tags to prove that it is shown as text and not parsed as HTML.
  KIV.TM.markErrors({ email: "<b>Wrong</b>" }, form);
  // Finds the message as a screen reader does, through the id that the field refers to.
  const message = document.getElementById(input.getAttribute("aria-describedby") ?? "");
  expect(message?.textContent).toBe("<b>Wrong</b>");
  expect(input.parentElement?.className).toBe("error");
  const getAnnouncement = () => form.querySelector("[role=alert]")?.textContent;
  // The first call moves the focus to the field, which is enough to have the linked message read,
  // so no alert is expected.
  focusInvalidField(input);
  expect([document.activeElement, getAnnouncement()]).toEqual([input, undefined]);
  // The field already has the focus, so screen readers only read the error if it appears as an alert.
  focusInvalidField(input);
  expect(getAnnouncement()).toBe("<b>Wrong</b>");
  form.querySelector("[role=alert]")?.remove();
  KIV.TM.clearFormErrors();
  // Clearing also removes aria-describedby and the message element; the empty class attribute that
  // remains is expected.
  expect(form.innerHTML).toBe(`<div class=""><input name="email" required="" data-validation-error="Needed"></div>`);
  // The result maps the name of an empty required field to the text in its data-validation-error
  // attribute.
  return expect(KIV.TM.checkFormRequiredFields(form)).resolves.toEqual({ email: "Needed" });
});

test("an email address and its confirmation must be valid and equal", () => {
  const { TM } = fakeKivWithPageHelpers().KIV;
  // Returns the names of the fields with an error: e0 is the email address and e1 its
  // confirmation.
  const check = (...values: string[]) => {
    const [email, confirmation] = values.map((value, index) =>
      Object.assign(document.createElement("input"), { name: `e${index}`, value }),
    );
    return Object.keys(TM.checkEmailValidationAndConfirm(email as HTMLInputElement, confirmation as HTMLInputElement));
  };
  // Two empty fields are not an error here, whereas one empty field marks both, as do two equal
  // but invalid values.
  expect(check("", "")).toEqual([]);
  expect(check("", "ana@clinic.it")).toEqual(["e0", "e1"]);
  expect(check("ana", "ana")).toEqual(["e0", "e1"]);
  expect(check("ana@clinic.it", "ana@clinic.it")).toEqual([]);
});

test("names are capitalized, but initials stay unchanged", () => {
  const { TM } = fakeKivWithPageHelpers().KIV;
  // Letters after the first become lowercase, the space at the end is removed, and a word with
  // inner full stops is left alone.
  expect(TM.ucFirstAll("dr. a.b.c. SMITH ")).toBe("Dr. a.b.c. Smith");
  expect(TM.ucFirst("mORNING")).toBe("Morning");
  // Unlike ucFirst, this keeps the capital letters in the rest of the word.
  expect(TM.ucOnlyFirst("idNumber")).toBe("IdNumber");
  expect(TM.ucFirstAll(undefined)).toBeUndefined();
});

test("a document is printed after it has been loaded", () => {
  fakeKivWithPageHelpers().KIV.TM.printPage("about:blank");
  const frame = document.querySelector("iframe") as HTMLIFrameElement;
  const print = vi.fn();
  // Hides the frame's real window behind an object whose print function can be observed. This
  // works after the call because the helper reads contentWindow only when the load event arrives.
  Object.defineProperty(frame, "contentWindow", { value: { print } });
  expect(print).not.toHaveBeenCalled();
  frame.dispatchEvent(new Event("load"));
  expect(print).toHaveBeenCalledOnce();
});

test("an average of 70 fills three and a half of five stars", async () => {
  document.body.innerHTML = `<i id="rating-loader-9"></i><div id="doctor-rating-9"></div>`;
  fakeKivWithPageHelpers().KIV.TM.showResourceRating("70", 9);
  // The helper returns nothing that could be awaited, so the test waits for the import of the star
  // code.
  await vi.dynamicImportSettled();
  expect(document.querySelector("#rating-loader-9")?.className).toBe("qv-hide");
  expect(document.querySelector<HTMLElement>(".qv-rating__filled")?.style.width).toBe("70%");
});

/**
 * Flags occur as numbers and as strings, as in "0", which JavaScript would treat as true if it
 * were not converted.
 */
const menuSettings = {
  search: { visible: 1, visibleForOperator: 1, visibleForBaseResource: 0, title: "" },
  talkToDoctor: { visible: 0, visibleForOperator: 0, visibleForBaseResource: 1 },
  myReservations: { visible: "0", visibleForOperator: 1, login_required: "1", custom: { opens: "here" } },
};
/**
 * The functions that set a role apart from a visitor. A doctor who works as an operator is a
 * resource but not a base resource.
 */
const roles = {
  visitor: {},
  operator: { isAdminLoggedIn: returnTrue },
  operatorWithAppointments: { isAdminLoggedIn: returnTrue, getLoggedUserDataField: () => 1 },
  doctor: { isAdminLoggedIn: returnTrue, isResourceLoggedIn: returnTrue, isBaseResourceLoggedIn: returnTrue },
  doctorAsOperator: { isAdminLoggedIn: returnTrue, isResourceLoggedIn: returnTrue },
};

// The two operator rows differ only in a user data field, which has to be set for myReservations
// to appear although visibleForOperator is 1 in both. The page blog has no settings and must not
// appear for any role.
test.each([
  ["visitor", ["search"]],
  ["operator", ["search"]],
  ["operatorWithAppointments", ["search", "myReservations"]],
  ["doctor", ["talkToDoctor"]],
  ["doctorAsOperator", ["search", "talkToDoctor", "myReservations"]],
] as const)("the menu shows the role %s only the pages %o", (role, pages) => {
  const returnFalse = () => false;
  const members = {
    isAdminLoggedIn: returnFalse,
    isResourceLoggedIn: returnFalse,
    isBaseResourceLoggedIn: returnFalse,
  };
  // The role comes last, so its functions replace the defaults that return false.
  const { KIV } = fakeKivWithPageHelpers({
    settings: { desktopMenuConfiguration: menuSettings },
    members: { ...members, getLoggedUserDataField: () => undefined, ...roles[role] },
  });
  const keys = ["search", "talkToDoctor", "myReservations", "blog"];
  // Passes the function without its object, so it must not depend on `this`.
  expect(keys.filter(KIV.TM.isMenuPageVisibileForUserRole)).toEqual(pages);
});

test("returns a menu page's settings for the current layout", () => {
  const { TM } = fakeKivWithPageHelpers({ settings: { desktopMenuConfiguration: menuSettings } }).KIV;
  expect(TM.getMenuPageTitle("search", "Default")).toBe("Default");
  expect(TM.isMenuPageLoginRequired("myReservations")).toBe(true);
  expect(TM.isMenuPageLoginRequired("search")).toBe(false);
  expect(TM.getMenuPageCustomValue("myReservations", "opens")).toBe("here");
  expect(TM.getMenuPageCustomValue("blog", "opens")).toBe(false);
  // The settings contain a menu for the desktop only, so on a phone the same page must not require
  // a sign-in.
  const phoneKiv = fakeKivWithPageHelpers({
    settings: { desktopMenuConfiguration: menuSettings },
    config: { isMobile: returnTrue },
  }).KIV;
  expect(phoneKiv.TM.isMenuPageLoginRequired("myReservations")).toBe(false);
});
