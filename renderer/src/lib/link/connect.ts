// What every page needs from the platform layer, set up once: the link itself, the window's events, held closing,
// shortcuts that would otherwise reach the browser, and links that leave the application.
import { flushPage } from './flush.ts'
import { describeClick } from './menuFacts.ts'
import { type OwnLink, openLink, type PageLink } from './pageLink.ts'

let ready: Promise<PageLink> | null = null
export function connect(): Promise<PageLink> {
  ready ??= openLink().then((link) => {
    tellWindowEvents(link)
    holdClosing(link)
    keepInside(link)
    link.on('~zoom', (factor) => document.documentElement.style.setProperty('zoom', String(factor)))
    link.on('~background', (colour) => document.documentElement.style.setProperty('background-color', String(colour)))
    link.onAsked('~ping', () => true)
    return link
  })
  return ready
}

function tellWindowEvents(link: OwnLink) {
  const tell = (event: string) => link.post('~window', event)
  addEventListener('focus', () => tell('focus'))
  addEventListener('blur', () => tell('blur'))
  addEventListener('resize', () => tell('resize'))
  document.addEventListener('visibilitychange', () => document.hidden && tell('hide'))
  if (document.hasFocus()) tell('focus')
  // Two frames later something has been painted; a hidden window paints nothing and must not wait for ever.
  const shown = () => tell('ready')
  if (document.hidden) shown()
  else requestAnimationFrame(() => requestAnimationFrame(shown))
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
  })
  // A reload that comes from elsewhere, such as the development server, cannot wait for an answer.
  const navigation = (globalThis as { navigation?: EventTarget }).navigation
  navigation?.addEventListener('navigate', (event) => {
    if ((event as Event & { navigationType?: string }).navigationType === 'reload') leaving = true
  })
  addEventListener('beforeunload', (event) => {
    if (!leaving) event.preventDefault()
  })
  addEventListener('pagehide', () => void flushPage())
  document.addEventListener('visibilitychange', () => document.hidden && void flushPage())
}

// Unhandled, these keys close or reload the application or open pages of the browser.
const browserKeys = /^(F(1|3|5|6|7|11|12)|BrowserBack|BrowserForward|BrowserRefresh|BrowserHome|BrowserSearch)$/
const editingKeys = /^([acvxyz]|Arrow\w+|Home|End|Backspace|Delete|Enter|Insert|Tab)$/i

function keepInside(link: OwnLink) {
  addEventListener(
    'keydown',
    (event) => {
      const command = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
      const browsers =
        browserKeys.test(event.key) ||
        (command && !editingKeys.test(event.key)) ||
        (event.altKey && /^(Arrow(Left|Right)|Home)$/.test(event.key))
      if (!browsers) return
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
    link.post('~menu-wanted', describeClick(event))
  })
  const leave = (address: string) => link.post('~leave', address)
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
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
}
