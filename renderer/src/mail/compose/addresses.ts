// Lists of addresses as people type them.

/** At commas, semicolons and line breaks outside quotes; "Ann <ann@example.org>" gives the address. */
export function splitAddresses(text: string): string[] {
  return (text.match(/(?:"[^"]*"|[^",;\n])+/g) ?? []).flatMap((part) => {
    const address = /<([^<>]*)>\s*$/.exec(part)?.[1] ?? part
    return address.trim() || []
  })
}
export const looksLikeAddress = (text: string): boolean => /^[^\s@<>,;"]+@[^\s@<>,;"]+\.[^\s@<>,;".]+$/.test(text)
