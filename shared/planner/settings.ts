// How the user wants days to be planned. All values are minutes; times of day count from midnight.
import { isObject } from '../records/common.ts'

export interface PlannerSettings {
  dayStartMin: number
  dayEndMin: number
  /** Room to breathe around every planned block. */
  gapMin: number
  /** Room around a meeting. */
  meetingBufferMin: number
  /** The most that may be booked on one day. */
  maxDailyPlannedMin: number
  defaultBlockMin: number
  maxSessionMin: number
  /** Drawing in the calendar books at once, without the dialog. */
  inlineCreate: boolean
}

export const DEFAULT_PLANNER_SETTINGS: PlannerSettings = {
  dayStartMin: 540,
  dayEndMin: 1080,
  gapMin: 10,
  meetingBufferMin: 15,
  maxDailyPlannedMin: 360,
  defaultBlockMin: 45,
  maxSessionMin: 90,
  inlineCreate: false,
}

/** The shortest stretch of time that is worth planning. */
export const MIN_SLOT_MIN = 10

const LIMITS: Partial<Record<keyof PlannerSettings, readonly [least: number, most: number]>> = {
  dayStartMin: [0, 1410],
  dayEndMin: [30, 1440],
  gapMin: [0, 120],
  meetingBufferMin: [0, 120],
  maxDailyPlannedMin: [30, 1440],
  defaultBlockMin: [MIN_SLOT_MIN, 480],
  maxSessionMin: [MIN_SLOT_MIN, 480],
}

/** Whatever was stored, as settings that make a day. */
export function readPlannerSettings(stored: unknown): PlannerSettings {
  const settings = { ...DEFAULT_PLANNER_SETTINGS }
  if (!isObject(stored)) return settings
  for (const [key, [least, most]] of Object.entries(LIMITS)) {
    const value = stored[key]
    if (typeof value === 'number' && Number.isFinite(value)) {
      Object.assign(settings, { [key]: Math.min(most, Math.max(least, Math.round(value))) })
    }
  }
  if (settings.dayEndMin - settings.dayStartMin < 30) {
    settings.dayStartMin = DEFAULT_PLANNER_SETTINGS.dayStartMin
    settings.dayEndMin = DEFAULT_PLANNER_SETTINGS.dayEndMin
  }
  settings.inlineCreate = stored.inlineCreate === true
  return settings
}
