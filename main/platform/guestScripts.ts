// What runs in every guest document in a world of its own, unseen by the site: it keeps browser shortcuts from acting and
// tells the core about keys, right-clicks and focus. A page may be given its scripts twice.

export const guestWorld = 'ombrix'
export const guestBinding = 'ombrixTell'

export type GuestNews =
  | { news: 'title'; title: string }
  | { news: 'key'; key: string; repeated: boolean }
  | { news: 'menu'; click: Record<string, unknown> }
  | { news: 'focus'; focused: boolean }
  /** Its user has pressed something, by the mouse or by a key that presses. */
  | { news: 'press' }
  /** The end of a press that began elsewhere. */
  | { news: 'let-go'; at: number }
  /** Of a link that no page answers, such as one to a telephone. */
  | { news: 'program'; address: string }
  | { news: 'wheel'; turn: GuestWheel }

export interface GuestWheel {
  /** null in a frame, which does not know where it stands. */
  at: { x: number; y: number } | null
  deltaX: number
  deltaY: number
  deltaMode: number
  ctrlKey: boolean
}
/** Set in the world of the script while the wheel moves the desk, and not the site. */
export const wheelPasses = 'ombrixWheelPasses'

/** On a busy computer the binding may come long after the page: what is said before then is kept. */
export const sendWhenBound = `const sendWhenBound = (binding) => {
    const later = setTimeout
    const early = []
    let wait = 20
    const flush = () => {
      const send = binding()
      if (send) early.splice(0).forEach((text) => send(text))
      else later(flush, (wait = Math.min(wait * 1.5, 2000)))
    }
    return (text) => {
      if (early.length < 100 && early.push(text) === 1) flush()
    }
  }`

// The keys of the first list would close or reload the application or open windows of the browser, so they never act. Those
// of the second are left to the site, and taken when it does nothing with them.
export const guestScript = `(() => {
  if (globalThis.ombrixWatches === document) return
  globalThis.ombrixWatches = document
  ${sendWhenBound}
  const send = sendWhenBound(() => globalThis.${guestBinding})
  const tell = (news) => send(JSON.stringify(news))
  const name = (e) => (e.ctrlKey || e.metaKey ? 'C-' : '') + (e.altKey ? 'A-' : '') + (e.shiftKey ? 'S-' : '') + (e.key.length === 1 ? e.key.toLowerCase() : e.key)
  const never = /^(C-(w|n|t|r|q|h|j|o|d|e|l|Tab|PageUp|PageDown|F\\d+|[0-9])|C-S-(w|n|t|r|q|i|j|c|o|b|m|Tab|Delete|F\\d+)|(S-)?F(1|3|5|6|7|11|12)|A-(F\\d+|Home|e|f|d))$/
  const spare = /^(C-.+|A-Arrow(Left|Right))$/
  const editing = /^(C-)?(A-)?(S-)?(Control|Shift|Alt|Meta|AltGraph)$|^C-(S-)?([acvxyz]|Arrow\\w+|Home|End|Backspace|Delete|Enter|Insert)$/
  const report = (e) => { e.preventDefault(); tell({ news: 'key', key: name(e), repeated: e.repeat }) }
  addEventListener('keydown', (e) => { if (e.isTrusted && never.test(name(e)) && !e.getModifierState('AltGraph')) report(e) }, true)
  addEventListener('keydown', (e) => {
    const key = name(e)
    if (e.isTrusted && !e.defaultPrevented && (spare.test(key) && !editing.test(key) || key === 'Escape') && !e.getModifierState('AltGraph')) {
      if (key === 'Escape') tell({ news: 'key', key, repeated: e.repeat })
      else report(e)
    }
  })
  const turn = (e) => {
    e.preventDefault()
    const { clientX: x, clientY: y, deltaX, deltaY, deltaMode, ctrlKey } = e
    tell({ news: 'wheel', turn: { at: globalThis === top ? { x, y } : null, deltaX, deltaY, deltaMode, ctrlKey: ctrlKey || e.metaKey } })
  }
  // Added before there is anything to draw, the browser would scroll without asking them.
  addEventListener('pointermove', () => {
    addEventListener('wheel', (e) => {
      if (!e.isTrusted || !e.cancelable || !globalThis.${wheelPasses}) return
      e.stopImmediatePropagation()
      turn(e)
    }, { passive: false, capture: true })
    // Maps zoom themselves.
    addEventListener('wheel', (e) => { if (e.isTrusted && e.ctrlKey && !e.defaultPrevented) turn(e) }, { passive: false })
  }, { once: true, capture: true, passive: true })
  let isPressed = false
  addEventListener('pointerdown', (e) => { if (e.isTrusted) { isPressed = true; tell({ news: 'press' }) } }, true)
  addEventListener('pointerup', (e) => {
    if (e.isTrusted && !isPressed) tell({ news: 'let-go', at: performance.timeOrigin + e.timeStamp })
    if (e.isTrusted) isPressed = false
  }, true)
  addEventListener('keydown', (e) => { if (e.isTrusted && !e.repeat && (e.key === 'Enter' || e.key === ' ')) tell({ news: 'press' }) }, true)
  addEventListener('click', (e) => {
    if (!e.isTrusted || e.defaultPrevented) return
    const address = e.composedPath().find((node) => node instanceof Element && node.matches('a[href], area[href]'))?.href
    if (typeof address !== 'string' || !/^[a-z][a-z0-9+.-]*:/i.test(address) || /^(https?|about|blob|data|file|filesystem|javascript|zv-[a-z]+):/i.test(address)) return
    e.preventDefault()
    tell({ news: 'program', address })
  })
  if (globalThis === top) {
    let said = ''
    const look = () => { if (document.title !== said) tell({ news: 'title', title: (said = document.title).slice(0, 500) }) }
    const watch = () => {
      look()
      if (document.head) new MutationObserver(look).observe(document.head, { childList: true, subtree: true, characterData: true })
    }
    if (document.readyState === 'loading') addEventListener('DOMContentLoaded', watch)
    else watch()
    addEventListener('load', look)
  }
  addEventListener('focus', () => tell({ news: 'focus', focused: true }))
  addEventListener('blur', () => tell({ news: 'focus', focused: false }))
  addEventListener('contextmenu', (e) => {
    if (!e.isTrusted || e.defaultPrevented) return
    e.preventDefault()
    const path = e.composedPath().filter((node) => node instanceof Element)
    const at = path[0]
    const media = path.find((node) => node.matches('img, video, audio'))
    const field = path.find((node) => node.matches('input, textarea') || node.isContentEditable)
    const typing = !!field && !field.readOnly && !field.disabled && !/^(button|checkbox|radio|submit|reset|file|range|color|image)$/.test(field.type ?? '')
    const selected = field && 'selectionStart' in field && field.selectionStart !== null ? field.value.slice(field.selectionStart, field.selectionEnd) : String(getSelection() ?? '')
    const secret = field?.type === 'password'
    tell({ news: 'menu', click: {
      x: e.clientX, y: e.clientY, selection: secret ? '' : selected.slice(0, 20000), editable: typing,
      link: path.find((node) => node.matches('a[href], area[href]'))?.href?.toString() ?? '',
      source: media ? media.currentSrc || media.src : '', media: !media ? 'none' : media.matches('img') ? 'image' : media.localName,
      can: { cut: typing && !!selected && !secret, copy: !!selected && !secret, paste: typing, selectAll: true },
      misspelled: '', suggestions: [], frame: globalThis === top ? null : location.href,
    } })
  })
})()`
