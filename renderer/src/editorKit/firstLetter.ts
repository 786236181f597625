// Letters on something that holds words are written in it. Those of tools are tools, until another letter makes a word of them.

export interface FirstLetter {
  letter: string
  /** Of what would hold the word. */
  id: string
  at: number
}

/** Whoever writes a word is faster than somebody who changes tools twice. */
const WORD_PAUSE_MS = 700

/** Whether the letter of a tool and this one begin a word. Only two letters that are both tools could mean either. */
export const makesWord = (before: FirstLetter | null, id: string | undefined, at: number, isTool: boolean): before is FirstLetter =>
  before !== null && before.id === id && (!isTool || at - before.at < WORD_PAUSE_MS)
