/*
 * Checks the rows and the key map together against the registered tools and commands and the real
 * default keys, with nothing mocked. The overrides are module state that the tests share, so they
 * are emptied after each one.
 */
import { afterEach, expect, test } from 'vitest'
import { assignKey, commandKeyLabel, readKeyOverrides, resetKey, saveKeyOverrides } from './keyMap.ts'
import { filterShortcutRows, listShortcutRows } from './shortcutRows.ts'

afterEach(() => saveKeyOverrides({ commands: {}, tools: {} }))

test('every key is listed once, and found by its name or by itself', () => {
  const rows = listShortcutRows()
  const ids = rows.map(({ id, kind }) => `${kind}:${id}`)
  // A set drops repeats, so the sizes agree only if no kind and id occur twice.
  expect(new Set(ids).size).toBe(ids.length)
  expect(rows.find(({ id }) => id === 'edit.pasteInFront')).toMatchObject({ section: 'Edit', keys: ['mod+f'], remappable: true })
  expect(rows.find(({ id }) => id === 'edit.nudgeLeft')).toMatchObject({ section: 'Canvas keys', remappable: false })
  expect(rows.find(({ id }) => id === 'tool:mesh')).toMatchObject({ kind: 'reserved', section: 'From Illustrator, still to come' })
  // Spaces are taken out before keys are compared, and a full match on a key leaves out matches by
  // name.
  expect(filterShortcutRows(rows, 'ctrl + f', 'win').map(({ id }) => id)).toEqual(['edit.pasteInFront'])
  expect(filterShortcutRows(rows, 'front paste').map(({ id }) => id)).toEqual(['edit.pasteInFront'])
  expect(filterShortcutRows(rows, 'no such thing')).toEqual([])
})

test('a key is changed, taken away and put back', () => {
  const usual = commandKeyLabel('edit.pasteInFront')
  assignKey('command', 'edit.pasteInFront', null)
  // Null stays as an entry, whereas a reset below removes it.
  expect([commandKeyLabel('edit.pasteInFront'), readKeyOverrides().commands]).toEqual([undefined, { 'edit.pasteInFront': null }])
  resetKey('command', 'edit.pasteInFront')
  expect([commandKeyLabel('edit.pasteInFront'), readKeyOverrides().commands]).toEqual([usual, {}])
})
