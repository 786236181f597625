// Which typefaces of an imported drawing this computer does not have: others stand in for them, on the screen and on paper.
import type { DrawNode } from '../../../../shared/draw/doc/types.ts'
import { textWidth } from '../../lib/textWidth.ts'

const SAMPLE = 'Hamburgefonstiv 0123 WWiill'
const GENERIC = /^(?:serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-.+|math|emoji|inherit|initial)$/i

function familiesOf(nodes: readonly DrawNode[], found = new Set<string>()): Set<string> {
  for (const node of nodes) {
    if (node.type === 'group') familiesOf(node.children, found)
    const [first = ''] = (node.type === 'text' && node.fontFamily?.split(',')) || []
    const name = first.trim().replace(/^(["'])(.*)\1$/, '$2')
    if (name && !GENERIC.test(name)) found.add(name)
  }
  return found
}

/** A typeface that is there looks the same whatever would stand in for it. Our own may have to be loaded first. */
async function isMissing(name: string, measure: typeof textWidth): Promise<boolean> {
  const own = await document.fonts?.load(`40px "${name}"`).catch(() => [])
  if (own?.length) return false
  return ['monospace', 'serif'].every((other) => measure(SAMPLE, `40px "${name}", ${other}`) === measure(SAMPLE, `40px ${other}`))
}
export async function missingFonts(nodes: readonly DrawNode[], measure = textWidth): Promise<string[]> {
  const names = [...familiesOf(nodes)]
  const missing = await Promise.all(names.map((name) => isMissing(name, measure)))
  return names.filter((_, at) => missing[at])
}
