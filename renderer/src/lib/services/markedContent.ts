// What is marked in an editor that draws its marking itself, such as the cells of a sheet. Marked words of a page are found without this.
type Read = () => string
let reader: Read | null = null

/** The answer takes the offer back. */
export function offerMarkedContent(read: Read): () => void {
  reader = read
  return () => {
    if (reader === read) reader = null
  }
}
export const markedContent = (): string => reader?.() ?? ''
