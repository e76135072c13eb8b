import { getPageGlobals } from "./globals.ts";

/**
 * Runs the customer file of the phone build. The name may come from the URL, so only letters, digits, "_" and "-" are
 * allowed. Otherwise a link could run any script.
 */
export function loadCustomerFile(dbName: string | undefined): Promise<boolean> {
  if (!dbName || !/^[\w-]+$/.test(dbName)) return Promise.resolve(false);
  return new Promise((resolve) => {
    const script = document.createElement("script");
    script.src = `${import.meta.env.BASE_URL}customers/${dbName}.js`;
    script.onload = () => resolve(getPageGlobals().customerConfig !== undefined);
    script.onerror = () => resolve(false);
    document.body.append(script);
  });
}
