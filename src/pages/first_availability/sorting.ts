const sortValue = (row: Element, column: number): string =>
  row.children[column]?.getAttribute("data-value") ?? row.children[column]?.textContent?.trim() ?? "";

/** Numbers by their size, texts by the alphabet, and what is not known last in either direction. */
function compare(first: string, second: string): number {
  const numbers = [first, second].map(Number);
  const [a = 0, b = 0] = numbers;
  return numbers.some(Number.isNaN) ? first.localeCompare(second) : a - b;
}

/** Orders a table by the column of a button in its head; the same button once more turns the order round. */
export function sortByColumn(button: HTMLElement): void {
  const heading = button.closest("th");
  const table = button.closest("table");
  const body = table?.tBodies[0];
  if (!heading || !body) return;
  const isReverse = heading.getAttribute("aria-sort") === "ascending";
  for (const other of table.querySelectorAll("th[aria-sort]")) other.removeAttribute("aria-sort");
  heading.setAttribute("aria-sort", isReverse ? "descending" : "ascending");

  const column = heading.cellIndex;
  const rows = [...body.rows].map((row) => ({ row, value: sortValue(row, column) }));
  rows.sort((a, b) => {
    if (!a.value || !b.value) return Number(!a.value) - Number(!b.value);
    return isReverse ? compare(b.value, a.value) : compare(a.value, b.value);
  });
  body.append(...rows.map(({ row }) => row));
}
