// What lists and headers ask about any widget.
import type { Widget } from '../../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { findWidgetKind, givenTitle } from '../widgetKinds.ts'

export const WEB_KINDS: ReadonlySet<string> = new Set(['webview', 'pdf', 'gdoc', 'gsheet', 'gslide', 'email'])

/** "example.org" for an address; empty when it is none. */
export const siteNameOf = (address: string): string => toHttpUrl(address)?.hostname.replace(/^www\./, '') ?? ''

export function widgetDisplayTitle({ title, kind, content }: Pick<Widget, 'title' | 'kind' | 'content'>): string {
  return givenTitle(title) || (WEB_KINDS.has(kind) && siteNameOf(content)) || (findWidgetKind(kind)?.label ?? kind)
}
