import { beforeEach, expect, test } from 'vitest'
import { typeLines } from './textField.ts'

// Only a real window has it.
beforeEach(() => {
  document.execCommand = () => false
})

test.each([
  ['before a line', 'a\n|b', '[x] eggs\n[ ] milk', 'a\n[x] eggs\n[ ] milk\nb'],
  ['behind a line', 'a|\nb', '- eggs', 'a\n- eggs\nb'],
  ['on a line of its own', 'a\n|\nb', '- eggs', 'a\n- eggs\nb'],
  ['over a word', 'a |x| b', '1. eggs', 'a 1. eggs b'],
  ['as a date behind words', 'on |', '1. Mai', 'on 1. Mai'],
  ['as a date before words', '| at nine', '1. Mai', '1. Mai at nine'],
  ['before a line, numbered', '|b', '1. eggs\n2. milk', '1. eggs\n2. milk\nb'],
  ['without marks, words go on', '|b', 'fresh\neggs ', 'fresh\neggs b'],
])('lines typed %s', (_, text, typed, expected) => {
  const field = document.createElement('textarea')
  const [before = '', marked = '', behind = ''] = text.split('|').length > 2 ? text.split('|') : text.replace('|', '||').split('|')
  document.body.append(field)
  field.value = before + marked + behind
  field.setSelectionRange(before.length, before.length + marked.length)
  typeLines(field, typed)
  expect(field.value).toBe(expected)
  field.remove()
})
