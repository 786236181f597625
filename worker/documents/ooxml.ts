// What all office formats ask of texts and colours.

/** Everything that a file of XML may hold: one other character, and nobody can open it. */
export const xmlText = (text: string): string =>
  text
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what has to go
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '')
    .replace(/[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g, '')

/** Six digits without a sign; nothing for what is no colour. */
export function hexColor(color: string | undefined): string | undefined {
  const text = color?.trim().toLowerCase() ?? ''
  const hex = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/.exec(text)?.[1]
  if (hex) return hex.length > 4 ? hex.slice(0, 6) : hex.slice(0, 3).replace(/./g, '$&$&')
  const channels = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)/.exec(text)?.slice(1, 4)
  return channels?.map((channel) => Math.min(255, Number(channel)).toString(16).padStart(2, '0')).join('')
}
