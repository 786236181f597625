// How much of a request something takes: the bundle travels as a text inside JSON, so that every quote in it counts twice.

const QUOTE = 34
const BACKSLASH = 92

/** The bytes of the value's JSON text, once more written as a JSON text. */
export function bodyBytes(value: unknown): number {
  const json = Buffer.from(JSON.stringify(value))
  let escapes = 0
  for (const byte of json) if (byte === QUOTE || byte === BACKSLASH) escapes++
  return json.length + escapes + 2
}

/** The same as one of several in a list: without the outer quotes, with a comma. */
export const elementBytes = (value: unknown): number => bodyBytes(value) - 2 + 1

export const base64Length = (bytes: number): number => 4 * Math.ceil(bytes / 3)
