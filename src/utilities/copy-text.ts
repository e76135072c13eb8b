/**
 * Answers whether the browser has taken the text. Where it does not, such as in frames of other pages, the text is shown
 * under its label, to be copied by hand.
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
