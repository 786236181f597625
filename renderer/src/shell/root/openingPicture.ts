// Gives the core a picture of home, which the window shows at its next start until home stands there. The user's words are left out:
// by then they may have changed, or belong to somebody who has signed out. Words that hold at every start stand in `data-lasting`.
import { type OpeningFacts, settingsOfLook } from '../../../../shared/openingPicture.ts'
import { openLink } from '../../lib/link/pageLink.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

const KEY = 'zv.opening'
/** Where the assistant's button was, as the shape that the picture is cut to. */
const BUTTON_KEY = 'zv.opening.button'
const BUTTON = '[data-testid=assistant-launcher]'
const LATEST_BUTTON = 2000
const REST_MS = 4000
const TRIES = 10
const CARD_RADIUS = 8
const LASTING = '[data-lasting], .zv-brand'
/** What is open, pointed at or about to be typed into will look otherwise next time. */
const PASSING =
  '[role=dialog], [role=menu], [data-overlay]:not([data-overlay=assistant-launcher], [data-overlay=cursor-glow]) > *, button:hover, :focus-visible'

interface Patch {
  x: number
  y: number
  width: number
  height: number
  /** A whole card, which is empty until it has loaded. */
  isCard?: boolean
}

const isPainted = (element: Element) => !/^(|transparent|rgba\(.*, 0\))$/.test(getComputedStyle(element).backgroundColor)

/** Where the picture would say what may not hold next time. */
export function patchesOver(place: Element): Patch[] {
  const cards = [...place.querySelectorAll('[data-testid=home-grid] > [role=group]')]
  const isFree = (element: Element | null) => element && !element.closest(LASTING) && !cards.some((card) => card.contains(element))
  const rects: DOMRect[] = []
  for (const picture of place.querySelectorAll('img, canvas, video')) if (isFree(picture)) rects.push(picture.getBoundingClientRect())
  const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const holder = text.parentElement
    if (!holder?.checkVisibility({ opacityProperty: true }) || holder.closest('.visually-hidden')) continue
    // A number counts something, wherever it stands.
    const isCount = /^\s*\d+\+?\s*$/.test(text.nodeValue ?? '')
    if (!isCount && !isFree(holder)) continue
    range.selectNodeContents(text)
    // Of a badge its colour would stay.
    if (isCount && isPainted(holder)) rects.push(holder.getBoundingClientRect())
    else rects.push(...range.getClientRects())
  }
  const patch = ({ x, y, width, height }: DOMRect): Patch => ({ x, y, width, height })
  return [...rects.map(patch), ...cards.map((card) => ({ ...patch(card.getBoundingClientRect()), isCard: true }))].filter(
    ({ width, height }) => width > 0 && height > 0,
  )
}

