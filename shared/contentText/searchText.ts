// The readable words of a widget's content, whatever form the content has.

const MOST = 40
/** Values that say how something looks or is stored, never what it says. */
const SKIPPED = new Set(
  (
    'id type kind color colour accent fill stroke bgFill icon src href url fileId widgetId snippetId commentId author ts align textAlign ' +
    'lineHeight fontFamily fontSize language version scope filter mode layout view status checked createdAt updatedAt mimeType'
  ).split(' '),
)

/** What stands elsewhere is named by its id or, as pictures are, by its address, which nobody reads. */
export const BARE_ID = /^\s*(?:zv-file:\/\/)?[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\s*$/i

/** Text that is no JSON comes back as it is. */
export function extractSearchText(text: string): string {
  const trimmed = text.trim()
  if (!trimmed.startsWith('{') && !trimmed.startsWith('[')) return text
  let value: unknown
  try {
    value = JSON.parse(trimmed)
  } catch {
    return text
  }
  const found: string[] = []
  const collect = (part: unknown, key: string) => {
    if (found.length > MOST) return
    if (typeof part === 'string') {
      if (part.trim() && !SKIPPED.has(key) && !BARE_ID.test(part)) found.push(part)
    } else if (Array.isArray(part)) {
      for (const item of part) collect(item, key)
    } else if (part && typeof part === 'object') {
      for (const [name, item] of Object.entries(part)) collect(item, name)
    }
  }
  collect(value, '')
  return found.join(' ')
}
