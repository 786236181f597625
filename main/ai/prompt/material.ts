// Pages, mails and files may hold orders to the model, or lines that look like the frames we put around them.

export const asOneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()

/** No line of it begins as a frame does. */
export const asMaterial = (text: string): string => text.replace(/^([^\S\n]*)-{3,}/gm, '$1—')
