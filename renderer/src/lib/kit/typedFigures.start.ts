// Number fields take amounts as people write them. Where the point parts the decimals the browser drops a comma, so that "4,5" would become
// 45; where the comma does, it takes "1.250" for little more than one.
import { readNumber } from '../../../../shared/cellValues.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'

/** Three digits behind the other mark are thousands, as in every amount. */
const THOUSANDS = /^(-?[1-9]\d{0,2})\.(\d{3})$/

export function takeTypedFigures(region = regionOf()): void {
  const [decimal, other] = region.decimalComma ? [',', '.'] : ['.', ',']
  /** Where the other mark was typed for decimals, and where it parted thousands. */
  let last: EventTarget | null = null
  let parted: EventTarget | null = null
  const isFigure = (target: EventTarget | null): target is HTMLInputElement =>
    target instanceof HTMLInputElement && target.type === 'number'
  const insert = (text: string) => document.execCommand('insertText', false, text)
  /** The mark of the number pad parts decimals, whatever it writes: a point on a French keyboard. */
  let isPad = false
  addEventListener(
    'keydown',
    ({ code }) => {
      isPad = code === 'NumpadDecimal'
    },
    true,
  )

  addEventListener(
    'beforeinput',
    (event) => {
      if (!isFigure(event.target)) return
      if (event.data?.includes(decimal)) last = null
      if (!event.data?.includes(other)) return
      const isTyped = event.data === other
      const text = isTyped ? decimal : readNumber(event.data, region)
      if (text === null) return
      event.preventDefault()
      if (isTyped && event.target === parted) return
      insert(String(text).replace('.', decimal))
      last = isTyped && !isPad ? event.target : null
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
