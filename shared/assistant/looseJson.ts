// The JSON of a model's answer, which may stand in prose or a code fence and hold line breaks inside its texts.

const STRING = /"[^"\\]*(?:\\[\s\S][^"\\]*)*"/g
const SPACES: Readonly<Record<string, string>> = { '\n': '\\n', '\t': '\\t', '\r': '\\r' }

function parse(text: string): { value: unknown } | null {
  try {
    return { value: JSON.parse(text) }
  } catch {
    return null
  }
}
/** undefined when it is no JSON. Line breaks and tabs inside a text are taken as they are meant. */
export function parseLoosely(text: string): unknown {
  const strict = parse(text)
  if (strict) return strict.value
  return parse(text.replace(STRING, (string) => string.replace(/[\n\t\r]/g, (sign) => SPACES[sign] ?? '')))?.value
}

/** null when there is none. The text may still fail to parse: callers expect it. */
export function extractJson(reply: string): string | null {
  const fence = /```(?:json)?[ \t]*\r?\n?/i.exec(reply)
  const brace = reply.indexOf('{')
  if (fence && (brace < 0 || fence.index < brace)) {
    const body = reply.slice(fence.index + fence[0].length)
    let last = -1
    // A text inside the JSON may hold a fence of its own.
    for (let at = body.indexOf('```'); at >= 0; at = body.indexOf('```', at + 3)) {
      last = at
      const part = body.slice(0, at).trim()
      if (/[}\]"\w]$/.test(part) && parse(part)) return part
    }
    return (last < 0 ? body : body.slice(0, last)).trim()
  }
  const end = reply.lastIndexOf('}')
  return brace >= 0 && end > brace ? reply.slice(brace, end + 1) : null
}
