// A stranger's markup, shown where it can do nothing: no scripts, no forms, no pictures from elsewhere unless the user wants them, and
// links that open only from the list beside it.
import DOMPurify from 'dompurify'
import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'

interface Policy {
  createHTML(text: string): unknown
}
const factory = (globalThis as { trustedTypes?: { createPolicy(name: string, rules: Policy): Policy } }).trustedTypes
// Its own policy, since the page's default one takes away the styles that a letter is laid out with.
const policy: Policy = factory?.createPolicy('mail', { createHTML: (text) => text }) ?? { createHTML: (text) => text }

interface Look {
  /** Of others' servers, who learn from it that the letter was read. */
  pictures: boolean
  dark: boolean
}
/** The letter is turned around as a whole, so pictures are turned back, and with them the words that stand for one which does not load. */
const DARK_PICTURES = 'img { filter: invert(1) hue-rotate(180deg); color: #f5f5f4 }'
const rulesFor = ({
  pictures,
  dark,
}: Look): string => `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:${pictures ? ' https:' : ''}; style-src 'unsafe-inline'">
<meta name="referrer" content="no-referrer">
<style>body { margin: 24px; background: #fff; color: #1c1917; font: 14px/1.6 system-ui, sans-serif; overflow-wrap: anywhere }
img { max-width: 100%; height: auto } ${pictures ? '' : "img:not([src^='data:']) { display: none }"} a { color: #6d28d9 }
a[data-number]::after { content: ' ' attr(data-number); font-size: 10px; vertical-align: super }
${dark ? DARK_PICTURES : ''}</style>`

/** The whole window has one of two schemes. A letter is made for paper, and in the dark one it is turned around. */
function useIsDark(): boolean {
  const read = () => document.documentElement.classList.contains('dark')
  return useSyncExternalStore((tell) => {
    const watcher = new MutationObserver(tell)
    watcher.observe(document.documentElement, { attributeFilter: ['class'] })
    return () => watcher.disconnect()
  }, read)
}

export interface MailLink {
  address: string
  label: string
  /** Stands beside it in the letter too, where several have the same words. */
  number?: number
}

export function readLetter(html: string): { page: string; links: MailLink[]; hidesPictures: boolean } {
  // Elements of this document load nothing; in the page's own, each picture would load while it is cleaned.
  const inert = document.implementation.createHTMLDocument('')
  const clean = inert.createDocumentFragment()
  const letter = DOMPurify.sanitize(html, {
    FORBID_TAGS: ['form', 'input', 'button', 'select', 'textarea', 'iframe', 'object', 'embed', 'link', 'meta', 'base', 'audio', 'video'],
    FORCE_BODY: true,
    RETURN_DOM_FRAGMENT: true,
  })
  if (letter) clean.append(letter)
  const links = new Map<string, MailLink & { places: Element[] }>()
  for (const link of clean.querySelectorAll('a, area')) {
    const address = link.getAttribute('href') ?? link.getAttribute('xlink:href') ?? ''
    if (/^(https?|mailto):/i.test(address)) {
      const label = link.textContent?.replace(/\s+/g, ' ').trim() || link.querySelector('img')?.getAttribute('alt')?.trim() || address
      const known = links.get(address) ?? { address, label, places: [] }
      known.places.push(link)
      links.set(address, known)
      link.setAttribute('title', `Opens from the list of links above: ${address}`)
    }
    link.removeAttribute('href')
    link.removeAttribute('xlink:href')
  }
  // Programs don't take these for links.
  for (const [address] of clean.textContent?.matchAll(/ombrix:\/\/meet\/?\?room=[\w-]+/g) ?? [])
    links.set(address, { address, label: 'Join the meeting in OmbrixDesk', places: [] })
  const listed = [...links.values()]
  const labels = Map.groupBy(listed, ({ label }) => label)
  const alike = listed.filter(({ label }) => (labels.get(label)?.length ?? 0) > 1)
  for (const [at, link] of alike.entries()) {
    link.number = at + 1
    for (const place of link.places) place.setAttribute('data-number', `[${link.number}]`)
  }
  const hidesPictures = [...clean.querySelectorAll('img[src]')].some((image) => !image.getAttribute('src')?.startsWith('data:'))
  const holder = inert.createElement('div')
  holder.append(clean)
  return { page: holder.innerHTML, links: listed.map(({ places: _, ...link }) => link), hidesPictures }
}

interface MessageFrameProps {
  html: string
  title: string
  pictures?: boolean
  className?: string
}
export function MessageFrame({ html, title, pictures = false, className }: MessageFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const dark = useIsDark()
  const page = useMemo(() => policy.createHTML(rulesFor({ pictures, dark }) + html), [html, pictures, dark])
  useEffect(() => {
    if (frame.current) frame.current.srcdoc = page as string
  }, [page])
  return <iframe ref={frame} sandbox="" title={title} className={className} />
}
