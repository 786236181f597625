// Takes the JSON text out of an answer that wraps it in a code fence or in prose.

const parses = (text: string) => {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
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
      if (/[}\]"\w]$/.test(part) && parses(part)) return part
    }
    return (last < 0 ? body : body.slice(0, last)).trim()
  }
  const end = reply.lastIndexOf('}')
  return brace >= 0 && end > brace ? reply.slice(brace, end + 1) : null
}
export const extractModelJson = extractJson
