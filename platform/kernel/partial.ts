/** The part of a file that was asked for, where the file may be fetched in parts. */
export const requestedPart = async (response: Response, range = ""): Promise<Response> => {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  if (response.status !== 200 || response.headers.get("accept-ranges") !== "bytes") return response;
  const file = await response.arrayBuffer();
  const headers = new Headers(response.headers);
  const start = Number(from ?? 0);
  const end = Math.min(to ? Number(to) : file.byteLength - 1, file.byteLength - 1);
  if (start > end) return new Response(null, { status: 416 });
  headers.set("content-length", String(end - start + 1));
  if (from === undefined) return new Response(file, { headers });
  headers.set("content-range", `bytes ${start}-${end}/${file.byteLength}`);
  return new Response(file.slice(start, end + 1), { status: 206, headers });
};
