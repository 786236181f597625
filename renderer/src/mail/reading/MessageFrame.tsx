// A stranger's markup, shown where it can do nothing: no scripts, no forms, no pictures from elsewhere, and links that open only
// from the list beside it.
import DOMPurify from 'dompurify'
import { useEffect, useMemo, useRef } from 'react'

interface Policy {
  createHTML(text: string): unknown
}
const factory = (globalThis as { trustedTypes?: { createPolicy(name: string, rules: Policy): Policy } }).trustedTypes
// Its own policy, since the page's default one takes away the styles that a letter is laid out with.
const policy: Policy = factory?.createPolicy('mail', { createHTML: (text) => text }) ?? { createHTML: (text) => text }

const RULES = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
<style>body { margin: 24px; background: #fff; color: #1c1917; font: 14px/1.6 system-ui, sans-serif; overflow-wrap: anywhere }
img { max-width: 100%; height: auto } img:not([src^='data:']) { display: none } a { color: #6d28d9 }</style>`

export interface MailLink {
  address: string
  label: string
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
  const links = new Map<string, MailLink>()
  for (const link of clean.querySelectorAll('a, area')) {
    const address = link.getAttribute('href') ?? link.getAttribute('xlink:href') ?? ''
    if (/^(https?|mailto):/i.test(address)) links.set(address, { address, label: link.textContent?.trim() || address })
    link.setAttribute('title', address)
    link.removeAttribute('href')
    link.removeAttribute('xlink:href')
  }
  const hidesPictures = [...clean.querySelectorAll('img[src]')].some((image) => !image.getAttribute('src')?.startsWith('data:'))
  const holder = inert.createElement('div')
  holder.append(clean)
  return { page: holder.innerHTML, links: [...links.values()], hidesPictures }
}

export function MessageFrame({ html, title, className }: { html: string; title: string; className?: string }) {
  const frame = useRef<HTMLIFrameElement>(null)
  const page = useMemo(() => policy.createHTML(RULES + html), [html])
  useEffect(() => {
    if (frame.current) frame.current.srcdoc = page as string
  }, [page])
  return <iframe ref={frame} sandbox="" title={title} className={className} />
}
