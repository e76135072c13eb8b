let left = 0;

/** To be called when the person leaves what stands on the page. */
export function noteLeftPage(): void {
  left += 1;
}

/** Answers later whether the person has left what stood on the page at the call. */
export function watchPage(): () => boolean {
  const before = left;
  return () => left !== before;
}
