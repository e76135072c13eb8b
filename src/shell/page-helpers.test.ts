/*
 * Tries the shared page chores through KIV.TM, against a small document that is rebuilt before
 * each test. The subjects run from loading masks, frame height and scrolling to form errors,
 * letter case, printing, star ratings and the clinic's menu. What the app would tell the embedding
 * page is collected in `told`, so tests on frames compare messages instead of a real outer page.
 * Where work goes on after a call returns, the test waits for its effect before it checks.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { watchFrameHeight } from "../core/navigation/frame-height.ts";
import { commonViews } from "./common-views.ts";
import { focusError } from "./focus-error.ts";
import { shellKiv } from "./testing.ts";

const yes = () => true;

beforeEach(() => {
  document.body.innerHTML = `
    <div id="loading-region" class="qv-hide"></div>
    <div id="main-region"><form><input name="city" value="Turin"></form></div>`;
  // Replaced by a mock so that a test can see when the app scrolls its own window.
  window.scrollTo = vi.fn();
});

test("a loading mask hides the page and gives it back as it was", async () => {
  const { createRegions } = await import("../core/page/regions.ts");
  const { KIV } = shellKiv();
  Object.assign(KIV, createRegions(KIV));
  const isCovered = () => document.querySelector("#main-region")?.classList.contains("qv-hide");

  KIV.TM.blockLoading();
  expect(isCovered()).toBe(false); // the views of the masks are not loaded yet

  KIV.Common = { Views: commonViews(KIV) };
  KIV.TM.blockLoading();
  KIV.TM.blockLoading();
  expect(isCovered()).toBe(true);
  expect(document.querySelector("#loading-region .qv-spinner")).not.toBeNull();
  // One call lifts the mask although it was asked for twice, so requests for a mask are not
  // counted.
  KIV.TM.unblockLoading();
  expect(isCovered()).toBe(false);
  expect(document.querySelector("#loading-region")?.className).toBe("qv-hide");
  // The form was only covered, so its field is still there with its value.
  expect(document.querySelector<HTMLInputElement>("[name=city]")?.value).toBe("Turin");

  // With true as second argument the page is given up: lifting the mask leaves the main region
  // empty.
  KIV.TM.blockLoading({}, true);
  KIV.TM.unblockLoading({});
  expect(document.querySelector("#main-region")?.innerHTML).toBe("");
});

test("the embedding page is told the height, and an open list keeps the larger one", () => {
  vi.spyOn(document.body, "offsetHeight", "get").mockReturnValue(1000);
  const { KIV, told } = shellKiv();
  KIV.TM.hide(".nothing");
  KIV.TM.oldResizeThisFrame();
  KIV.TM.oldResizeThisFrame(300, true);
  KIV.TM.oldResizeThisFrame();
  KIV.TM.oldResizeThisFrame(-300, false, true);
  // Five calls tell four heights. On a body of 1000 the open list's 300 makes 1300, and the last
  // call's -300 makes 700. No smaller height comes between these two, although a call without
  // arguments does.
  expect(told.map(({ value }) => value)).toEqual([1000, 1002, 1300, 700]);

  const launcher = shellKiv({ config: { isNewLauncher: yes, isInIFrame: yes } });
  launcher.KIV.TM.show("#main-region");
  launcher.KIV.TM.oldResizeThisFrame();
  launcher.KIV.TM.scrollTo(0, 50);
  // In the new launcher nothing is told to the embedding page, and scrolling moves the app's own
  // window.
  expect(launcher.told).toEqual([]);
  expect(window.scrollTo).toHaveBeenCalledWith(0, 50);
});

test("a list that hangs over the page's end is not cut off when the page changes below it", async () => {
  const { KIV, told } = shellKiv();
  vi.spyOn(document.body, "offsetHeight", "get").mockReturnValue(1000);
  // The contexts are the `this` of each observe call, which gives the test a hold on the observer
  // so that it can disconnect it at the end.
  const { contexts } = vi.spyOn(MutationObserver.prototype, "observe").mock;
  vi.stubGlobal(
    "ResizeObserver",
    class {
      /**
       * Never reports a size, so no height can come from this side.
       */
      observe() {}
    },
  );
  watchFrameHeight(KIV);
  // It would go on watching the pages of the tests to come, and speak up after the last one.
  onTestFinished(() => (contexts[0] as MutationObserver | undefined)?.disconnect());
  // Sends the event by which a list says that it has opened or closed, with the height it needs
  // beyond the page: 300 on a body of 1000 makes 1300.
  const change = (action: string, height = 300) =>
    document.body.dispatchEvent(new CustomEvent("hotdog-change", { detail: { action, height } }));
  change("opened");
  await vi.waitFor(() => expect(told.map(({ value }) => value)).toEqual([1300]));
  document.body.append(document.createElement("p"));
  // Leaves time to react to the new paragraph. A height told here by mistake would show up as an
  // extra value in the next check.
  await new Promise((resolve) => setTimeout(resolve, 150));
  // A list that leads to another one.
  change("closed");
  // Follows the closing at once, so the height goes from 1300 straight to 1400 with no smaller one
  // between.
  change("opened", 400);
  await vi.waitFor(() => expect(told.map(({ value }) => value)).toEqual([1300, 1400]));
  change("closed");
  // Only a closing that no opening follows lets the height go down again.
  await vi.waitFor(() => expect(told.map(({ value }) => value)).toEqual([1300, 1400, 1002]));
});

