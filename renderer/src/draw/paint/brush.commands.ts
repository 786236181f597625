// The brush that is in hand: its size by the keys, all else by the ribbon.
import { isSafeCssColor } from '../../../../shared/draw/doc/colours.ts'
import { clampNumber, isNumber } from '../../../../shared/draw/doc/values.ts'
import type { BrushSettings } from '../../../../shared/draw/paint/brushes.ts'
import type { DrawCommand } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'

export const LEAST_BRUSH = 1
export const MOST_BRUSH = 400

const setSize = (editor: DrawEditor, size: number) =>
  editor.set(({ brush }) => ({ brush: { ...brush, size: clampNumber(Math.round(size), LEAST_BRUSH, MOST_BRUSH) } }))
/** A fifth more or less: as much to the eye for a fine brush as for a broad one. */
const stepOf = (size: number) => Math.max(1, Math.round(size * 0.2))

/** In what range each number makes sense to a brush. */
const RANGES: Readonly<Partial<Record<keyof BrushSettings, readonly [least: number, most: number]>>> = {
  size: [LEAST_BRUSH, MOST_BRUSH],
  opacity: [0.01, 1],
  flow: [0.01, 1],
  hardness: [0, 1],
  grain: [0, 1],
  jitter: [0, 1],
  spacing: [0.02, 0.6],
  angle: [-3600, 3600],
}
function readSettings(raw: object): Partial<BrushSettings> {
  const made: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(raw)) {
    const range = RANGES[name as keyof BrushSettings]
    if (range && isNumber(value)) made[name] = clampNumber(value, range[0], range[1])
    else if (name === 'color' ? isSafeCssColor(value) : !range && value !== undefined) made[name] = value
  }
  return made
}

export const commands: readonly DrawCommand[] = [
  {
    id: 'brush.smaller',
    label: 'Smaller brush',
    run: (editor) => setSize(editor, editor.get().brush.size - stepOf(editor.get().brush.size)),
  },
  {
    id: 'brush.larger',
    label: 'Larger brush',
    run: (editor) => setSize(editor, editor.get().brush.size + stepOf(editor.get().brush.size)),
  },
  {
    id: 'brush.set',
    label: 'Brush settings',
    run(editor, settings) {
      if (typeof settings !== 'object' || settings === null || settings instanceof Event) return
      editor.set(({ brush }) => ({ brush: { ...brush, ...readSettings(settings) } }))
    },
  },
]
