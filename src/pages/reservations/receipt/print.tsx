import { pdf } from "@react-pdf/renderer";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { saveFile } from "../../../utilities/save-file.ts";
import type { ReservationsState } from "../store.ts";
import { receiptContent } from "./content.ts";
import { ReservationPdfDocument } from "./document.tsx";

/** The frame has loaded before the browser's viewer inside it can print. */
const VIEWER_MS = 1000;

let discardShown: (() => void) | undefined;

/** The receipt leaves with the page: nobody who uses the device later may find it. */
function keepUntilLeft(frame: HTMLIFrameElement): void {
  discardShown?.();
  const discard = () => {
    window.removeEventListener("hashchange", discard);
    URL.revokeObjectURL(frame.src);
    frame.remove();
    discardShown = undefined;
  };
  discardShown = discard;
  window.addEventListener("hashchange", discard);
}

async function print(address: string): Promise<void> {
  const frame = document.createElement("iframe");
  frame.style.cssText = "position: fixed; right: 0; bottom: 0; visibility: hidden;";
  frame.src = address;
  keepUntilLeft(frame);
  await new Promise((resolve) => {
    frame.addEventListener("load", resolve, { once: true });
    document.body.append(frame);
  });
  await new Promise((resolve) => setTimeout(resolve, VIEWER_MS));
  frame.contentWindow?.focus();
  frame.contentWindow?.print();
}

/** Chinese and Japanese characters, which the receipt's own typeface does not have. */
const FAR_CHARACTER = /[\u2e80-\ua4cf\uf900-\ufaff\uff00-\uffef]|[\u{20000}-\u{3ffff}]/gu;

async function furtherFonts(KIV: Kiv, text: string): Promise<string[]> {
  const characters = [...new Set(text.match(FAR_CHARACTER))];
  if (characters.length === 0) return [];
  const { registerFontsFor } = await KIV.retryLoad(() => import("./further-fonts.ts"));
  return registerFontsFor(characters);
}

/** Makes the receipt and opens the browser's own dialog to print it, or to save it as a file. */
export async function printReceipt(
  KIV: Kiv,
  reservation: ReservationFields,
  checkinConfigs: ReservationsState["checkinConfigs"],
): Promise<void> {
  const content = await receiptContent(KIV, reservation, checkinConfigs);
  const fonts = await furtherFonts(KIV, JSON.stringify(content));
  const document = <ReservationPdfDocument content={content} fonts={fonts} />;
  const address = URL.createObjectURL(await pdf(document).toBlob());
  if (navigator.pdfViewerEnabled) await print(address);
  // A browser that shows no such files itself hands the receipt to the program that does.
  else saveFile(address, "appointment.pdf");
}
