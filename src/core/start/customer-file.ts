import { pageGlobals } from "./globals.ts";

/**
 * Runs the phone build's customer file. Its name may come from the page address, so only a plain database name is
 * taken: nothing else can choose which script runs.
 */
export function loadCustomerFile(dbName: string | undefined): Promise<boolean> {
  if (!dbName || !/^[\w-]+$/.test(dbName)) return Promise.resolve(false);
  return new Promise((resolve) => {
    const script = document.createElement("script");
    script.src = `${import.meta.env.BASE_URL}customers/${dbName}.js`;
    script.onload = () => resolve(pageGlobals().customerConfig !== undefined);
    script.onerror = () => resolve(false);
    document.body.append(script);
  });
}
