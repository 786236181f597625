// Lists of addresses as people type them.

/** A column pasted into a field of one line has spaces where its lines ended. */
const EACH = /[^\s<>]+@[^\s<>]+\s*<[^<>]+>|[^\s<>]+@[^\s<>]+|[^<>@]*<[^<>]+>/g
const withoutSpaces = (text: string) => text.replace(/\s/g, '')

/** At commas, semicolons and line breaks outside quotes. "Ann Lee <ann@example.org>" stays whole: that is how she is greeted. */
export function splitAddresses(text: string): string[] {
  return (text.match(/(?:"[^"]*"|[^",;\n])+/g) ?? []).flatMap((part) => {
    // A long text that got here by mistake has no addresses, and looking for some takes seconds.
    const several = part.indexOf('@') < part.lastIndexOf('@') ? (part.match(EACH) ?? []) : []
    return withoutSpaces(several.join('')) === withoutSpaces(part) ? several.map((one) => one.trim()) : part.trim() || []
  })
}
/** Without the name. */
export const addressOf = (recipient: string): string => (/<([^<>]*)>$/.exec(recipient)?.[1] ?? recipient).trim()
export const looksLikeAddress = (recipient: string): boolean => /^[^\s@<>,;"]+@[^\s@<>,;"]+\.[^\s@<>,;".]+$/.test(addressOf(recipient))
/** Why a mail cannot go to these; null when it can. What is no address would be dropped on the way without a word. */
export function refusedRecipient(recipients: readonly string[]): string | null {
  const wrong = recipients.find((recipient) => !looksLikeAddress(recipient))
  return wrong === undefined ? null : `“${wrong}” is no email address. Nothing was sent.`
}