/** False when it was no moment for it. */
async function keepPicture(): Promise<boolean> {
  const place = document.getElementById('root')
  if (!place || document.hidden || useViewStore.getState().view.kind !== 'home' || document.querySelector(PASSING)) return false
  // Typed words are none of the texts that are patched.
  if ([...place.querySelectorAll<HTMLInputElement>('input, textarea')].some(({ value }) => value)) return false
  if (matchMedia('(forced-colors: active)').matches) return true
  const dark = matchMedia('(prefers-color-scheme: dark)').matches
  const settings = settingsOfLook(Object.entries(localStorage))
  const facts: OpeningFacts = { width: innerWidth, height: innerHeight, density: devicePixelRatio, dark, settings }
  const code = document.querySelector('link[data-code]')?.getAttribute('href')
  const look = JSON.stringify([facts, code])
  if (!code || readStored(KEY) === look) return true

  const link = await openLink()
  const before = JSON.stringify(patchesOver(place))
  const taken = await withoutGlow(() => link.call('~opening.take', []) as Promise<Uint8Array<ArrayBuffer> | null>)
  const patches = patchesOver(place)
  // Something has moved meanwhile, and a word could show beside its patch.
  if (!taken || JSON.stringify(patches) !== before) return false
  const picture = await createImageBitmap(new Blob([taken]))
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  const paint = canvas.getContext('2d', { willReadFrequently: true })
  if (!paint) return true
  paint.drawImage(picture, 0, 0)
  paint.scale(picture.width / innerWidth, picture.height / innerHeight)
  const scale = picture.width / innerWidth
  const home = place.querySelector('[data-testid=home]')?.getBoundingClientRect()
  const paper = getComputedStyle(document.documentElement).getPropertyValue('--surface')
  for (const { x, y, width, height, isCard } of patches) {
    // What lies beside a word lies under it too. Some are scrolled out of the window with their middle.
    const [red, green, blue] = paint.getImageData(Math.max(0, x - 2) * scale, Math.min(y + height / 2, innerHeight - 1) * scale, 1, 1).data
    paint.save()
    if (isCard && home) {
      // The lower cards go on behind the window's foot.
      paint.beginPath()
      paint.rect(home.x, home.y, home.width, home.height)
      paint.clip()
    }
    paint.fillStyle = isCard ? paper : `rgb(${red} ${green} ${blue})`
    paint.beginPath()
    if (isCard) paint.roundRect(x, y, width, height, CARD_RADIUS)
    else paint.rect(x - 1, y - 1, width + 2, height + 2)
    paint.fill()
    paint.restore()
  }
  const kept = await canvas.convertToBlob({ type: 'image/webp', quality: 0.8 })
  await link.call('~opening.keep', [new Uint8Array(await kept.arrayBuffer()), facts])
  writeStored(BUTTON_KEY, shapeOf(document.querySelector(BUTTON)))
  writeStored(KEY, look)
  return true
}

/** The light of the pointer would stand in the picture for good. */
async function withoutGlow<T>(take: () => Promise<T>): Promise<T> {
  const parts = document.querySelectorAll<HTMLElement>('[data-overlay=cursor-glow], [data-cursor-dot]')
  const show = (visibility: string) => {
    for (const part of parts) part.style.visibility = visibility
  }
  show('hidden')
  try {
    await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))
    return await take()
  } finally {
    show('')
  }
}

/** In hundredths of the window: its points are others when the page is enlarged. */
function shapeOf(button: Element | null): string | null {
  if (!button) return null
  const { x, y, width, height } = button.getBoundingClientRect()
  const [across, down] = [100 / innerWidth, 100 / innerHeight]
  return `ellipse(${(width / 2) * across}% ${(height / 2) * down}% at ${(x + width / 2) * across}% ${(y + height / 2) * down}%)`
}

/** The assistant's button comes after the screen. It would go and come back. */
function leaveButton(picture: HTMLElement): void {
  const shape = readStored(BUTTON_KEY)
  picture.style.clipPath = String(shape)
  const since = performance.now()
  const look = () => {
    if (!shape || !picture.checkVisibility() || document.querySelector(BUTTON) || performance.now() - since > LATEST_BUTTON)
      picture.remove()
    else requestAnimationFrame(look)
  }
  look()
}

function keepAtRest(tries: number): void {
  const keep = async () => {
    const done = await keepPicture().catch((error) => console.warn('[start] no picture of home:', error))
    if (done === false && tries > 1) keepAtRest(tries - 1)
  }
  setTimeout(() => requestIdleCallback(() => void keep()), REST_MS)
}

/** The screen stands there. Home's cards may come a moment later, and the picture shows them until then. */
export function endOpening(): void {
  const uncover = () => {
    const picture = document.getElementById('opening')
    const home = document.querySelector('[data-testid=home]')
    if (home?.matches('[aria-busy=true]')) requestAnimationFrame(uncover)
    else if (home && picture) leaveButton(picture)
    else picture?.remove()
  }
  uncover()
  // The development server's page begins otherwise.
  if (document.querySelector('link[data-code]')) keepAtRest(TRIES)
}
