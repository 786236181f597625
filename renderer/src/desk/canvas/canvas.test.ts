import { afterEach, expect, test } from 'vitest'
import { selectVisibleWidgets } from './culling.ts'
import { edgeIntensities } from './edgePan.ts'
import { listenToPastes } from './intake/intake.ts'
import { CANVAS_NAV_DEFAULTS, CANVAS_NAV_PREFS_KEY, glideDecay, readCanvasNavPrefs } from './navPrefs.ts'

const rect = (id: string, x: number, y = 0, width = 100, height = 100) => ({ id, x, y, width, height })
afterEach(() => localStorage.clear())

test('a widget appears within the inner margin and goes only beyond the outer one, never during a gesture', () => {
  const view = { x: 0, y: 0, width: 1000, height: 800 }
  const all = [rect('inside', 0), rect('near', 1250), rect('between', 1500), rect('far', 3000), rect('playing', 9000)]
  const select = (before: string[], freezeUnmounts = false) => [
    ...selectVisibleWidgets(all, view, { before: new Set(before), inner: 300, outer: 800, exempt: new Set(['playing']), freezeUnmounts }),
  ]
  expect(select([])).toEqual(['inside', 'near', 'playing'])
  expect(select(['between', 'far'])).toEqual(['inside', 'near', 'between', 'playing'])
  expect(select(['between', 'far'], true)).toContain('far')
})

test('stored preferences are clamped one by one, and broken ones fall back', () => {
  localStorage.setItem(CANVAS_NAV_PREFS_KEY, JSON.stringify({ slingshot: 10, glide: -1, navZoom: '2', dragPanEnabled: 1, other: 3 }))
  expect(readCanvasNavPrefs()).toEqual({ ...CANVAS_NAV_DEFAULTS, slingshot: 6, glide: 0 })
  localStorage.setItem(CANVAS_NAV_PREFS_KEY, '{')
  expect(readCanvasNavPrefs()).toEqual(CANVAS_NAV_DEFAULTS)
  expect(glideDecay(1)).toBeLessThan(1)
})

test('the view moves faster the nearer the pointer is to the edge', () => {
  expect(edgeIntensities({ x: 980, y: 400 }, { width: 1000, height: 800 }, 80)).toEqual({ top: 0, right: 0.75, bottom: 0, left: 0 })
})

test('nothing is cut from a widget at rest, though the caret was last there', () => {
  const stop = listenToPastes()
  document.body.innerHTML = '<div data-widget-id="map"><p tabindex="-1">Glazing</p></div>'
  const idea = document.querySelector('p') as HTMLElement
  const heard: string[] = []
  for (const type of ['cut', 'copy']) idea.addEventListener(type, () => heard.push(type))
  const press = () => ['cut', 'copy'].forEach((type) => void idea.dispatchEvent(new Event(type, { bubbles: true })))
  press()
  expect(heard).toEqual([])
  idea.focus()
  press()
  expect(heard).toEqual(['cut', 'copy'])
  stop()
})
