/** Creates a PDF file with pages of plain text, each below the title. */
export const createPdf = (title: string, pages: string[][]): Buffer => {
  // Parentheses delimit a text in PDF and the backslash escapes, so all three need a backslash:
  // "a(b)" becomes "(a\(b\)) Tj".
  const createTextOperator = (text: string) => `(${text.replace(/[\\()]/g, "\\$&")}) Tj`;
  // Each `Td` moves relative to the line before: the title is at 770, the first line at 734, the
  // next at 716. Long lines are not wrapped and full pages not split, so the caller must do both.
  const createPageContent = (lines: string[], position: number) =>
    [
      "BT /F1 18 Tf 60 770 Td",
      createTextOperator(title),
      "/F1 11 Tf 0 -36 Td",
      ...lines.flatMap((line) => [createTextOperator(line), "0 -18 Td"]),
      "ET",
      ...(pages.length > 1
        ? ["BT /F1 9 Tf 60 40 Td", createTextOperator(`Page ${position + 1} of ${pages.length}`), "ET"]
        : []),
    ].join("\n");
  // Objects 1 to 3 are the catalogue, page list and font. Each page then takes two numbers, itself
  // and its content: 4 and 5, then 6 and 7.
  const firstPageObject = 4;
  const objects = [
    "<< /Type /Catalog /Pages 2 0 R >>",
    `<< /Type /Pages /Kids [${pages.map((_, position) => `${firstPageObject + 2 * position} 0 R`).join(" ")}] /Count ${pages.length} >>`,
    "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
    ...pages.flatMap((lines, position) => {
      const content = createPageContent(lines, position);
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents ${firstPageObject + 2 * position + 1} 0 R /Resources << /Font << /F1 3 0 R >> >> >>`,
        `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
      ];
    }),
  ];
  let file = "%PDF-1.4\n";
  const offsets = objects.map((object, position) => {
    // A position in the string equals a byte offset only because latin1 writes one byte per
    // character. `/Length` relies on this too.
    const offset = file.length;
    file += `${position + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(offset).padStart(10, "0")} 00000 n \n`;
  });
  const end = file.length;
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join("")}`;
  file += `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${end}\n%%EOF\n`;
  return Buffer.from(file, "latin1");
};

export const createSinglePagePdf = (title: string, lines: string[]): Buffer => createPdf(title, [lines]);
