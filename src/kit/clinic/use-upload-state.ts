/*
 * Tracks how far a document has got between being chosen and being accepted, for a field and
 * dialogs that have to agree on it. Choosing a file in the hidden input sets the name and the
 * supported or unsupported step; components make the further moves with `setStep`. The upload and
 * delete callbacks are handed through and not called here.
 */
import { type RefObject, useRef, useState } from "react";
import { isFileSupported } from "./file-types.ts";

export type UploadStep =
  | "STATUS_START"
  | "STATUS_FILE_SUPPORTED"
  | "STATUS_FILE_NOT_SUPPORTED"
  | "STATUS_READ_POLICY"
  | "STATUS_POLICY_ACCEPTED"
  | "STATUS_POLICY_DELETE_FILE";

interface UploadOptions {
  isAdmin: boolean;
  uploadDoc?: (file: File) => unknown;
  deleteDoc?: () => unknown;
  /** Name of a file that was attached earlier. */
  filename?: string;
}

export interface UploadState extends UploadOptions {
  step: UploadStep;
  setStep: (step: UploadStep) => void;
  /** Ref of the hidden file input. */
  inputRef: RefObject<HTMLInputElement | null>;
  privacyAccepted: boolean;
  setPrivacyAccepted: (accepted: boolean) => void;
  filename: string;
  openFilePicker: () => void;
  handleFileChange: () => void;
  reset: () => void;
}

/** Returns the state that the document field and its dialogs share, and functions that change it. */
export function useUploadState(options: UploadOptions): UploadState {
  const { isAdmin } = options;
  const inputRef = useRef<HTMLInputElement>(null);
  // A file attached earlier starts at the accepted step; a missing or empty name starts at the
  // beginning.
  const [step, setStep] = useState<UploadStep>(options.filename ? "STATUS_POLICY_ACCEPTED" : "STATUS_START");
  // Staff count as having accepted from the outset.
  const [privacyAccepted, setPrivacyAccepted] = useState(isAdmin);
  const [filename, setFilename] = useState(options.filename ?? "");

  const clearInput = () => {
    // Browsers report no change when the same file is picked again, unless the input has been
    // emptied.
    if (inputRef.current) inputRef.current.value = "";
  };
  return {
    ...options,
    step,
    setStep,
    inputRef,
    privacyAccepted,
    setPrivacyAccepted,
    filename,
    openFilePicker: () => inputRef.current?.click(),
    handleFileChange: () => {
      const file = inputRef.current?.files?.[0];
      // Without a chosen file, name and step stay as they were.
      if (!file) return;
      setFilename(file.name);
      setStep(isFileSupported(file, isAdmin) ? "STATUS_FILE_SUPPORTED" : "STATUS_FILE_NOT_SUPPORTED");
    },
    // Consent is withdrawn as well, so a patient has to accept again for the next file.
    reset: () => {
      clearInput();
      setStep("STATUS_START");
      setPrivacyAccepted(isAdmin);
    },
  };
}
