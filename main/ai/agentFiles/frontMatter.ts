// The lines between "---" at the start of an agent's file say who it is; what follows is how it works.
export interface FrontMatter {
  name?: string
  model?: string
  description?: string
}

function split(text: string): { block: string; body: string } {
  const whole = text.replace(/^\ufeff/, '')
  const end = whole.startsWith('---') ? whole.indexOf('\n---', 3) : -1
  if (end < 0) return { block: '', body: whole.trim() }
  const close = whole.indexOf('\n', end + 1)
  return { block: whole.slice(3, end + 1), body: close < 0 ? '' : whole.slice(close).trimStart() }
}

function unquoted(value: string): string {
  const inner = value.slice(1, -1)
  if (value.length > 1 && value.startsWith('"') && value.endsWith('"')) return inner.replaceAll('\\"', '"')
  return value.length > 1 && value.startsWith("'") && value.endsWith("'") ? inner.replaceAll("''", "'") : value
}

/** A value may stand on the next line, or as indented lines behind "|" or ">". */
function readValue(block: string, key: string): string | undefined {
  const found = new RegExp(`^${key}:\\s*(.*)$`, 'm').exec(block)
  const value = found?.[1]?.trim()
  if (!found || !value) return
  if (!/^[|>][-+]?$/.test(value)) return unquoted(value)
  const lines = block.slice(found.index + found[0].length + 1).split('\n')
  const end = lines.findIndex((line) => line.trim() && !/^\s/.test(line))
  const own = end < 0 ? lines : lines.slice(0, end)
  return own
    .map((line) => line.trim())
    .filter((line) => line)
    .join(' ')
}

export function splitFrontmatter(text: string): { frontmatter: FrontMatter; body: string } {
  const { block, body } = split(text)
  const [name, model, description] = ['name', 'model', 'description'].map((key) => readValue(block, key))
  return { frontmatter: { ...(name && { name }), ...(model && { model }), ...(description && { description }) }, body }
}
