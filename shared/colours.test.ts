import { expect, test } from 'vitest'
import { colourText, contrastRatio, mixColours, readableTextOn, readColour } from './colours.ts'

test('colours are read, written and mixed', () => {
  expect(readColour('#F60')).toEqual([255, 102, 0])
  expect(readColour(' 1c1917 ')).toEqual([28, 25, 23])
  expect(readColour('rgb(1, 2, 3)')).toBeNull()
  expect(colourText([300, -4, 15.6])).toBe('#ff0010')
  expect(mixColours('#000000', '#ffffff', 0.5)).toBe('#808080')
  expect(mixColours('#123456', '#ffffff', 2)).toBe('#ffffff')
  expect(mixColours('red', '#ffffff', 0.5)).toBe('red')
})

test('words can be read on what they stand on', () => {
  expect(contrastRatio('#000', '#fff')).toBeCloseTo(21)
  expect(readableTextOn('#ffffff')).toBe('#1c1917')
  expect(readableTextOn('#312e81')).toBe('#ffffff')
})
