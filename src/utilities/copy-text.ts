/**
 * Copies a text to the clipboard and returns whether that was possible. If not, for example in a frame, shows the text
 * so that the user can copy it.
 */
export async function copyText(text: string, label: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    window.prompt(label, text);
    return false;
  }
}
