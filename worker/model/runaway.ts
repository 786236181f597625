// Tells when a model no longer says anything: it repeats itself, or writes letters without end.
const TAIL = 1800
const LONGEST_UNIT = 300
const LONGEST_WORD = 800
/** White space or punctuation of any script: Chinese and Japanese sentences have no blanks. */
const BREAK = /[\s\p{P}\p{Z}]/u

function repeats(tail: string): boolean {
  for (let length = 2; length <= LONGEST_UNIT; length++) {
    const count = length <= 80 ? Math.max(8, Math.ceil(300 / length)) : Math.max(3, Math.ceil(600 / length))
    if (tail.length < length * count) return false
    const end = tail.slice(-length * count)
    // Equal blocks: the text is the same when it is moved on by one of them.
    if (end.slice(length) === end.slice(0, -length)) return true
  }
  return false
}

export function isRunaway(text: string): boolean {
  if (repeats(text.slice(-TAIL))) return true
  const last = text.slice(-LONGEST_WORD)
  return last.length === LONGEST_WORD && !BREAK.test(last)
}
