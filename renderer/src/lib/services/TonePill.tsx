import { Chip } from '../kit/Chip.tsx'
import { PRESENCE } from '../stores/presence.ts'

const tints = { busy: '#f43f5e', away: '#f59e0b', offline: '#78716c' }

/** A small label in the colour of a presence state. */
export const TonePill = ({ tone, label = PRESENCE[tone].label }: { tone: keyof typeof tints; label?: string }) => (
  <Chip tint={tints[tone]}>{label}</Chip>
)
