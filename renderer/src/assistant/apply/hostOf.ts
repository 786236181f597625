/** The site of an address as people call it; the address itself when it is none. */
export const hostOf = (address: string): string => URL.parse(address)?.hostname.replace(/^www\./, '') || address
