const getSortValue = (row: Element, column: number): string =>
  row.children[column]?.getAttribute("data-value") ?? row.children[column]?.textContent?.trim() ?? "";

/** Compares numbers by value and other texts alphabetically. */
function compareValues(value: string, otherValue: string): number {
  const numbers = [value, otherValue].map(Number);
  const [a = 0, b = 0] = numbers;
  return numbers.some(Number.isNaN) ? value.localeCompare(otherValue) : a - b;
}

/**
 * Sorts a table by the column of the clicked button. A second click reverses the order. Rows without a value are always
 * last.
 */
export function sortByColumn(button: HTMLElement): void {
  const heading = button.closest("th");
  const table = button.closest("table");
  const body = table?.tBodies[0];
  if (!heading || !body) return;
  const isReverse = heading.getAttribute("aria-sort") === "ascending";
  for (const otherHeading of table.querySelectorAll("th[aria-sort]")) otherHeading.removeAttribute("aria-sort");
  heading.setAttribute("aria-sort", isReverse ? "descending" : "ascending");

  const column = heading.cellIndex;
  const rows = [...body.rows].map((row) => ({ row, value: getSortValue(row, column) }));
  rows.sort((a, b) => {
    if (!a.value || !b.value) return Number(!a.value) - Number(!b.value);
    return isReverse ? compareValues(b.value, a.value) : compareValues(a.value, b.value);
  });
  body.append(...rows.map(({ row }) => row));
}
