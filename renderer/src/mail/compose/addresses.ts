// Lists of addresses as people type them.

/** At commas, semicolons and line breaks outside quotes. "Ann Lee <ann@example.org>" stays whole: that is how she is greeted. */
export function splitAddresses(text: string): string[] {
  return (text.match(/(?:"[^"]*"|[^",;\n])+/g) ?? []).flatMap((part) => part.trim() || [])
}
/** Without the name. */
export const addressOf = (recipient: string): string => (/<([^<>]*)>$/.exec(recipient)?.[1] ?? recipient).trim()
export const looksLikeAddress = (recipient: string): boolean => /^[^\s@<>,;"]+@[^\s@<>,;"]+\.[^\s@<>,;".]+$/.test(addressOf(recipient))
