/**
 * Replaces the characters that are special in HTML by numeric references, `<` by `&#60;`, for use
 * in pages whose template inserts text unchanged.
 */
export const escapeHtml = (value: string): string =>
  value.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

/**
 * Neither argument is escaped here, so callers pass text from outside through `escapeHtml` first.
 */
export const createHtmlPage = (title: string, body: string): string =>
  `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title><body style="font:1rem/1.6 system-ui;max-width:40rem;margin:2rem auto;padding:0 1rem"><h1>${title}</h1>${body}</body></html>`;
