// Where the sun stands for somebody, and whether they are inside their working hours. Times are local hours, 0 to 24.
import type { WorkWindow } from '../service/orgs.ts'

export type DayPart = 'day' | 'night' | 'dawn' | 'dusk'
export type WorkLabel = 'Working hours' | 'Early hours' | 'Wrapping up' | 'After hours'
export interface Place {
  lat: number
  lng: number
}
export interface SunTimes {
  sunrise: number | null
  sunset: number | null
  polarDay: boolean
  polarNight: boolean
}
export interface LocalDay extends SunTimes {
  hour: number
  /** The sun's, in degrees. */
  elevation: number
  part: DayPart
  label: 'Daytime' | 'Night' | 'After dark' | 'Sunrise' | 'Sunset'
  working: boolean
  workLabel: WorkLabel
  work: WorkWindow
}

export const DEFAULT_WORK_WINDOW: WorkWindow = { start: 9, end: 17 }
/** Between these the sun is near the horizon. */
const TWILIGHT = 6
const MS_AN_HOUR = 3_600_000
const J2000 = Date.UTC(2000, 0, 1, 12)

const radians = (degrees: number) => (degrees * Math.PI) / 180
const degrees = (angle: number) => (angle * 180) / Math.PI
const wrap = (value: number, size: number) => ((value % size) + size) % size

/** The low-precision formulas of the Astronomical Almanac: good to a hundredth of a degree in this century. */
function sunAt(instant: number) {
  const days = (instant - J2000) / (24 * MS_AN_HOUR)
  const meanLongitude = 280.46 + 0.9856474 * days
  const anomaly = radians(357.528 + 0.9856003 * days)
  const longitude = radians(meanLongitude + 1.915 * Math.sin(anomaly) + 0.02 * Math.sin(2 * anomaly))
  const tilt = radians(23.439 - 0.0000004 * days)
  const rightAscension = degrees(Math.atan2(Math.cos(tilt) * Math.sin(longitude), Math.cos(longitude)))
  return {
    declination: degrees(Math.asin(Math.sin(tilt) * Math.sin(longitude))),
    /** Minutes, apparent minus mean solar time. */
    equation: 4 * (wrap(meanLongitude - rightAscension + 180, 360) - 180),
  }
}
export const equationOfTime = (instant: number): number => sunAt(instant).equation

export const localHour = (instant: number, offsetMin: number): number => wrap(instant / MS_AN_HOUR + offsetMin / 60, 24)

/** Where the sun stands overhead. */
export function subsolarPoint(instant: number): Place {
  const { declination, equation } = sunAt(instant)
  const noonAt = 15 * (12 - localHour(instant, 0) - equation / 60)
  return { lat: declination, lng: wrap(noonAt + 180, 360) - 180 }
}

function elevationFrom(sun: Place, { lat, lng }: Place): number {
  const height =
    Math.sin(radians(lat)) * Math.sin(radians(sun.lat)) +
    Math.cos(radians(lat)) * Math.cos(radians(sun.lat)) * Math.cos(radians(lng - sun.lng))
  return degrees(Math.asin(Math.max(-1, Math.min(1, height))))
}
export const sunElevation = (place: Place, instant: number): number => elevationFrom(subsolarPoint(instant), place)

export function sunTimes({ lat, lng }: Place, offsetMin: number, instant: number): SunTimes {
  const { declination, equation } = sunAt(instant)
  const cosine = -Math.tan(radians(lat)) * Math.tan(radians(declination))
  if (Math.abs(cosine) > 1) return { sunrise: null, sunset: null, polarDay: cosine < -1, polarNight: cosine > 1 }
  const length = (2 * degrees(Math.acos(cosine))) / 15
  const noon = 12 - lng / 15 - equation / 60 + offsetMin / 60
  return { sunrise: wrap(noon - length / 2, 24), sunset: wrap(noon + length / 2, 24), polarDay: false, polarNight: false }
}

function partAt(elevation: number, hour: number): DayPart {
  if (elevation > TWILIGHT) return 'day'
  if (elevation < -TWILIGHT) return 'night'
  return hour < 12 ? 'dawn' : 'dusk'
}
function labelOf(part: DayPart, hour: number): LocalDay['label'] {
  if (part === 'night') return hour < 5 || hour >= 22 ? 'Night' : 'After dark'
  return part === 'day' ? 'Daytime' : part === 'dawn' ? 'Sunrise' : 'Sunset'
}
function workLabelOf(working: boolean, hour: number, { start, end }: WorkWindow): WorkLabel {
  if (working) return 'Working hours'
  if (hour >= start - 3 && hour < start) return 'Early hours'
  return hour >= end && hour < end + 3 ? 'Wrapping up' : 'After hours'
}

export function localDay(place: Place, offsetMin: number, instant = Date.now(), work: WorkWindow = DEFAULT_WORK_WINDOW): LocalDay {
  const hour = localHour(instant, offsetMin)
  const elevation = sunElevation(place, instant)
  const part = partAt(elevation, hour)
  const working = hour >= work.start && hour < work.end && elevation > -TWILIGHT
  return {
    hour,
    elevation,
    part,
    label: labelOf(part, hour),
    working,
    workLabel: workLabelOf(working, hour, work),
    work,
    ...sunTimes(place, offsetMin, instant),
  }
}

export type SkyClass = 'lit' | 'twilight' | 'night'
/** For many places at one instant. */
export function skyClassesAt(instant: number): (place: Place) => SkyClass {
  const sun = subsolarPoint(instant)
  return (place) => {
    const elevation = elevationFrom(sun, place)
    if (elevation > TWILIGHT) return 'lit'
    return elevation < -TWILIGHT ? 'night' : 'twilight'
  }
}
export const skyClassAt = (place: Place, instant: number): SkyClass => skyClassesAt(instant)(place)

const NIGHT = '#16204a'
const VIOLET = '#7a5aa6'
const ORANGE = '#ff9d5c'
const GOLD = '#ffd27a'

/** The sky over the 24 hours of a day, from left to right. */
export function dayBarGradient({ sunrise, sunset, polarDay, polarNight }: SunTimes): string {
  if (polarDay) return 'linear-gradient(90deg, #ffce5a, #ffe7a8, #ffce5a)'
  if (polarNight) return 'linear-gradient(90deg, #1a2348, #232f5e, #1a2348)'
  const rise = ((sunrise ?? 6) / 24) * 100
  const set = ((sunset ?? 18) / 24) * 100
  const stops: [colour: string, at: number][] = [
    [NIGHT, 0],
    [NIGHT, rise - 7],
    [VIOLET, rise - 3],
    [ORANGE, rise],
    [GOLD, rise + 5],
    ['#ffe9b0', (rise + set) / 2],
    [GOLD, set - 5],
    [ORANGE, set],
    [VIOLET, set + 3],
    [NIGHT, set + 7],
    [NIGHT, 100],
  ]
  const written = stops.map(([colour, at]) => `${colour} ${Math.round(Math.min(100, Math.max(0, at)) * 100) / 100}%`)
  return `linear-gradient(90deg, ${written.join(', ')})`
}
