// What of a widget may be seen by whoever has a link.
import { toHttpUrl } from '../webAddress/toHttpUrl.ts'
import { withoutMindmapProposals } from './mindMapProposals.ts'
import { publicLinkUrl } from './publicLinkUrl.ts'

export const WEB_PAGE_KINDS: ReadonlySet<string> = new Set(['webview', 'gdoc', 'gsheet', 'gslide'])

function publicAddress(content: string): string {
  const text = content.trim()
  const shown = publicLinkUrl(text) ?? publicLinkUrl(toHttpUrl(text)?.href ?? '')
  if (!shown) return ''
  const isAsIs = URL.canParse(text) && new URL(text).href === shown.url
  return isAsIs ? content : shown.url
}

/** Of a kind that is not private. */
export function publicContent(kind: string, content: string): string {
  if (kind === 'mindmap') return withoutMindmapProposals(content) ?? content
  return WEB_PAGE_KINDS.has(kind) ? publicAddress(content) : content
}

/** A mind map may be called after an idea that was only proposed. */
export function publicTitle(kind: string, title: string, content: string): string {
  const shown = kind === 'mindmap' ? withoutMindmapProposals(content) : null
  const written = JSON.stringify(title).slice(1, -1)
  return shown !== null && content.includes(written) && !shown.includes(written) ? '' : title
}
