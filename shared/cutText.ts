/** The beginning of a text, never half an emoji: providers refuse a request that holds one. */
export function cutText(text: string, most: number): string {
  if (text.length <= most) return text
  const last = text.charCodeAt(most - 1)
  return text.slice(0, Math.max(0, last >= 0xd800 && last < 0xdc00 ? most - 1 : most))
}
