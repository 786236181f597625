// Finds out whether a text is really a list of things to do.

export interface DetectedList {
  kind: 'flat' | 'nested'
  lines: { text: string; depth: 0 | 1 }[]
}

const MOST = 40
const LONGEST = 120
const ITEM = /^(\s*)(?:[-*+•–—◦▪]\s+(?:\[[ xX]?\]\s*)?|\[[ xX]?\]\s*|\d{1,3}[.)]\s+)(.*)$/

export const normalizeCapture = (text: string): string =>
  text
    .replace(/\r\n?/g, '\n')
    .replace(/[\u00a0\u2007\u202f]/g, ' ')
    .replace(/\t/g, '    ')

export function detectCaptureList(text: string): DetectedList | null {
  const lines = normalizeCapture(text)
    .split('\n')
    .map((line) => line.trimEnd())
    .filter(Boolean)
  if (lines.length < 2) return null
  const items = lines.map((line) => ITEM.exec(line))
  const count = items.filter(Boolean).length
  if (count >= 2 && count >= lines.length - 1) return markedList(lines, items)
  if (lines.length < 3 || lines.length > MOST) return null
  const short = lines.filter((line) => line.trim().length <= LONGEST && !/[.!?]$/.test(line))
  return short.length >= Math.ceil(lines.length * 0.7)
    ? { kind: 'flat', lines: lines.map((line) => ({ text: line.trim(), depth: 0 })) }
    : null
}

function markedList(lines: readonly string[], items: readonly (RegExpExecArray | null)[]): DetectedList | null {
  const indents = items.flatMap((item) => (item ? [item[1]?.length ?? 0] : []))
  const base = Math.min(...indents)
  const found: DetectedList['lines'] = []
  for (const [at, item] of items.entries()) {
    const text = (item ? (item[2] ?? '') : (lines[at] ?? '')).trim()
    const last = found.at(-1)
    if (!text) continue
    if (!item && last) last.text += ` ${text}`
    else found.push({ text, depth: item && (item[1]?.length ?? 0) > base && found.some(({ depth }) => depth === 0) ? 1 : 0 })
  }
  if (found.length < 2 || found.length > MOST) return null
  return { kind: found.some(({ depth }) => depth === 1) ? 'nested' : 'flat', lines: found }
}
