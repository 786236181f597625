// Holds back Markdown whose end has not arrived yet, so that no half-typed mark flashes on the screen.

/** Only marks so near to the end are still being written. */
const REACH = 80

/** The same length, with everything in code, after a backslash and in addresses blanked out: marks there mean nothing. */
const masked = (text: string) =>
  text
    .replace(/```[\s\S]*?```|`[^`\n]*`/g, (part) => ' '.repeat(part.length))
    .replace(/\\./g, '  ')
    .replace(/https?:\/\/\S+/g, (part) => part.replace(/[*_~[\]]/g, ' '))

function lastUnclosed(text: string): number {
  const open: number[] = []
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '[') open.push(at)
    else if (text[at] === ']') open.pop()
  }
  return open.at(-1) ?? -1
}

/** The bracket that the "]" at `end` closes. */
function opening(text: string, end: number): number {
  let depth = 0
  for (let at = end; at >= 0; at--) {
    if (text[at] === ']') depth++
    if (text[at] === '[' && --depth === 0) return at
  }
  return -1
}

const BLOCK_MARK = /^ *(?:#{1,6}|>+|[-*+]{1,3}|\d{1,3}\.?) *$/
const SEPARATOR = /^[|:\- ]*-[|:\- ]*$/

export function trimUnfinishedMarkdown(text: string): string {
  const fences = text.split('```').length - 1
  if (fences % 2) return text.slice(0, text.lastIndexOf('```'))
  const plain = masked(text)
  const from = (at: number) => (text[at - 1] === '!' ? at - 1 : at)
  const cuts = [
    () => (plain.includes('`') ? plain.lastIndexOf('`') : -1),
    () => (plain.split('**').length % 2 ? -1 : plain.lastIndexOf('**')),
    () => (plain.split('~~').length % 2 ? -1 : plain.lastIndexOf('~~')),
    () => from(lastUnclosed(plain)),
    () => {
      const at = plain.lastIndexOf('](')
      return at >= 0 && !plain.includes(')', at) ? from(opening(plain, at)) : -1
    },
  ]
  for (const find of cuts) {
    const at = find()
    if (at >= 0 && at >= text.length - REACH) return text.slice(0, at)
  }
  const lines = text.split('\n')
  const last = lines.at(-1) ?? ''
  if (last && BLOCK_MARK.test(last)) return lines.slice(0, -1).join('\n')
  if (last.trimStart().startsWith('|')) {
    let first = lines.length - 1
    while (lines[first - 1]?.trimStart().startsWith('|')) first--
    const separator = lines[first + 1]
    if (separator === undefined || !SEPARATOR.test(separator)) return lines.slice(0, first).join('\n')
    if (!last.trimEnd().endsWith('|')) return lines.slice(0, -1).join('\n')
  }
  return text
}
