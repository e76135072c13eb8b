import { pdf } from "@react-pdf/renderer";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { downloadFile } from "../../../utilities/download-file.ts";
import type { ReservationsState } from "../store.ts";
import { createReceiptContent } from "./receipt-content.ts";
import { ReservationPdfDocument } from "./receipt-document.tsx";

/** The browser's PDF viewer needs this time after the frame has loaded before it can print. */
const PDF_VIEWER_START_DELAY_MS = 1000;

let discardPreviousReceipt: (() => void) | undefined;

/**
 * Removes the previous receipt now, and this receipt when the user leaves the page, so that the next user of the device
 * cannot see it.
 */
function discardReceiptWhenPageLeft(frame: HTMLIFrameElement): void {
  discardPreviousReceipt?.();
  const discard = () => {
    window.removeEventListener("hashchange", discard);
    URL.revokeObjectURL(frame.src);
    frame.remove();
    discardPreviousReceipt = undefined;
  };
  discardPreviousReceipt = discard;
  window.addEventListener("hashchange", discard);
}

async function print(url: string): Promise<void> {
  const frame = document.createElement("iframe");
  frame.style.cssText = "position: fixed; right: 0; bottom: 0; visibility: hidden;";
  frame.src = url;
  discardReceiptWhenPageLeft(frame);
  await new Promise((resolve) => {
    frame.addEventListener("load", resolve, { once: true });
    document.body.append(frame);
  });
  await new Promise((resolve) => setTimeout(resolve, PDF_VIEWER_START_DELAY_MS));
  frame.contentWindow?.focus();
  frame.contentWindow?.print();
}

/** Chinese and Japanese characters, which the default font does not contain. */
const CJK_CHARACTER_PATTERN = /[\u2e80-\ua4cf\uf900-\ufaff\uff00-\uffef]|[\u{20000}-\u{3ffff}]/gu;

async function loadCjkFonts(KIV: Kiv, text: string): Promise<string[]> {
  const characters = [...new Set(text.match(CJK_CHARACTER_PATTERN))];
  if (characters.length === 0) return [];
  const { registerFontsForCharacters } = await KIV.retryLoad(() => import("./cjk-fonts.ts"));
  return registerFontsForCharacters(characters);
}

/** Creates the receipt as a PDF file, and prints or downloads it. */
export async function printReceipt(
  KIV: Kiv,
  reservation: ReservationFields,
  checkinConfigs: ReservationsState["checkinConfigs"],
): Promise<void> {
  const content = await createReceiptContent(KIV, reservation, checkinConfigs);
  const fonts = await loadCjkFonts(KIV, JSON.stringify(content));
  const document = <ReservationPdfDocument content={content} fonts={fonts} />;
  const url = URL.createObjectURL(await pdf(document).toBlob());
  if (navigator.pdfViewerEnabled) await print(url);
  // Downloads the receipt if the browser cannot display PDF files.
  else downloadFile(url, "appointment.pdf");
}
