import { useChoose } from '../grid/setUp.ts'
import { PinnedPageEmbed } from '../live/PinnedPageEmbed.tsx'
import type { TileProps } from '../types.ts'

export default function AppBrowser({ config, setConfig }: TileProps) {
  const choose = useChoose('app-browser', setConfig)
  return <PinnedPageEmbed url={typeof config.url === 'string' ? config.url : null} onChoose={choose} />
}