// The embedding page stands at 30. Below a header of 80px, a frame whose top is at 500 gives 500 +
// 30 - 80 = 450. A place 350.7 down in a frame at 220 gives 220 + 30 + 350 = 600, in whole pixels.
// A nodeTop of 30 equals the present position, so nothing moves.
test.each([
  ["to the frame's own place", { y: 0, nodeTop: 420 }, 420],
  ["to the top where the page cannot tell the place", { y: 0 }, 0],
  ["below the clinic's fixed header", { y: 0, nodeTop: 420, offset: "80px", frameTop: 500 }, 450],
  ["nowhere as long as nobody uses the app", { y: 0, nodeTop: 30, offset: "80px", frameTop: 500 }, 30],
  ["to the top where nothing lies over it", { y: 0, offset: "0", frameTop: 500 }, 0],
  ["to a place inside the frame", { y: 350.7, smooth: true, frameTop: 220 }, { top: 600, behavior: "smooth" }],
  ["with an offset that is no number", { y: 0, nodeTop: 7, offset: "alert(1)" }, 7],
])(
  "in a frame the embedding page scrolls %s",
  async (_name, { y, smooth, nodeTop, offset, frameTop = 0 }: ScrollCase, goal) => {
    const { KIV, told } = shellKiv({ config: { isInIFrame: yes }, settings: { kivScrollTopOffset: offset } });
    KIV.TM.scrollTo(0, y, smooth);
    await vi.waitFor(() => expect(told).toHaveLength(1));
    const frame = { style: {}, getBoundingClientRect: () => ({ top: frameTop }) };
    const page = { scrollTo: vi.fn(), pageYOffset: 30 };
    // What is told is script text for the embedding page to run. The test makes a function of it
    // and passes fakes under the names of that page's globals.
    const run = new Function("resp", "window", "document", "getNodePosition", String(told[0]?.value));
    // An undefined getNodePosition plays a page that cannot tell the frame's place.
    run(told[0]?.resp, page, { getElementById: () => frame }, nodeTop === undefined ? undefined : () => [nodeTop]);
    // Smooth scrolling takes one options object, the plain kind two numbers.
    expect(page.scrollTo).toHaveBeenCalledWith(...(smooth ? [goal] : [0, goal]));
  },
);

interface ScrollCase {
  y: number;
  smooth?: boolean;
  nodeTop?: number;
  offset?: string;
  frameTop?: number;
}

test("form errors stand beside their field, are told with it and go again", () => {
  const { KIV } = shellKiv();
  document.body.innerHTML = `<form><div><input name="email" required data-validation-error="Needed"></div></form>`;
  const [form, input] = [document.forms[0] as HTMLFormElement, document.querySelector("input") as HTMLInputElement];
  KIV.TM.markErrors({ email: "<b>Wrong</b>" }, form);
  const message = document.getElementById(input.getAttribute("aria-describedby") ?? "");
  // The tags come out as text, so a message is not read as markup.
  expect(message?.textContent).toBe("<b>Wrong</b>");
  expect(input.parentElement?.className).toBe("error");
  const said = () => form.querySelector("[role=alert]")?.textContent;
  focusError(input);
  // The first call only moves the focus and adds no alert, since aria-describedby already ties the
  // message to the field.
  expect([document.activeElement, said()]).toEqual([input, undefined]);
  // Nobody hears a field that has the focus already.
  focusError(input);
  expect(said()).toBe("<b>Wrong</b>");
  // Taken out by hand, so that the comparison below shows what clearFormErrors itself removes: the
  // message, the aria attribute and the error class, of which an empty class attribute remains.
  form.querySelector("[role=alert]")?.remove();
  KIV.TM.clearFormErrors();
  expect(form.innerHTML).toBe(`<div class=""><input name="email" required="" data-validation-error="Needed"></div>`);
  // The required field is still empty, so it is reported with the text of its
  // data-validation-error.
  return expect(KIV.TM.checkFormRequiredFields(form)).resolves.toEqual({ email: "Needed" });
});

test("an address and its repetition", () => {
  const { TM } = shellKiv().KIV;
  // Makes inputs named e0 and e1 from the two values and returns the names of those with an error.
  const check = (...values: string[]) => {
    const [one, two] = values.map((value, index) =>
      Object.assign(document.createElement("input"), { name: `e${index}`, value }),
    );
    return Object.keys(TM.checkEmailValidationAndConfirm(one as HTMLInputElement, two as HTMLInputElement));
  };
  expect(check("", "")).toEqual([]);
  expect(check("", "ana@clinic.it")).toEqual(["e0", "e1"]);
  // Being equal is not enough: both must also be addresses.
  expect(check("ana", "ana")).toEqual(["e0", "e1"]);
  expect(check("ana@clinic.it", "ana@clinic.it")).toEqual([]);
});

