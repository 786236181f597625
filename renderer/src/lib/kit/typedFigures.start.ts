// Number fields take a comma. Where the point parts the decimals the browser drops it, so that "4,5" would become 45.
import { readNumber } from '../../../../shared/cellValues.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'

/** Three digits behind a comma are thousands, as in every amount. */
const THOUSANDS = /^(-?[1-9]\d{0,2})\.(\d{3})$/

export function takeTypedFigures(region = regionOf()): void {
  // There the browser reads it itself.
  if (region.decimalComma) return
  /** Whose point was a comma, and whose comma parted thousands. */
  let last: EventTarget | null = null
  let parted: EventTarget | null = null
  const isFigure = (target: EventTarget | null): target is HTMLInputElement =>
    target instanceof HTMLInputElement && target.type === 'number'
  const insert = (text: string) => document.execCommand('insertText', false, text)

  addEventListener(
    'beforeinput',
    (event) => {
      if (!isFigure(event.target)) return
      if (event.data?.includes('.')) last = null
      if (!event.data?.includes(',')) return
      const isTyped = event.data === ','
      const text = isTyped ? '.' : readNumber(event.data, region)
      if (text === null) return
      event.preventDefault()
      if (isTyped && event.target === parted) return
      insert(String(text))
      last = isTyped ? event.target : null
    },
    true,
  )
  addEventListener(
    'input',
    (event) => {
      const { target } = event
      if (!isFigure(target)) return
      if (Math.abs(Number(target.value)) < 1000) parted = null
      // The arrow keys count on from what stands there.
      const [whole, thousands, rest] = (target === last && (event as InputEvent).data && THOUSANDS.exec(target.value)) || []
      if (!whole) return
      last = null
      target.select()
      insert(`${thousands}${rest}`)
      parted = target
    },
    true,
  )
  const forget = () => {
    last = parted = null
  }
  addEventListener('focusout', forget, true)
}
