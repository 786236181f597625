/** Most letters beyond ASCII are whole: a few were cut in two or damaged, and no older program writes so. */
function isMostlyWhole(text: string): boolean {
  let [whole, broken] = [0, 0]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code === 0xfffd) broken++
    else if (code > 127) whole++
  }
  return whole >= broken
}

/** The text of a file: its byte-order mark decides, else UTF-8, and what is no valid UTF-8 comes from an older program. */
export function decodeText(bytes: Uint8Array): string {
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const text = new TextDecoder().decode(bytes)
    return isMostlyWhole(text) ? text : new TextDecoder('windows-1252').decode(bytes)
  }
}

/** A picture or program under the name of a text: no text has the sign of nothing, and these begin with many. */
export const isNoText = (decoded: string): boolean => decoded.slice(0, 4096).includes('\0')
