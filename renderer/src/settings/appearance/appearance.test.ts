import { readFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { readColour } from '../../../../shared/colours.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import * as sounds from '../../lib/sound/sounds.ts'
import { startAppearance, useAppearance } from './appearanceStore.ts'
import { schemeOf } from './apply.ts'
import { darken } from './colour.ts'
import { stepUiZoom, useUiZoom } from './uiZoom.ts'
import { readAppearance, readCustomisation, THEME_MODES } from './values.ts'

const root = document.documentElement
let core: FakeCore
let systemDark = false
let onSystem: () => void = () => {}
beforeEach(() => {
  localStorage.clear()
  core = answerCalls({ app: { setBackgroundColor: () => true, setZoomFactor: () => {} } })
  vi.stubGlobal('matchMedia', () => ({
    matches: systemDark,
    addEventListener: (_: string, run: () => void) => {
      onSystem = run
    },
    removeEventListener() {},
  }))
})

test('what is stored is read with every unknown value put right', () => {
  const store = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value))
  store('zv.theme.mode', 'neon')
  store('zv.theme.font', 'comic')
  store('zv.theme.accent', 'rose')
  localStorage.setItem('zv.theme.customAccent', '{')
  expect(readAppearance()).toMatchObject({ mode: 'auto', font: 'system', accent: 'rose', customAccentHex: '#7c3aed' })
  expect(readCustomisation({ glassBlur: 9, iconWeight: 550, iconFilled: false, gradAngle: 'x', other: 1 })).toEqual({
    ...readCustomisation(null),
    glassBlur: 2,
    iconFilled: false,
  })
})

test('a theme, its accent and the desk stand on the root element, and the native window hears of a new scheme once', () => {
  const up = vi.spyOn(sounds, 'playPowerUp')
  const down = vi.spyOn(sounds, 'playPowerDown')
  const { setMode, setAccent, setCustomAccent, setCustomization } = useAppearance.getState()
  const end = startAppearance()
  const accent = () => [root.dataset.accent, root.style.getPropertyValue('--accent')]

  setAccent('blue')
  setMode('atelier')
  expect([root.className, ...accent()]).toEqual(['atelier', 'heritage', '154 91 47'])
  setMode('light')
  expect([root.className, ...accent()]).toEqual(['', 'blue', '37 99 235'])
  setCustomAccent('no colour')
  expect(accent()).toEqual(['custom', '124 58 237'])
  for (const grey of ['#111111', '#222222', '#333333']) setCustomAccent(grey)
  expect(accent()).toEqual(['custom', '51 51 51'])

  setMode('futuristic')
  setMode('dark')
  setMode('dark')
  expect([up.mock.calls.length, down.mock.calls.length]).toEqual([1, 1])
  expect(core.argsOf('app:setBackgroundColor')).toEqual([['#f1f2f4'], ['#220040']])

  setMode('auto')
  expect(root.className).toBe('')
  setCustomization({ deskBgMode: 'gradient' })
  const byDay = root.style.getPropertyValue('--zv-desk-bg')
  systemDark = true
  onSystem()
  expect(root.className).toBe('dark')
  expect(root.style.getPropertyValue('--zv-desk-bg')).toBe('linear-gradient(135deg, #231b33, #132430)')
  systemDark = false
  setMode('light')
  expect(root.style.getPropertyValue('--zv-desk-bg')).toBe(byDay)
  setMode('auto')

  setCustomization({ deskBgMode: 'gradient', gradAngle: 90, gradFrom: '#111111', gradTo: '#222222', deskPattern: 'grid' })
  expect(root.style.getPropertyValue('--zv-desk-bg')).toBe('linear-gradient(90deg, #111111, #222222)')
  expect([root.dataset.deskBg, root.dataset.deskPattern]).toEqual(['1', 'grid'])
  setCustomization({ deskBgMode: 'default', deskPattern: 'dots' })
  expect([root.dataset.deskBg, root.dataset.deskPattern, root.style.getPropertyValue('--zv-desk-bg')]).toEqual([undefined, undefined, ''])
  expect(readAppearance()).toMatchObject({ mode: 'auto', accent: 'custom', customAccentHex: '#333333' })
  end()
})

test('the script before the first paint chooses the same classes as the module that follows', () => {
  const run = new Function(readFileSync('renderer/public/firstPaint.js', 'utf8'))
  Object.assign(document, { fonts: { load: async () => [] } })
  for (const dark of [false, true]) {
    systemDark = dark
    for (const mode of [...THEME_MODES, 'neon'] as const) {
      localStorage.setItem('zv.theme.mode', JSON.stringify(mode))
      root.className = ''
      run()
      const known = readAppearance().mode
      const named = ['futuristic', 'atelier', 'gemstone'].includes(known) ? [known] : []
      expect([...root.classList], `${mode}, system ${dark ? 'dark' : 'light'}`).toEqual([
        ...(schemeOf(known) === 'dark' ? ['dark'] : []),
        ...named,
      ])
    }
  }
  systemDark = false
})

test('the hover of an own accent is the same colour, a little darker', () => {
  expect(darken([124, 58, 237], 0)).toEqual([124, 58, 237])
  const [r, g, b] = darken([124, 58, 237], 0.06)
  expect(r < 124 && g < 58 && b < 237 && b > 200).toBe(true)
  expect(darken([3, 3, 3], 0.5)).toEqual([0, 0, 0])
  expect([readColour('#abc'), readColour('12345'), readColour('red')]).toEqual([[170, 187, 204], null, null])
})

test('the interface grows in tenths, stays within its limits and comes back to exactly 1', () => {
  for (let step = 0; step < 12; step++) stepUiZoom('in')
  expect(useUiZoom.getState().factor).toBe(2)
  for (let step = 0; step < 15; step++) stepUiZoom('out')
  expect(useUiZoom.getState().factor).toBe(0.8)
  expect([stepUiZoom('in'), stepUiZoom('reset')]).toEqual([0.9, 1])
  expect(localStorage.getItem('zv.uiZoom')).toBe('1')
  expect(core.argsOf('app:setZoomFactor').at(-1)).toEqual([1])
})
