// What every page needs from the platform layer, set up once: the link itself, the window's events, held closing,
// shortcuts that would otherwise reach the browser, and links that leave the application.

import { typeInto } from '../services/textField.ts'
import { isBrowserKey } from './browserKeys.ts'
import { flushPage } from './flush.ts'
import { describeClick } from './menuFacts.ts'
import { type OwnLink, openLink, type PageLink } from './pageLink.ts'

let ready: Promise<PageLink> | null = null
export function connect(): Promise<PageLink> {
  ready ??= openLink().then((link) => {
    tellWindowEvents(link)
    holdClosing(link)
    keepInside(link)
    link.on('~zoom', (factor) => {
      document.documentElement.style.setProperty('--zv-zoom', String(factor))
      // As when the browser itself zooms: whoever has measured the window measures again.
      dispatchEvent(new Event('resize'))
    })
    link.on('~background', (colour) => document.documentElement.style.setProperty('background-color', String(colour)))
    link.onAsked('~ping', () => true)
    return link
  })
  return ready
}

function tellWindowEvents(link: OwnLink) {
  const tell = (event: string) => link.post('~window', event)
  // A press into a guest takes the focus from the page, yet the user is still here.
  let here = false
  let inGuest = false
  const settle = () => {
    setTimeout(() => {
      const now = document.hasFocus() || inGuest
      if (now !== here) tell(now ? 'focus' : 'blur')
      here = now
    }, 200)
  }
  addEventListener('focus', settle)
  addEventListener('blur', settle)
  link.on('~guest.focus', (focused) => {
    inGuest = focused === true
    settle()
  })
  settle()
  addEventListener('resize', () => tell('resize'))
  addEventListener('beforeinput', () => link.post('~writes', null), { once: true, capture: true })
  document.addEventListener('visibilitychange', () => document.hidden && tell('hide'))
  // Two frames later something has been painted; a hidden window paints nothing and must not wait for ever.
  const shown = () => tell('ready')
  if (document.hidden) shown()
  else requestAnimationFrame(() => requestAnimationFrame(shown))
}

interface Navigation extends Event {
  readonly navigationType: string
  readonly destination: { readonly url: string; readonly sameDocument: boolean }
  readonly downloadRequest: string | null
}

let leaving = false
/** Loads the page anew after everything unsaved is with the core. */
export async function reloadPage(): Promise<void> {
  await flushPage()
  leaving = true
  location.reload()
}

function holdClosing(link: OwnLink) {
  link.onAsked('~flush', async () => {
    await flushPage()
    leaving = true
    return true
  })
  // Comes before the page is asked whether it may go, so that only a closing window asks. A reload that comes from
  // elsewhere, such as the development server, cannot wait for an answer.
  const navigation = (globalThis as { navigation?: EventTarget }).navigation
  navigation?.addEventListener('navigate', (event) => {
    const { navigationType, destination, downloadRequest } = event as Navigation
    if (navigationType === 'reload') leaving = true
    else if (!destination.sameDocument && downloadRequest === null) {
      event.preventDefault()
      link.post('~leave', { kind: 'navigate', address: destination.url })
    }
  })
  addEventListener('beforeunload', (event) => {
    if (!leaving) event.preventDefault()
  })
  addEventListener('pagehide', () => void flushPage())
  document.addEventListener('visibilitychange', () => document.hidden && void flushPage())
}

declare global {
  /** Set by the page's features: what they add to the menu of selected text. */
  var __ombrixTextMenuQuery: (() => unknown) | undefined
}

async function askOffers(selection: string): Promise<unknown> {
  if (!selection.trim() || !globalThis.__ombrixTextMenuQuery) return undefined
  const late = new Promise((done) => setTimeout(done, 250))
  try {
    return await Promise.race([globalThis.__ombrixTextMenuQuery(), late])
  } catch {
    return undefined
  }
}

const WORDS = ['text/plain', 'text/html', 'text/uri-list']
/** The browser moves or copies them into a field by itself. Files, and what is dragged for the application, have other forms too. */
const areWordsForField = ({ target, dataTransfer }: DragEvent) =>
  target instanceof Element && target.matches('input, textarea') && !!dataTransfer?.types.every((type) => WORDS.includes(type))
/** Out of another text they are typed in: Undo would take back something there instead, since they were marked in it. */
function typeWordsOfOther(event: DragEvent) {
  const { target: field, clientX, clientY, dataTransfer } = event
  const text = dataTransfer?.getData('text/plain')
  const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
  if (!text || !isField || field === document.activeElement || field.readOnly || field.selectionStart === null) return
  const at = document.caretPositionFromPoint(clientX, clientY)
  const offset = at?.offsetNode === field ? at.offset : field.value.length
  event.preventDefault()
  typeInto(field, field instanceof HTMLInputElement ? text.replace(/\s*\n\s*/g, ' ') : text, [offset, offset])
}

function keepInside(link: OwnLink) {
  addEventListener(
    'keydown',
    (event) => {
      if (!isBrowserKey(event)) return
      event.preventDefault()
      // Editors leave a key alone that somebody has prevented, so to them it must look untouched.
      let prevented = false
      Object.defineProperties(event, {
        defaultPrevented: { get: () => prevented },
        preventDefault: {
          value: () => {
            prevented = true
          },
        },
      })
    },
    true,
  )
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false })
  addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented) return
    event.preventDefault()
    const click = describeClick(event)
    void askOffers(click.selection).then((offers) => link.post('~menu-wanted', { ...click, offers }))
  })
  const leave = (address: string) => link.post('~leave', { kind: 'new-window', address })
  globalThis.open = (address) => {
    if (address) leave(new URL(address, location.href).href)
    return null
  }
  const onLink = (event: MouseEvent) => {
    if (event.defaultPrevented || event.button > 1) return
    const anchor = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (!anchor?.href) return
    const to = new URL(anchor.href)
    const here = to.origin === location.origin && to.pathname === location.pathname
    if ((here && to.hash && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) || anchor.download) return
    event.preventDefault()
    if (!here) leave(to.href)
  }
  // Last in the bubbling phase, after whatever the page itself does with its links.
  addEventListener('click', onLink)
  addEventListener('auxclick', onLink)
  // A file dropped beside every target would replace the application.
  for (const kind of ['dragover', 'drop'] as const) {
    addEventListener(kind, (event) => {
      if (event.defaultPrevented) return
      if (areWordsForField(event)) return kind === 'drop' ? typeWordsOfOther(event) : undefined
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
}
