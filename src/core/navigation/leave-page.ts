let leavingSince = 0;
export const markAppAsLeaving = () => {
  leavingSince = Date.now();
};

/**
 * Whether the app itself has begun to leave this page within the last second. A download does not leave the page, so
 * the value expires.
 */
export const isAppLeaving = (): boolean => Date.now() - leavingSince < 1000;

/** All functions with which the app leaves the page are in this file, so that tests can replace them. */
export const openUrl = (url: string): void => {
  markAppAsLeaving();
  window.location.assign(url);
};
export const reloadPage = (): void => {
  markAppAsLeaving();
  window.location.reload();
};
/** Opens the URL without a history entry for the current page. */
export const replaceWithUrl = (url: string): void => {
  markAppAsLeaving();
  window.location.replace(url);
};
