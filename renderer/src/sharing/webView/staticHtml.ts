// Takes everything out of drawn markup that could run, load, lead away or tell what was typed in secret.

export const MOST_CAPTURED_LETTERS = 512 * 1024
const MOST_ELEMENTS = 1500

const REMOVED =
  'script, style, link, iframe, webview, object, embed, canvas, video, audio, .widget-handle, [class*="material-symbols"], [class*="material-icons"]'
const CONTROLS = 'button, input, textarea, select, a, form, label'
const TAGS = new Set(
  `div span p section article header footer main aside ul ol li dl dt dd table thead tbody tfoot tr td th caption colgroup col h1 h2 h3 h4 h5 h6
  br hr strong b em i u s small code pre blockquote sub sup mark img figure figcaption svg g path rect circle ellipse line polyline polygon text
  tspan defs use symbol title lineargradient radialgradient stop`.split(/\s+/),
)
const ATTRIBUTES = new Set(
  `class style d fill stroke stroke-width stroke-linecap stroke-linejoin stroke-dasharray viewBox width height x y x1 y1 x2 y2 cx cy r rx ry points
  transform opacity fill-rule clip-rule offset stop-color gradientUnits text-anchor font-size`.split(/\s+/),
)
const OF_TAG: Readonly<Record<string, readonly string[]>> = { img: ['src', 'alt'], use: ['href', 'xlink:href'] }
/** What is typed into others is a secret, or says nothing. */
const READABLE_INPUTS = new Set(['text', 'number', 'date', 'time', 'datetime-local', 'month', 'week', 'search', 'email', 'tel', 'url'])

/** Every visitor's browser would call such an address. */
const loadsSomething = (value: string) =>
  Array.from(value.matchAll(/url\(\s*["']?\s*([^)]*)/gi), ([, address = '']) => address).some(
    (address) => !/^(?:#|data:image\/)/i.test(address),
  ) || /@import|image-set\(|expression\(|\\/i.test(value)

function wordsOf(control: Element): string | null {
  if (control instanceof HTMLInputElement) {
    if (control.type === 'checkbox' || control.type === 'radio') return control.checked ? '☑' : '☐'
    return READABLE_INPUTS.has(control.type) ? control.value || control.placeholder : ''
  }
  if (control instanceof HTMLTextAreaElement) return control.value || control.placeholder
  if (control instanceof HTMLSelectElement) return control.selectedOptions[0]?.text ?? ''
  return null
}
function replaceControl(control: Element): void {
  const plain = document.createElement('div')
  for (const name of ['class', 'style']) {
    const value = control.getAttribute(name)
    if (value !== null) plain.setAttribute(name, value)
  }
  const words = wordsOf(control)
  if (words === null) plain.append(...control.childNodes)
  else plain.textContent = words
  control.replaceWith(plain)
}

function cleanElement(element: Element): void {
  for (const child of [...element.children]) cleanElement(child)
  const tag = element.localName.toLowerCase()
  const own = OF_TAG[tag] ?? []
  for (const { name, value } of [...element.attributes]) {
    const isAllowed = ATTRIBUTES.has(name) || own.includes(name)
    if (!isAllowed || (!own.includes(name) && loadsSomething(value))) element.removeAttribute(name)
  }
  const isElsewhere =
    (tag === 'use' && !(element.getAttribute('href') ?? element.getAttribute('xlink:href') ?? '').startsWith('#')) ||
    (tag === 'img' && !/^data:image\//i.test(element.getAttribute('src') ?? ''))
  if (isElsewhere) element.remove()
  else if (!TAGS.has(tag)) element.replaceWith(...element.childNodes)
}

/** What the stylesheets of the window say: the page has none of them. */
const LOOKS = [
  ...[
    'display',
    'flex-direction',
    'flex-wrap',
    'flex',
    'align-items',
    'justify-content',
    'gap',
    'grid-template-columns',
    'grid-template-rows',
  ],
  ...[
    'position',
    'top',
    'right',
    'bottom',
    'left',
    'width',
    'height',
    'box-sizing',
    'padding',
    'margin',
    'border',
    'border-radius',
    'overflow',
    'object-fit',
  ],
  ...['color', 'background-color', 'opacity', 'font', 'text-align', 'text-transform', 'text-decoration-line', 'white-space', 'line-height'],
  ...['list-style-type', 'fill', 'stroke', 'stroke-width', 'text-anchor'],
]
const SAYS_NOTHING = /^(?:none|normal|auto|fill|0px|static|visible|start|nowrap|rgba\(0, 0, 0, 0\)|0px none .*|1|)$/
export function writeLooks(frame: Element): void {
  const styles = [...frame.querySelectorAll('*')].map((element) => {
    const computed = getComputedStyle(element)
    const said = LOOKS.map((name) => [name, computed.getPropertyValue(name)] as const).filter(([, value]) => !SAYS_NOTHING.test(value))
    return [element, said.map(([name, value]) => `${name}:${value}`).join(';')] as const
  })
  for (const [element, style] of styles) element.setAttribute('style', style)
}

/** Changes the element. */
export function sanitizeCapturedHtml(element: Element): string {
  for (const child of [...element.children]) cleanElement(child)
  return element.innerHTML
}

/** Null when there is nothing to see, too much of it, or not yet the text that it must show. */
export function readStaticHtml(frame: HTMLElement, probe: string): string | null {
  if (frame.querySelectorAll('*').length <= MOST_ELEMENTS) writeLooks(frame)
  for (const element of frame.querySelectorAll(REMOVED)) element.remove()
  // Inner ones first: what stands inside a label is replaced before the label is.
  for (const control of [...frame.querySelectorAll(CONTROLS)].reverse()) replaceControl(control)
  // biome-ignore lint/performance/useDomNodeTextContent: only what can be seen counts
  const text = frame.innerText.trim()
  if (!text && !frame.querySelector('img')) return null
  if (frame.querySelectorAll('*').length > MOST_ELEMENTS || !text.includes(probe)) return null
  return sanitizeCapturedHtml(frame) || null
}
