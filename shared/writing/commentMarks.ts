// Where comments begin and end, in the markup of a text on its way to a Word file. Marked by signs for private use, so that they
// go through whatever cleans the markup.

interface Said {
  author: string
  createdAt: number
  lines: readonly string[]
}
/** A comment with the answers to it, in the order of its marks. */
export interface MarkedComment extends Said {
  resolved?: boolean
  replies?: readonly Said[]
}

export const commentMark = (at: number, isEnd: boolean): string => `\ue0c0${isEnd ? '/' : ''}${at}\ue0c1`

/** Cuts a text at its marks: words, "/" or nothing, the comment's number, words … */
export const splitAtCommentMarks = (text: string): string[] => text.split(/\ue0c0(\/?)(\d{1,5})\ue0c1/)

export const withoutCommentMarks = (text: string): string =>
  splitAtCommentMarks(text)
    .filter((_, at) => at % 3 === 0)
    .join('')
