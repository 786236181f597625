import { setFlagsFromString } from 'node:v8'
import { expect, test } from 'vitest'
import { linearPattern } from './linearPattern.ts'

// The engine then says by itself whether it can search a pattern in linear time.
setFlagsFromString('--enable-experimental-regexp-engine')

test.each([
  '^[A-Z]{2}\\d{2}[A-Z0-9]{11,30}$',
  '(\\w+)@(?:\\w+\\.)+(?<end>\\w{2,})',
  'a{17,}?b|[)\\]{(?=]{40}',
  '((ab){4}){4}\\(?=x{2}',
  '\\u0041{20}{x}',
  '^(a+)+$',
])('%s finds the same in linear time', (pattern) => {
  const linear = linearPattern(pattern) ?? ''
  expect(() => new RegExp(linear, 'l')).not.toThrow()
  for (const text of [
    'DE89370400440532013000',
    'ann@mail.example.org',
    `${'a'.repeat(20)}b`,
    '(=?'.repeat(20),
    'abababab'.repeat(4),
    'A'.repeat(20),
  ])
    expect(new RegExp(linear).exec(text)?.slice()).toEqual(new RegExp(pattern).exec(text)?.slice())
})

test.each([
  'straße',
  '[a-fx]+\\d',
  '[^b-d]',
  '\\x41\\u00e9[\\x42-]',
  'ς|[Κ-Ν]{2}',
  '[\\w-]k\\.',
  '([A-Z]+)+!',
  '[\\]a]\\b',
  '\\cj|\\bI\\b',
])('%s finds the same without the flag that ignores case', (pattern) => {
  const linear = linearPattern(pattern, true) ?? ''
  expect(() => new RegExp(linear, 'l')).not.toThrow()
  const letters = Array.from({ length: 0x2200 }, (_, code) => String.fromCharCode(code)).join(' ')
  for (const text of [letters, 'STRASSE Straße STRAßE', 'ABCDEFX1 abcxyz9', 'AÉb aé- AéB', 'Σσς ΚΛμν κλ', 'x]A -K. wk.', 'I i\n'])
    expect([...text.matchAll(new RegExp(linear, 'g'))].map(String)).toEqual([...text.matchAll(new RegExp(pattern, 'gi'))].map(String))
})

test.each(['^(a|a){45}(?=b)', '(a|a){45}b', '(.*)(.*)\\2x', '(?<n>a*)\\k<n>', '(?<!a)b', '(?i:(a+)+b)', '((a{4}){4}){2}', 'a{9999999}'])(
  '%s is refused',
  (pattern) => expect(linearPattern(pattern)).toBeNull(),
)
