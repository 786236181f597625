// Fields for days and times take them as they are written. The browser waits for a second digit of the month and passes over the slash, so
// that "1/15/2027" would become November 5, and a blank opens its calendar, where Enter takes this very moment.
import { clockOf } from '../../../../shared/dates.ts'
import { fullYear, readDate } from '../../../../shared/readDate.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { showNotice } from '../notice/notices.ts'

const DAY = String.raw`(?:\d{1,2}([/.-])\d{1,2}\1(?:\d{4}|\d\d(?= ))|\d{4}-\d{1,2}-\d{1,2})`
const NAMED_DAY = String.raw`(?:\d{1,2}\.? ?\p{L}{3,}\.?,?|\p{L}{3,}\.? \d{1,2},?) \d{4}`
/** Whole only when nothing follows: the browser takes "26" for the year 26. */
const SHORT_DAY = /^\d{1,2}([/.-])\d{1,2}\1\d{2}$/
/** "20" alone is more likely a year that is not finished. */
const SHORT_YEAR = /^00(?!20)[1-9]\d-/
const DAY_WITHOUT_YEAR = /^(?:\d{1,2}\.? ?\p{L}{3,}\.?|\p{L}{3,}\.? \d{1,2})$/u
/** "3.4." and "3/4" are of the year that the field has, or of this one. */
const DAY_AND_MONTH = /^(\d{1,2}([/.])\d{1,2})\2?$/
const WHOLE_DAY = `(?:${DAY}|${NAMED_DAY})`
const WRITTEN = { date: new RegExp(`^${WHOLE_DAY}$`, 'u'), 'datetime-local': new RegExp(`^${WHOLE_DAY},?(?: [\\d:. apmuhr]*)?$`, 'iu') }
const isWhole = (type: string, typed: string) =>
  type === 'date' ? WRITTEN.date.test(typed) : WRITTEN['datetime-local'].test(wholeMoment(typed))
const isHalfDay = (type: string, typed: string) => typed !== '' && type !== 'time' && !isWhole(type, joined(typed)) && !/^\d{8}/.test(typed)
/** "14 Uhr", "14h", "2 pm", and "14" where the clock has 24 hours. */
const HOUR = /^(\d{1,2}) ?(?:uhr|h|([ap])m?)?$/i

/** Of the words in a field the browser takes only the digits. The halves of the day are its own. */
const WORDS = /\p{L}/u
const HALF_DAY = /^[\d\s:./-]*[ap]m?$/i

const thisYear = () => new Date().getFullYear()
/** Without the blanks in "3. 4. 2027" and "3/4 2027". */
const joined = (typed: string) =>
  typed.replace(/^(\d{1,2}[/.-]) (?=\d)/, '$1').replace(/^(\d{1,2}([/.-])\d{1,2})(?:\2 | )(?=\d{4}(?!\d))/, '$1$2')
/** "3.4. 14 Uhr" with the year, and with minutes. */
const wholeMoment = (typed: string) =>
  typed
    .replace(/^(\d{1,2}([/.])\d{1,2})\2? (?=\d{1,2}(?!\d))/, `$1$2${thisYear()} `)
    .replace(/( \d{1,2})(?:[.h](\d\d)| ?h)?(?= ?(?:uhr|[ap]m)?$)/i, (_, hour, minutes = '00') => `${hour}:${minutes}`)

function hourIn(text: string, needsWord: boolean): string {
  const [whole, digits, half] = HOUR.exec(text.trim()) ?? []
  const hour = Number(digits)
  if (!whole || hour > (half ? 12 : 23) || (half && !hour) || (needsWord && whole === digits)) return ''
  return `${String(half ? (hour % 12) + (/p/i.test(half) ? 12 : 0) : hour).padStart(2, '0')}:00`
}

function putValue(field: HTMLInputElement, value: string): void {
  // As the browser does it, so that the page hears of the change, and that this is the whole day.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, value)
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertReplacementText' }))
}
/** `before`: a day alone leaves the time that stood there. */
function putTime(field: HTMLInputElement, time: number, before = ''): void {
  const whole = new Date(time).toISOString()
  putValue(field, whole.slice(0, 10) + (field.type === 'date' ? '' : before.slice(10) || whole.slice(10, 16)))
}

export function takeTypedDays(region = regionOf(), { hour12 }: { hour12: boolean } = clockOf()): void {
  let typed = ''
  let before = ''
  let last: HTMLInputElement | null = null
  const forget = () => {
    typed = ''
  }
  /** What is a day only because nothing follows. */
  const dayAtEnd = (text: string): string => {
    if (SHORT_DAY.test(text)) return text
    if (DAY_WITHOUT_YEAR.test(text)) return `${text} ${thisYear()}`
    const [, day, mark] = DAY_AND_MONTH.exec(text) ?? []
    return day ? `${day}${mark}${before.slice(0, 4) || thisYear()}` : ''
  }
  const refuse = (field: HTMLInputElement, text: string) => {
    putValue(field, before)
    showNotice({ text: `“${text}” is not a day, so ${before ? 'the one before stays' : 'none was set'}.`, icon: 'event_busy' }, 6000)
  }
  const finish = () => {
    const text = joined(typed).trim()
    forget()
    if (!last || last !== document.activeElement) return
    if (last.type === 'time') {
      // A number alone changes the hour of a time that is there, and leaves its minutes.
      const hour = hourIn(text, hour12 || !!last.value)
      if (hour) putValue(last, hour)
      return
    }
    const time = readDate(dayAtEnd(text), region.monthFirst)
    if (time !== null) putTime(last, time, before)
    else if (WORDS.test(text) && !HALF_DAY.test(text) && !isWhole(last.type, text)) refuse(last, text)
    // Digits alone are the browser's own: "040527" is a day of the year 27 to it.
    else if (SHORT_YEAR.test(last.value)) putValue(last, `${fullYear(last.value.slice(2, 4))}${last.value.slice(4)}`)
  }
  addEventListener('pointerdown', finish, true)
  // Whoever moves between the parts of the date, or empties one, goes on part by part.
  const answerKey = (event: KeyboardEvent) => {
    const { key } = event
    if (key === ' ' && typed && last === event.target) {
      typed += key
      event.preventDefault()
    } else if (key === 'Enter' || key === 'Tab') finish()
    // Half a day is called off. A whole one may be stored by now.
    else if (key === 'Escape' && last && last === event.target && last.value !== before && isHalfDay(last.type, typed)) {
      forget()
      putValue(last, before)
    } else if (key.length > 1 && key !== 'Shift') forget()
  }
  addEventListener('keydown', answerKey, true)
  // Not when it goes down: the first key in the cell of a table only opens the field that then gets it.
  addEventListener(
    'keypress',
    (event) => {
      const field = event.target
      if (!(field instanceof HTMLInputElement) || field.readOnly || event.key.length > 1) return
      const { type } = field
      if (type !== 'date' && type !== 'datetime-local' && type !== 'time') return
      if (field !== last || !typed) before = field.value
      typed = field === last ? typed + event.key : event.key
      last = field
      if (type === 'time') return
      if (!isWhole(type, joined(typed))) return
      const text = type === 'date' ? joined(typed) : wholeMoment(joined(typed))
      const time = readDate(text, region.monthFirst)
      // A time that is not finished is nothing for the browser either.
      if (time !== null || type === 'date' || text.includes(' ')) event.preventDefault()
      if (time !== null) putTime(field, time, WRITTEN.date.test(text) ? before : '')
      // There is no such day, and the browser would have made another one of its digits.
      else if (type === 'date') refuse(field, text)
    },
    true,
  )
}
