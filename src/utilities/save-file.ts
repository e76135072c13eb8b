/** Hands what the app holds under an address of its own to the browser's downloads. */
export function saveFile(address: string, name: string): void {
  const link = document.createElement("a");
  link.href = address;
  link.download = name;
  link.click();
}
