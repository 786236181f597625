// Number fields take a comma. Where the point parts the decimals the browser drops it, so that "4,5" would become 45.
import { readNumber } from '../../../../shared/cellValues.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'

/** Three digits behind a comma are thousands, as in every amount. */
const THOUSANDS = /^(-?[1-9]\d{0,2})\.(\d{3})$/

export function takeTypedFigures(region = regionOf()): void {
  // There the browser reads it itself.
  if (region.decimalComma) return
  /** Whose point was a comma. */
  let last: EventTarget | null = null
  const isFigure = (target: EventTarget | null): target is HTMLInputElement =>
    target instanceof HTMLInputElement && target.type === 'number'
  const insert = (text: string) => document.execCommand('insertText', false, text)

  addEventListener(
    'beforeinput',
    (event) => {
      if (!isFigure(event.target) || !event.data?.includes(',')) return
      const isTyped = event.data === ','
      const text = isTyped ? '.' : readNumber(event.data, region)
      if (text === null) return
      event.preventDefault()
      last = isTyped ? event.target : null
      insert(String(text))
    },
    true,
  )
  addEventListener(
    'input',
    ({ target }) => {
      if (target !== last || !isFigure(target)) return
      const [whole, thousands, rest] = THOUSANDS.exec(target.value) ?? []
      if (!whole) return
      last = null
      target.select()
      insert(`${thousands}${rest}`)
    },
    true,
  )
  addEventListener('focusout', () => (last = null), true)
}
