let leaveCount = 0;

/** Call this when the user leaves the current page or its record. */
export function markPageAsLeft(): void {
  leaveCount += 1;
}

/** Returns a function that tells whether the user has left the page since this call. */
export function createPageLeftCheck(): () => boolean {
  const previousCount = leaveCount;
  return () => leaveCount !== previousCount;
}
