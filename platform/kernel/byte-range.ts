/**
 * Returns the requested byte range of a file, or status 416 if the file has no such bytes. Returns the whole file if
 * the request has no valid `Range` header, and the response unchanged if the file does not support ranges.
 */
export const createRangeResponse = async (response: Response, rangeHeader = ""): Promise<Response> => {
  const [, firstByte, lastByte] = /^bytes=(\d+)-(\d*)$/.exec(rangeHeader) ?? [];
  if (response.status !== 200 || response.headers.get("accept-ranges") !== "bytes") return response;
  const file = await response.arrayBuffer();
  const headers = new Headers(response.headers);
  const start = Number(firstByte ?? 0);
  const end = Math.min(lastByte ? Number(lastByte) : file.byteLength - 1, file.byteLength - 1);
  if (start > end) return new Response(null, { status: 416 });
  headers.set("content-length", String(end - start + 1));
  if (firstByte === undefined) return new Response(file, { headers });
  headers.set("content-range", `bytes ${start}-${end}/${file.byteLength}`);
  return new Response(file.slice(start, end + 1), { status: 206, headers });
};
