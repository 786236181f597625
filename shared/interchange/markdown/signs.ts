// Words whose signs would mean something in Markdown.

/** What would read as a sign of Markdown; a lone dot or hyphen inside a line is none. */
export const escapeSigns = (text: string): string =>
  text.replace(/(https?:\/\/[^\s<>|]+)|[\\`*_[\]<|~]|&(?=#?\w+;)/g, (sign, address?: string) => address ?? `\\${sign}`)
/** Also those of an address, where it is the text of a link. */
export const escapeAll = (text: string): string => text.replace(/[\\`*_[\]<|~]|&(?=#?\w+;)/g, '\\$&')
