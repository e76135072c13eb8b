import DOMPurify from "dompurify";
import { parseUrl } from "../utilities/parse-url.ts";

/**
 * Removes scripts and frames from HTML that may contain names or other texts typed by users. Keeps formatting and links.
 */
export const sanitizeHtml = (markup: string): { __html: string } => ({
  __html: DOMPurify.sanitize(markup, { ADD_ATTR: ["target"] }),
});

/** Lets a map or film run its scripts and open links in a new window, but not replace the app. */
const FRAME_PERMISSIONS =
  "allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox allow-presentation";

/**
 * Removes scripts from HTML that only clinics write, such as descriptions. Keeps maps and films of other sites. Frames
 * with the app's own host are removed, because the sandbox could not separate them from the app.
 */
export function sanitizeClinicHtml(markup: string): { __html: string } {
  const body = DOMPurify.sanitize(markup, { ADD_TAGS: ["iframe"], ADD_ATTR: ["target"], RETURN_DOM: true });
  for (const frame of body?.querySelectorAll("iframe") ?? []) {
    const url = parseUrl(frame.src);
    if (url?.protocol !== "https:" || url.host === location.host) {
      frame.remove();
      continue;
    }
    frame.setAttribute("sandbox", FRAME_PERMISSIONS);
    frame.allowFullscreen = true;
    frame.title ||= url.host;
  }
  return { __html: body?.innerHTML ?? "" };
}

const FORMATTING_TAGS = ["b", "strong", "i", "em", "u", "small", "span", "br"];

/** Keeps only formatting tags such as <b>, for HTML with names or other texts typed by users. */
export const sanitizeToFormatting = (markup: string): { __html: string } => ({
  __html: DOMPurify.sanitize(markup, { ALLOWED_TAGS: FORMATTING_TAGS, ALLOWED_ATTR: [] }),
});
