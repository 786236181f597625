import { useChoose } from '../grid/setUp.ts'
import { DeskObjectEmbed } from '../live/DeskObjectEmbed.tsx'
import type { TileProps } from '../types.ts'

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : null)

export default function DeskWidget({ config, setConfig }: TileProps) {
  const choose = useChoose('desk-widget', setConfig)
  return <DeskObjectEmbed deskId={textOf(config.deskId)} widgetId={textOf(config.widgetId)} onChoose={choose} />
}
