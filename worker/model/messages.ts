// A conversation as the model takes it: no empty turns, and never two of one speaker in a row.
import type { TextTurn } from '../../shared/ai/localModel.ts'

export function joinTurns(messages: readonly TextTurn[]): TextTurn[] {
  const turns: TextTurn[] = []
  for (const { role, content } of messages) {
    if (!content.trim()) continue
    const last = turns.at(-1)
    if (last?.role === role) last.content += `\n\n${content}`
    else turns.push({ role, content })
  }
  return turns
}
