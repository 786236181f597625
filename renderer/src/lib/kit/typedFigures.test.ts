import { expect, test } from 'vitest'
import { takeTypedFigures } from './typedFigures.start.ts'

test('where the comma parts decimals, a point before three digits parts thousands, unless it is that of the number pad', () => {
  takeTypedFigures({ decimalComma: true, monthFirst: false })
  const insertedAfter = (code: string) => {
    const inserted: string[] = []
    document.execCommand = (_command, _shown, text = '') => inserted.push(text) > 0
    const field = document.createElement('input')
    field.type = 'number'
    document.body.replaceChildren(field)
    field.dispatchEvent(new KeyboardEvent('keydown', { code, bubbles: true }))
    field.dispatchEvent(new InputEvent('beforeinput', { data: '.', bubbles: true, cancelable: true }))
    field.value = '1.250'
    field.dispatchEvent(new InputEvent('input', { data: '0', bubbles: true }))
    return inserted
  }
  expect(['Period', 'NumpadDecimal'].map(insertedAfter)).toEqual([[',', '1250'], [',']])
})
