import { expect, test } from 'vitest'
import { fromWidgetFileRef, isPlaceholderWidgetFileTitle, placeholderWidgetFileTitle, readWidgetFileBody } from './widgetFiles.ts'
import { ALL_FILE_TYPES, isWidgetFileName, kindForWidgetFileType, WIDGET_FILE_TYPES } from './widgetFileTypes.ts'

test('every file type is found by its extension and its type id', () => {
  expect([WIDGET_FILE_TYPES.size, ALL_FILE_TYPES.size]).toEqual([25, 45])
  for (const [kind, type] of ALL_FILE_TYPES) {
    expect([kindForWidgetFileType(type.ext), kindForWidgetFileType(type.typeId)]).toEqual([kind, kind])
  }
})

test.each([
  ['Plan.OMBRIX-TABLE', true],
  ['Plan.ombrix-tables', false],
  ['Plan.ombrix-doc', false],
  ['ombrix-table', false],
])('%s is a widget file name: %s', (name, expected) => {
  expect(isWidgetFileName(name)).toBe(expected)
})

test('a made-up title is recognised, a typed one is not', () => {
  expect(placeholderWidgetFileTitle('sticky', new Date(2026, 11, 9, 0, 5))).toBe('Sticky · Dec 9, 12:05 AM')
  for (const kind of WIDGET_FILE_TYPES.keys()) {
    expect(isPlaceholderWidgetFileTitle(placeholderWidgetFileTitle(kind, new Date(2026, 2, 5, 15, 7)))).toBe(true)
  }
  expect(['Sticky · Dec 9', 'Shopping · Dec 9, 11:05 AM'].filter(isPlaceholderWidgetFileTitle)).toEqual([])
})

test('a stored body is read leniently', () => {
  expect(readWidgetFileBody('{"kind":"note","content":{"a":1}}')).toEqual({
    v: 1,
    kind: 'note',
    content: '{"a":1}',
    color: null,
    titleSource: 'user',
  })
  expect([readWidgetFileBody('{'), readWidgetFileBody('[]'), readWidgetFileBody({ kind: '' }), fromWidgetFileRef('wf:')]).toEqual([
    null,
    null,
    null,
    null,
  ])
})
