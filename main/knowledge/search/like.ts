// Lets the database itself leave out most rows that cannot have the query. What it admits is compared again.

const literally = (text: string): string => text.replace(/[\\%_]/g, '\\$&')

const IS_PLAIN = /^[\x20-\x7e]*$/

export interface TextConditions {
  /** For texts of plain letters. */
  plain: string
  plainArgs: string[]
  /** For texts with other letters, whose capitals and accents the database does not know: asks for every form the query may take. */
  other: string
  otherArgs: string[]
}

export function textConditions(column: string, typed: string, folded: string): TextConditions {
  const lower = typed.toLowerCase()
  const forms = IS_PLAIN.test(folded)
    ? [literally(folded).replace(/(?<!\\)[aceinosuyz]/g, '_')]
    : [folded, lower, lower.toUpperCase(), lower.replace(/^./u, (first) => first.toUpperCase())].map(literally)
  const like = `${column} LIKE ? ESCAPE '\\'`
  const asked = [...new Set(forms)]
  return {
    plain: like,
    plainArgs: [`%${literally(folded)}%`],
    other: `(${asked.map(() => like).join(' OR ')})`,
    otherArgs: asked.map((form) => `%${form}%`),
  }
}

/** One condition for columns that hold both. */
export function mayContain(column: string, typed: string, folded: string): { condition: string; args: string[] } {
  const { plain, plainArgs, other, otherArgs } = textConditions(column, typed, folded)
  return { condition: `(${plain} OR (octet_length(${column}) <> length(${column}) AND ${other}))`, args: [...plainArgs, ...otherArgs] }
}
