import { useChoose } from '../grid/setUp.ts'
import { FileEmbed } from '../live/FileEmbed.tsx'
import type { TileProps } from '../types.ts'

export default function WorkWidget({ config, setConfig }: TileProps) {
  const choose = useChoose('work-widget', setConfig)
  return <FileEmbed fileId={typeof config.widgetFileId === 'string' ? config.widgetFileId : null} onChoose={choose} />
}
