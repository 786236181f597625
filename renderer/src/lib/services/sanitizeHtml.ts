// Every piece of markup that was not written here passes this before it gets into the page.
import DOMPurify from 'dompurify'

const rules = {
  FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'textarea', 'iframe', 'object', 'embed', 'link', 'meta', 'base'],
  // The widths of columns in our own tables.
  ADD_ATTR: ['target', 'colwidth'],
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|ombrix|zv-file|zv-widget):|data:image\/|#|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  ADD_DATA_URI_TAGS: [],
  RETURN_DOM_FRAGMENT: true as const,
}

/** Such a style loads something from elsewhere or covers the page around it. */
const reachesOutside = /url\s*\(|image-set\s*\(|expression\s*\(|position\s*:\s*(?:fixed|sticky|absolute)|-moz-binding|behavior\s*:/i

/** Only what reaches outside goes: the colour beside it is meant. */
function keepHarmless(element: HTMLElement): void {
  const { style } = element
  for (const name of Array.from(style)) if (reachesOutside.test(`${name}: ${style.getPropertyValue(name)}`)) style.removeProperty(name)
  const kept = style.cssText
  if (!kept || reachesOutside.test(kept)) element.removeAttribute('style')
  else element.setAttribute('style', kept)
}

export function sanitizeHtml(html: string): string {
  // Elements of the page's own document load their pictures at once, and strangers hear of it.
  const holder = document.implementation.createHTMLDocument('').createElement('div')
  holder.append(DOMPurify.sanitize(html, rules) ?? '')
  for (const element of holder.querySelectorAll('[style]')) {
    // Escapes could hide the words that are looked for.
    const style = element.getAttribute('style') ?? ''
    if (style.includes('\\')) element.removeAttribute('style')
    else if (reachesOutside.test(style)) keepHarmless(element as HTMLElement)
  }
  for (const link of holder.querySelectorAll('[target]')) link.setAttribute('rel', 'noopener noreferrer')
  return holder.innerHTML
}
