// How the user likes to move around a desk. Kept in the window's own storage.
import { useSyncExternalStore } from 'react'

export interface CanvasNavPrefs {
  /** Pressing an empty part of the desk and dragging moves the view. */
  dragPanEnabled: boolean
  dragSensitivity: number
  /** The view glides on after a drag. */
  momentumEnabled: boolean
  slingshot: number
  glide: number
  sonarOnGrab: boolean
  edgePanEnabled: boolean
  edgePanSpeed: number
  wheelSensitivity: number
  zoomSensitivity: number
  /** How large a widget is made when the arrow keys lead to it. */
  navZoom: number
  snapToGridEnabled: boolean
}

export const CANVAS_NAV_PREFS_KEY = 'zv.canvas.nav'
export const CANVAS_NAV_DEFAULTS: Readonly<CanvasNavPrefs> = {
  dragPanEnabled: true,
  dragSensitivity: 1,
  momentumEnabled: true,
  slingshot: 2,
  glide: 0.5,
  sonarOnGrab: false,
  // A desk that slides away from a resting pointer would startle whoever has not asked for it. What is dragged moves it in any case.
  edgePanEnabled: false,
  edgePanSpeed: 1,
  wheelSensitivity: 1,
  zoomSensitivity: 1,
  navZoom: 1,
  snapToGridEnabled: true,
}
export const CANVAS_NAV_RANGES: Partial<Record<keyof CanvasNavPrefs, readonly [least: number, most: number]>> = {
  dragSensitivity: [0.5, 2.5],
  slingshot: [1, 6],
  glide: [0, 1],
  edgePanSpeed: [0.3, 2.5],
  wheelSensitivity: [0.3, 2.5],
  zoomSensitivity: [0.3, 2.5],
  navZoom: [1, 2],
}

/** The share of its speed that a glide keeps from one frame to the next; always below 1, so that it comes to rest. */
export const glideDecay = (glide: number) => 0.85 + 0.13 * glide

function readField<K extends keyof CanvasNavPrefs>(key: K, value: unknown): CanvasNavPrefs[K] {
  const fallback = CANVAS_NAV_DEFAULTS[key]
  const range = CANVAS_NAV_RANGES[key]
  if (!range) return (typeof value === 'boolean' ? value : fallback) as CanvasNavPrefs[K]
  if (typeof value !== 'number' || !Number.isFinite(value)) return fallback
  return Math.min(range[1], Math.max(range[0], value)) as CanvasNavPrefs[K]
}

const readAll = (stored: Record<string, unknown>) =>
  Object.fromEntries(
    (Object.keys(CANVAS_NAV_DEFAULTS) as (keyof CanvasNavPrefs)[]).map((key) => [key, readField(key, stored[key])]),
  ) as unknown as CanvasNavPrefs

export function readCanvasNavPrefs(): CanvasNavPrefs {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(CANVAS_NAV_PREFS_KEY) ?? '')
    if (typeof stored === 'object' && stored !== null) return readAll(stored as Record<string, unknown>)
  } catch {
    // Nothing stored, or nothing readable.
  }
  return { ...CANVAS_NAV_DEFAULTS }
}

let current: CanvasNavPrefs | undefined
const listeners = new Set<() => void>()

export function canvasNavPrefs(): Readonly<CanvasNavPrefs> {
  current ??= readCanvasNavPrefs()
  return current
}

export function updateCanvasNavPrefs(part: Partial<CanvasNavPrefs>) {
  current = readAll({ ...canvasNavPrefs(), ...part })
  try {
    localStorage.setItem(CANVAS_NAV_PREFS_KEY, JSON.stringify(current))
  } catch {
    // They hold until the window closes.
  }
  for (const run of listeners) run()
}
export const resetCanvasNavPrefs = () => updateCanvasNavPrefs(CANVAS_NAV_DEFAULTS)

const subscribe = (run: () => void) => {
  listeners.add(run)
  return () => void listeners.delete(run)
}
export const useCanvasNavPrefs = () => useSyncExternalStore(subscribe, canvasNavPrefs)
