import { applyTimeOfDayTint, timeOfDayTint } from './timeOfDay.ts'

const EVERY = 10 * 60_000

export function followTimeOfDay() {
  applyTimeOfDayTint(timeOfDayTint())
  setInterval(() => applyTimeOfDayTint(timeOfDayTint()), EVERY)
}
