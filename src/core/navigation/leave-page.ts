let leftAt = 0;
export const noteLeaving = () => {
  leftAt = Date.now();
};

/** Whether the app itself leads elsewhere just now. Where a file is only downloaded, the page stays. */
export const isAppLeaving = (): boolean => Date.now() - leftAt < 1000;

/** The ways out of this run of the app. They stand apart so that tests can see where the app would go. */
export const leaveTo = (address: string): void => {
  noteLeaving();
  window.location.assign(address);
};
export const reloadPage = (): void => {
  noteLeaving();
  window.location.reload();
};
/** Leaves no way back to this page. */
export const leavePageFor = (address: string): void => {
  noteLeaving();
  window.location.replace(address);
};
