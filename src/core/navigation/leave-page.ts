/** The ways out of this run of the app. They stand apart so that tests can see where the app would go. */
export const leaveTo = (address: string): void => window.location.assign(address);
export const reloadPage = (): void => window.location.reload();
/** Leaves no way back to this page. */
export const leavePageFor = (address: string): void => window.location.replace(address);
