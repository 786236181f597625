import type { DrawCommand } from '../core/commands.ts'
import { applyPaint, applyScene } from './apply.ts'

export const commands: readonly DrawCommand[] = [
  { id: 'ai.applyScene', label: 'Add generated art', run: applyScene },
  { id: 'ai.applyPaint', label: 'Add a generated picture', run: applyPaint },
]