test("names keep initials as the clinic wrote them", () => {
  const { TM } = shellKiv().KIV;
  // The initials stay small, SMITH is lowered after its first letter, and the space at the end
  // goes.
  expect(TM.ucFirstAll("dr. a.b.c. SMITH ")).toBe("Dr. a.b.c. Smith");
  expect(TM.ucFirst("mORNING")).toBe("Morning");
  // Unlike ucFirst, this leaves the letters after the first as they are.
  expect(TM.ucOnlyFirst("idNumber")).toBe("IdNumber");
  expect(TM.ucFirstAll(undefined)).toBeUndefined();
});

test("a document is printed once it has arrived", () => {
  shellKiv().KIV.TM.printPage("about:blank");
  const frame = document.querySelector("iframe") as HTMLIFrameElement;
  const print = vi.fn();
  // Can be swapped after the call, because the load listener reads contentWindow only when it
  // runs.
  Object.defineProperty(frame, "contentWindow", { value: { print } });
  expect(print).not.toHaveBeenCalled();
  frame.dispatchEvent(new Event("load"));
  expect(print).toHaveBeenCalledOnce();
});

test("an average of 70 fills three and a half of five stars", async () => {
  document.body.innerHTML = `<i id="rating-loader-9"></i><div id="doctor-rating-9"></div>`;
  shellKiv().KIV.TM.showResourceRating("70", 9);
  // The rating code is imported on demand and the call returns nothing to await.
  await vi.dynamicImportSettled();
  expect(document.querySelector("#rating-loader-9")?.className).toBe("qv-hide");
  expect(document.querySelector<HTMLElement>(".qv-rating__filled")?.style.width).toBe("70%");
});

/**
 * Mixes numbers with the string "0", which must hide a page too. There is no blog entry, and
 * myReservations has no flag for base resources.
 */
const menu = {
  search: { visible: 1, visibleForOperator: 1, visibleForBaseResource: 0, title: "" },
  talkToDoctor: { visible: 0, visibleForOperator: 0, visibleForBaseResource: 1 },
  myReservations: { visible: "0", visibleForOperator: 1, login_required: "1", custom: { opens: "here" } },
};
/**
 * The doctor is an admin as well, which shows that the base resource's flag goes first. The
 * doctorAsOperator lacks that sign-in and gets the operator's pages plus talkToDoctor.
 */
const roles = {
  visitor: {},
  operator: { isAdminLoggedIn: yes },
  operatorWithAppointments: { isAdminLoggedIn: yes, getLoggedUserDataField: () => 1 },
  doctor: { isAdminLoggedIn: yes, isResourceLoggedIn: yes, isBaseResourceLoggedIn: yes },
  doctorAsOperator: { isAdminLoggedIn: yes, isResourceLoggedIn: yes },
};

test.each([
  ["visitor", ["search"]],
  ["operator", ["search"]],
  ["operatorWithAppointments", ["search", "myReservations"]],
  ["doctor", ["talkToDoctor"]],
  ["doctorAsOperator", ["search", "talkToDoctor"]],
] as const)("the pages that a %s sees", (role, pages) => {
  const nobody = () => false;
  const members = { isAdminLoggedIn: nobody, isResourceLoggedIn: nobody, isBaseResourceLoggedIn: nobody };
  const { KIV } = shellKiv({
    settings: { desktopMenuConfiguration: menu },
    members: { ...members, getLoggedUserDataField: () => undefined, ...roles[role] },
  });
  const keys = ["search", "talkToDoctor", "myReservations", "blog"];
  // Handed to filter without its object, which works because the method does not use `this`.
  expect(keys.filter(KIV.TM.isMenuPageVisibileForUserRole)).toEqual(pages);
});

test("a menu entry's title, sign-in rule and further values, by layout", () => {
  const { TM } = shellKiv({ settings: { desktopMenuConfiguration: menu } }).KIV;
  expect(TM.getMenuPageTitle("search", "Default")).toBe("Default");
  expect(TM.isMenuPageLoginRequired("myReservations")).toBe(true);
  expect(TM.isMenuPageLoginRequired("search")).toBe(false);
  expect(TM.getMenuPageCustomValue("myReservations", "opens")).toBe("here");
  expect(TM.getMenuPageCustomValue("blog", "opens")).toBe(false);
  const phone = shellKiv({ settings: { desktopMenuConfiguration: menu }, config: { isMobile: yes } }).KIV;
  // The phone layout reads menuConfiguration, which is not set here, so the desktop entry's "1"
  // does not count.
  expect(phone.TM.isMenuPageLoginRequired("myReservations")).toBe(false);
});
