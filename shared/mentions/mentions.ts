// Mentions inside plain text: "@[Title](ombrix://kind/id?desk=id)".

export interface Mention {
  kind: string
  id: string
  title: string
  /** The desk, for desks and widgets. */
  taskId: string | null
}
export type MentionSegment = { type: 'text'; text: string } | { type: 'mention'; mention: Mention; raw: string }

const TOKEN = /@\[((?:\\.|[^\]\\\n])*)\]\((ombrix:\/\/[^)\s]+)\)/g
const ADDRESS = /^ombrix:\/\/([a-z-]+)\/([^/?#]+)(?:\?desk=([^&#]+))?$/i

export function parseMentionAddress(address: string): Omit<Mention, 'title'> | null {
  const [, kind, id, desk] = ADDRESS.exec(address) ?? []
  if (!kind || !id) return null
  try {
    return { kind: kind.toLowerCase(), id: decodeURIComponent(id), taskId: desk ? decodeURIComponent(desk) : null }
  } catch {
    return null
  }
}

const encode = (text: string) => encodeURIComponent(text).replaceAll('(', '%28').replaceAll(')', '%29')

export const mentionAddress = ({ kind, id, taskId }: Omit<Mention, 'title'>) =>
  `ombrix://${kind}/${encode(id)}${taskId ? `?desk=${encode(taskId)}` : ''}`

export const mentionToken = (mention: Mention) =>
  `@[${mention.title.replace(/\s+/g, ' ').replace(/[\]\\]/g, '\\$&')}](${mentionAddress(mention)})`

export function splitMentionSegments(text: string): MentionSegment[] {
  if (!text.includes('](ombrix://')) return text ? [{ type: 'text', text }] : []
  const segments: MentionSegment[] = []
  let from = 0
  const addText = (to: number) => {
    if (to > from) segments.push({ type: 'text', text: text.slice(from, to) })
  }
  for (const match of text.matchAll(TOKEN)) {
    const [raw, title = '', address = ''] = match
    const place = parseMentionAddress(address)
    if (!place) continue
    addText(match.index)
    segments.push({ type: 'mention', mention: { ...place, title: title.replace(/\\(.)/g, '$1') }, raw })
    from = match.index + raw.length
  }
  addText(text.length)
  return segments
}

/** The text as people read it, with the bare title of each mention. */
export const mentionsInWords = (text: string): string =>
  splitMentionSegments(text)
    .map((segment) => (segment.type === 'mention' ? segment.mention.title : segment.text))
    .join('')

export interface MentionQuery {
  start: number
  end: number
  query: string
}

/** The "@" and what was typed after it, when it ends at the caret. */
export function findMentionQuery(text: string, caret: number): MentionQuery | null {
  if (caret < 0 || caret > text.length) return null
  for (let at = caret - 1; at >= 0; at--) {
    const character = text[at] ?? ''
    if (/[\n\t ]/.test(character)) return null
    if (character !== '@') continue
    const before = text[at - 1]
    if (before !== undefined && !/[\s([“”„‘’"'<>,;:]/.test(before)) return null
    const query = text.slice(at + 1, caret)
    return /[\])]/.test(query) ? null : { start: at, end: caret, query }
  }
  return null
}
