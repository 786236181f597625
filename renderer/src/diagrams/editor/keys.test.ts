import { expect, test } from 'vitest'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { buildDiagramCommands } from './commands.ts'
import type { DiagramContext } from './context.ts'
import { isOfWindow } from './keys.ts'
import { DiagramSession } from './session.ts'

test('the window hears the keys that mean nothing in a diagram, and no others', () => {
  const session = new DiagramSession(normalizeBody({}), { readOnly: false, onChange: () => undefined })
  const context = { commands: buildDiagramCommands({ session, singlePage: false }) } as DiagramContext
  const goesOn = (key: string, ctrlKey = true) => isOfWindow(context, new KeyboardEvent('keydown', { key, ctrlKey }))
  expect(['k', 'p', 'z', 'd', 'v'].map((key) => goesOn(key))).toEqual([true, true, false, false, false])
  expect(goesOn('n', false)).toBe(false)
})
