/**
 * Downloads the content of a URL as a file with this name. The URL may also belong to a file that the app has created.
 */
export function downloadFile(url: string, name: string): void {
  const link = document.createElement("a");
  link.href = url;
  link.download = name;
  link.click();
}
