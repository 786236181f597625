import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { isBrowserKey } from '../link/browserKeys.ts'
import { matches } from '../native/menuKeys.ts'
import { closeCommandPalette, openCommandPalette } from '../services/commandPalette.ts'
import { useViewStore } from '../view/viewStore.ts'
import { takeKeysFromFields } from './keysFromFields.early.ts'
import { useShortcutsOverlay } from './overlay.ts'
import { quickAddKindFor, useQuickAddKeys } from './quickAddKeys.ts'
import OpenedShortcuts, { ShortcutsOverlay } from './ShortcutsOverlay.tsx'

afterEach(() => {
  cleanup()
  useQuickAddKeys.getState().reset()
})

function pressed(init: KeyboardEventInit, altGraph = false) {
  const event = new KeyboardEvent('keydown', init)
  event.getModifierState = (name) => name === 'AltGraph' && altGraph
  return event
}

test.each([
  [{ key: 'w', ctrlKey: true }, true],
  [{ key: 'F5' }, true],
  [{ key: 'ArrowLeft', altKey: true }, true],
  [{ key: 'I', ctrlKey: true, shiftKey: true }, true],
  [{ key: 'f', altKey: true }, true],
  [{ key: 'v', ctrlKey: true }, false],
  [{ key: 'ArrowLeft', ctrlKey: true }, false],
  [{ key: 'F10', shiftKey: true }, false],
  [{ key: 'a' }, false],
  [{ key: 'Enter' }, false],
])('knows whose key %j is', (init, expected) => {
  expect(isBrowserKey(pressed(init))).toBe(expected)
})

test.each([
  ['a field that keeps its keys', { stops: true }, 1],
  ['a field that lets them go', {}, 1],
  ['a field with a use for it', { stops: true, uses: true }, 0],
])('the key of the palette is heard from %s', async (_field, { stops, uses }: { stops?: boolean; uses?: boolean }, times) => {
  const heard = vi.fn()
  const onKey = (event: KeyboardEvent) => event.defaultPrevented || heard()
  const end = takeKeysFromFields()
  addEventListener('keydown', onKey)
  render(<textarea aria-label="idea" />)
  const field = screen.getByLabelText('idea')
  field.addEventListener('keydown', (event) => {
    if (uses) event.preventDefault()
    if (stops) event.stopPropagation()
  })
  fireEvent.keyDown(field, { key: 'k', ctrlKey: true })
  await new Promise((done) => setTimeout(done, 5))
  expect(heard).toHaveBeenCalledTimes(times)
  removeEventListener('keydown', onKey)
  end()
})

test('a letter typed with AltGr is not a shortcut', () => {
  expect(isBrowserKey(pressed({ key: 'q', ctrlKey: true, altKey: true }, true))).toBe(false)
})

test.each([
  ['French, select all', 'a', 'KeyQ', 'CommandOrControl+Q', false],
  ['French, quit', 'q', 'KeyA', 'CommandOrControl+Q', true],
  ['German, redo', 'y', 'KeyZ', 'CommandOrControl+Z', false],
  ['Greek, quit', 'ξ', 'KeyQ', 'CommandOrControl+Q', true],
])('a shortcut of the menus goes by what the key writes: %s', (_keyboard, key, code, shortcut, expected) => {
  expect(matches(shortcut, new KeyboardEvent('keydown', { key, code, ctrlKey: true }))).toBe(expected)
})

test('the letters of the desk can be changed and switched off', () => {
  const close = vi.fn()
  render(<ShortcutsOverlay onClose={close} />)
  const cap = screen.getByLabelText('Key for Note')
  const press = (key: string) => {
    fireEvent.click(cap)
    fireEvent.keyDown(cap, { key })
  }
  press('5')
  expect(cap.textContent).toBe('press key…')
  fireEvent.keyDown(cap, { key: 'q' })
  expect(cap.textContent).toBe('Q')
  expect([quickAddKindFor('q'), quickAddKindFor('n')]).toEqual(['note', null])
  press('Delete')
  expect(cap.textContent).toBe('off')
  press('Escape')
  expect(close).not.toHaveBeenCalled()
  fireEvent.click(screen.getByText('Reset to defaults'))
  expect(cap.textContent).toBe('N')
})

test('the list goes when a palette opened over it leads elsewhere, and hides nothing', () => {
  useShortcutsOverlay.setState({ open: true })
  render(<OpenedShortcuts />)
  useViewStore.getState().goCalendar()
  expect(useShortcutsOverlay.getState().open).toBe(true)
  openCommandPalette()
  closeCommandPalette()
  useViewStore.getState().goTrash()
  expect(useShortcutsOverlay.getState().open).toBe(false)
})
