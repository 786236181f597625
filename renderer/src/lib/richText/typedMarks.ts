// "*words*" typed or pasted become slanted, as in Markdown. A blank inside the signs makes them signs: "2 * 3 * 4" stays a sum.
import { type AnyExtension, Mark, markInputRule, markPasteRule } from '@tiptap/core'

const SIGNS: Readonly<Record<string, readonly string[]>> = {
  bold: ['**', '__'],
  italic: ['*', '_'],
  strike: ['~~'],
  highlight: ['=='],
}

function pattern(signs: string): string {
  const sign = `\\${signs[0]}`
  const marked = `[^${sign}\\s](?:[^${sign}]*[^${sign}\\s])?`
  return `(?:^|\\s)(${sign.repeat(signs.length)}(${marked})${sign.repeat(signs.length)})`
}

export function withTypedMarks(extension: AnyExtension): AnyExtension {
  const all = SIGNS[extension.name]
  if (!all || !(extension instanceof Mark)) return extension
  return extension.extend({
    addInputRules() {
      return all.map((signs) => markInputRule({ find: new RegExp(`${pattern(signs)}$`), type: this.type }))
    },
    addPasteRules() {
      return all.map((signs) => markPasteRule({ find: new RegExp(`${pattern(signs)}(?!\\${signs[0]})`, 'g'), type: this.type }))
    },
  })
}
