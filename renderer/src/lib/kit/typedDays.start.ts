// Date fields take a day as it is written. The browser waits for a second digit of the month and passes over the slash, so that
// "1/15/2027" would become November 5.
import { readDate } from '../../../../shared/readDate.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'

const DAY = String.raw`(?:\d{1,2}([/.-])\d{1,2}\1\d{4}|\d{4}-\d{1,2}-\d{1,2})`
const WRITTEN = { date: new RegExp(`^${DAY}$`), 'datetime-local': new RegExp(`^${DAY}(?: [\\d: apm]*)?$`, 'i') }

export function takeTypedDays(region = regionOf()): void {
  let typed = ''
  let last: HTMLInputElement | null = null
  const forget = () => {
    typed = ''
  }
  addEventListener('pointerdown', forget, true)
  // Whoever moves between the parts of the date, or empties one, goes on part by part.
  addEventListener('keydown', ({ key }) => key.length > 1 && key !== 'Shift' && forget(), true)
  // Not when it goes down: the first key in the cell of a table only opens the field that then gets it.
  addEventListener(
    'keypress',
    (event) => {
      const field = event.target
      if (!(field instanceof HTMLInputElement) || field.readOnly || event.key.length > 1) return
      const { type } = field
      if (type !== 'date' && type !== 'datetime-local') return
      typed = field === last ? typed + event.key : event.key
      last = field
      if (!WRITTEN[type].test(typed)) return
      const time = readDate(typed.trim(), region.monthFirst)
      // A time that is not finished is nothing for the browser either: its blank opens the calendar.
      if (time !== null || typed.includes(' ')) event.preventDefault()
      if (time === null) return
      const value = new Date(time).toISOString().slice(0, type === 'date' ? 10 : 16)
      // As the browser does it, so that the page hears of the change.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, value)
      field.dispatchEvent(new Event('input', { bubbles: true }))
    },
    true,
  )
}
