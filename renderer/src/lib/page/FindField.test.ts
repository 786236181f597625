import { expect, test } from 'vitest'
import { findNamed } from './FindField.tsx'

const desks = ['Big plan', 'Plan Büro', 'Plan B', 'Order 12 with 5 plates', 'Order 50', 'Order 5']

test.each([
  ['plan b', ['Plan B', 'Plan Büro', 'Big plan']],
  ['order 5', ['Order 5', 'Order 50', 'Order 12 with 5 plates']],
  ['buro', ['Plan Büro']],
  [' ', desks],
  ['garden', []],
])('Enter takes the name that was typed: “%s”', (words, found) => expect(findNamed(desks, words, (name) => name)).toEqual(found))
