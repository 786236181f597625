// Cuts a formula into its tokens. Written by hand, since rows inserted above 100,000 formulas read them all again.
export interface Token {
  kind: 'error' | 'text' | 'sheetRef' | 'number' | 'identifier' | 'operator' | 'mark'
  /** As written; a quoted text with its quotes. */
  text: string
}

const ERRORS = ['#DIV/0!', '#VALUE!', '#NAME?', '#N/A', '#NUM!', '#REF!', '#ERR']

const isDigit = (code: number) => code >= 48 && code <= 57
const isAscii = (code: number) => (code >= 97 && code <= 122) || (code >= 65 && code <= 90)
const isLetter = (text: string, at: number) => {
  const code = text.charCodeAt(at)
  return isAscii(code) || (code > 127 && /\p{L}/u.test(text[at] ?? ''))
}
const isSpace = (text: string, at: number) => {
  const code = text.charCodeAt(at)
  return code <= 32 || (code > 127 && (text[at] ?? '').trim() === '')
}

/** Past a quoted piece, in which two quotes in a row stand for one; 0 when it does not end. */
function quotedEnd(text: string, at: number): number {
  const quote = text[at] ?? ''
  for (let end = at + 1; ; end++) {
    end = text.indexOf(quote, end)
    if (end < 0) return 0
    if (text[end + 1] !== quote) return end + 1
    end += 1
  }
}

function digitsEnd(text: string, at: number): number {
  let end = at
  while (isDigit(text.charCodeAt(end))) end += 1
  return end
}

/** An optional "$", letters, an optional "$" and digits; 0 when there are no letters. */
function identifierEnd(text: string, at: number): number {
  const from = text.charCodeAt(at) === 36 ? at + 1 : at
  let end = from
  while (isLetter(text, end)) end += 1
  if (end === from) return 0
  return digitsEnd(text, text.charCodeAt(end) === 36 ? end + 1 : end)
}

const goesOn = (text: string, at: number) => {
  const code = text.charCodeAt(at)
  return code === 95 || code === 46 || isDigit(code) || isLetter(text, at)
}

/** Names of ranges go on with underscores, dots and digits: "net_2026". What is called as a function does not. */
function rangeNameEnd(text: string, at: number, from: number): number {
  // Nothing that a name could begin with.
  if (!from) return 0
  let end = from
  while (goesOn(text, end)) end += 1
  const isName = end > from && text.charCodeAt(end) !== 40 && text.charCodeAt(end) !== 33 && !text.slice(at, end).includes('$')
  return isName ? end : from
}

/** A cell of another sheet, whose name ends before the "!" at `mark`; 0 when no cell follows. */
function sheetCellEnd(text: string, mark: number): number {
  const end = text.charCodeAt(mark) === 33 ? identifierEnd(text, mark + 1) : 0
  return end && isDigit(text.charCodeAt(end - 1)) ? end : 0
}

function nameEnd(text: string, at: number): number {
  let end = at
  while (goesOn(text, end)) end += 1
  return end
}

/** All tokens, or undefined when something does not belong into a formula. */
export function readTokens(text: string): Token[] | undefined {
  const tokens: Token[] = []
  let at = 0
  const push = (kind: Token['kind'], end: number) => {
    tokens.push({ kind, text: text.slice(at, end) })
    at = end
  }
  while (at < text.length) {
    const code = text.charCodeAt(at)
    if (isDigit(code)) {
      const end = digitsEnd(text, at)
      push('number', text.charCodeAt(end) === 46 && isDigit(text.charCodeAt(end + 1)) ? digitsEnd(text, end + 1) : end)
    } else if (code === 34) {
      const end = quotedEnd(text, at)
      if (!end) return undefined
      push('text', end)
    } else if (code === 39) {
      const end = quotedEnd(text, at)
      const cell = end && sheetCellEnd(text, end)
      if (!cell) return undefined
      push('sheetRef', cell)
    } else if (code === 35) {
      const error = ERRORS.find((known) => text.startsWith(known, at))
      if (!error) return undefined
      push('error', at + error.length)
    } else if (code === 40 || code === 41 || code === 44 || code === 58) push('mark', at + 1)
    else if ((code >= 60 && code <= 62) || code === 38 || code === 42 || code === 43 || code === 45 || code === 47 || code === 94) {
      const next = text.charCodeAt(at + 1)
      push('operator', at + (code === 60 ? (next === 61 || next === 62 ? 2 : 1) : code === 62 && next === 61 ? 2 : 1))
    } else if (isSpace(text, at)) at += 1
    else {
      const cell = code === 36 || isDigit(code) ? 0 : sheetCellEnd(text, nameEnd(text, at))
      const end = cell || rangeNameEnd(text, at, code === 95 ? at + 1 : identifierEnd(text, at))
      if (!end) return undefined
      push(cell ? 'sheetRef' : 'identifier', end)
    }
  }
  return tokens
}
