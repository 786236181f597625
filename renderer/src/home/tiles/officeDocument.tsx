import { useChoose } from '../grid/setUp.ts'
import { DocumentEmbed } from '../live/DocumentEmbed.tsx'
import type { TileProps } from '../types.ts'

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : null)

export default function OfficeDocument({ config, setConfig }: TileProps) {
  const choose = useChoose('office-document', setConfig)
  return <DocumentEmbed documentId={textOf(config.documentId)} documentTitle={textOf(config.documentTitle)} onChoose={choose} />
}
