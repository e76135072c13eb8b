/*
 * Drives the survey field and the document field as their users would, with clicks, chosen files
 * and messages from a frame. The survey test builds `message` events by hand, because the field is
 * completed by what its iframe posts and not by a click. The upload tests go from choosing a file
 * through consent, a failed attempt and deletion, and show which step staff skip.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { UiDocumentUpload } from "./document-upload.tsx";
import { UiSurveyField } from "./survey-field.tsx";

afterEach(cleanup);

const getButton = (name: string) => screen.getByRole("button", { name });
const findIframe = () => document.querySelector("iframe");

test("only a message from the survey's iframe completes the survey", () => {
  const onCompleted = vi.fn();
  render(<UiSurveyField title="Before your visit" src="about:blank" onCompleted={onCompleted} />);
  fireEvent.click(getButton("KIV Summary Take Me To Survey"));
  // The iframe is looked up at each call; passing another `source` imitates a message from
  // elsewhere.
  const postMessage = (data: unknown, source: unknown = findIframe()?.contentWindow) =>
    act(() => {
      window.dispatchEvent(new MessageEvent("message", { data, source: source as Window }));
    });
  // Each of these three fails on one point: the wrong sender, a string instead of an object, and a
  // value other than 1.
  postMessage({ surveyCompleted: 1, respData: "foreign" }, window);
  postMessage("surveyCompleted");
  postMessage({ surveyCompleted: 2 });
  expect(findIframe()?.style.visibility).toBe("hidden");
  postMessage({ stopLoading: "1" });
  expect(findIframe()?.style.visibility).toBe("");
  expect(onCompleted).not.toHaveBeenCalled();
  postMessage({ surveyCompleted: "1", respData: [7] });
  // One call with one argument, the array `[7]`, passed on just as it was posted.
  expect(onCompleted.mock.calls).toEqual([[[7]]]);
  expect(screen.queryByText("KIV Summary Take Me To Survey")).toBeNull();
  expect(screen.getByText("KIV Summary Survey Completed")).toBeTruthy();
});

/**
 * Sets the files on the hidden input directly, as a test cannot use the browser's file picker.
 */
function chooseFile(name: string) {
  const input = document.querySelector<HTMLInputElement>("input[type=file]");
  if (!input) throw new Error("no file input");
  fireEvent.change(input, { target: { files: [new File(["x"], name)] } });
}

test("a document is uploaded after the patient accepts the privacy policy, and can be sent again after an error", async () => {
  // The first upload fails and later ones succeed, so the same dialog can show both outcomes.
  const uploadDoc = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue(undefined);
  const deleteDoc = vi.fn();
  render(<UiDocumentUpload isAdmin={false} {...{ uploadDoc, deleteDoc }} label="Referral" />);
  chooseFile("program.exe");
  await screen.findByText("KIV Upload File Not Supported Title");
  expect(screen.getByText("PDF")).toBeTruthy();

  // The capital ending shows that case does not matter for the file type.
  chooseFile("letter.PDF");
  fireEvent.click(await screen.findByRole("button", { name: "Insert" }));
  expect(screen.getByText("KIV Dialog Upload Document Privacy Validation Error")).toBeTruthy();
  expect(uploadDoc).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole("checkbox"));
  expect(screen.queryByText("KIV Dialog Upload Document Privacy Validation Error")).toBeNull();
  fireEvent.click(getButton("Insert"));
  await screen.findByText("KIV Summary Upload Document Error");
  // The dialog has kept the file and the consent, so a second click is enough.
  fireEvent.click(getButton("Insert"));
  await screen.findByText("letter.PDF");

  await waitFor(() => fireEvent.click(getButton("KIV Delete Document letter.PDF")));
  // A string name has to match completely, so this finds the confirming button and not the one
  // that also carries the file name.
  fireEvent.click(await screen.findByRole("button", { name: "KIV Delete Document" }));
  await screen.findByText("KIV Add Document Button");
  expect(deleteDoc).toHaveBeenCalledTimes(1);
});

test("staff can upload documents without accepting the privacy policy", async () => {
  const uploadDoc = vi.fn();
  render(<UiDocumentUpload isAdmin uploadDoc={uploadDoc} />);
  chooseFile("letter.doc");
  fireEvent.click(await screen.findByRole("button", { name: "Insert" }));
  // With no checkbox on show, the single click on Insert has already uploaded the file.
  expect(screen.queryByRole("checkbox")).toBeNull();
  expect(uploadDoc.mock.calls[0]?.[0].name).toBe("letter.doc");
});
